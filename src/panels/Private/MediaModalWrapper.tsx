import { observer } from 'mobx-react-lite'
import { LocalInputDevicesContext, useSession } from 'src/components/contexts'
import type { SessionStore } from 'src/stores/session/session-store'
import { FEATURE_PARTS } from './feature-parts'

/** The editor wants to record something, and there is a recorder. */
export function getRecorder({ editorStore }: SessionStore) {
  const { MediaModal } = FEATURE_PARTS
  const { oLocalInputDevicesStore: devices, oActiveMediaRecorderType: mediaType } = editorStore
  return MediaModal && devices && mediaType ? { MediaModal, devices, mediaType } : null
}

/** Records a picture, film or sound for the message that is being written. */
export const MediaModalWrapper = observer(function MediaModalWrapper() {
  const session = useSession()
  const recorder = getRecorder(session)
  if (!recorder) return null
  const { MediaModal, devices, mediaType } = recorder
  const { editorStore } = session
  const insert = (blob: Blob, isAudioCreatedInQuorl?: boolean) => {
    // What ends after the recorder was closed is not wanted any more.
    if (!editorStore.oActiveMediaRecorderType) return
    void editorStore._editorFilesStore.insertRecorderFile(blob, isAudioCreatedInQuorl)
  }
  return (
    <LocalInputDevicesContext value={devices}>
      <MediaModal mediaType={mediaType} onSubmit={insert} onClose={editorStore.closeMediaRecorder} />
    </LocalInputDevicesContext>
  )
})
