import { AudioVideoSettings } from 'src/components/media/fetched-settings'
import type { ComponentType } from 'react'
import { fetched } from 'src/components/UI/fetched'
import type { CapturedType } from 'src/core/media/file-types'

type MediaModalProps = {
  mediaType: CapturedType
  onSubmit: (blob: Blob, isAudioCreatedInQuorl?: boolean) => void
  onClose: () => void
}

/**
 * What features add to the dialogs of a session. A feature registers its part here, a heavy one as
 * `fetched(async () => …)`; as long as it is missing, its dialog doesn't open.
 */
export const FEATURE_PARTS: {
  NavigatorBookmarkModal?: ComponentType
  CallsListModal?: ComponentType<{ onClose: () => void }>
  MediaModal?: ComponentType<MediaModalProps>
  AudioVideoSettings?: ComponentType
} = {
  MediaModal: fetched(async () => (await import('src/components/media/MediaModal/MediaModal')).MediaModal),
  AudioVideoSettings,
}
