import { observer } from 'mobx-react-lite'
import { LocalInputDevicesContext, useSession } from 'src/components/contexts'
import type { AttachmentType } from 'src/core/media/file-types'
import type { SessionStore } from 'src/stores/session/session-store'
import { FEATURE_PARTS } from './feature-parts'

/** What the recorder asks of the message editor. */
type Session = SessionStore & {
  editorStore?: {
    oLocalInputDevicesStore?: object | null
    oActiveMediaRecorderType?: AttachmentType | null
    closeMediaRecorder?(): void
    _editorFilesStore?: { insertRecorderFile?(blob: Blob, isAudioCreatedInQuorl?: boolean): unknown }
  }
}

/** The editor wants to record something, and there is a recorder. */
export function getRecorder({ editorStore }: Session) {
  const { MediaModal } = FEATURE_PARTS
  const devices = editorStore?.oLocalInputDevicesStore
  const mediaType = editorStore?.oActiveMediaRecorderType
  return MediaModal && devices && mediaType ? { MediaModal, devices, mediaType } : null
}

/** Records a picture, film or sound for the message that is being written. */
export const MediaModalWrapper = observer(function MediaModalWrapper() {
  const session: Session = useSession()
  const recorder = getRecorder(session)
  if (!recorder) return null
  const { MediaModal, devices, mediaType } = recorder
  const { editorStore } = session
  const insert = (blob: Blob, isAudioCreatedInQuorl?: boolean) => {
    // What ends after the recorder was closed is not wanted any more.
    if (!editorStore.oActiveMediaRecorderType) return
    editorStore._editorFilesStore.insertRecorderFile?.(blob, isAudioCreatedInQuorl)
  }
  return (
    <LocalInputDevicesContext value={devices}>
      <MediaModal mediaType={mediaType} onSubmit={insert} onClose={() => editorStore.closeMediaRecorder?.()} />
    </LocalInputDevicesContext>
  )
})
