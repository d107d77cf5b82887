import { AudioVideoSettings } from 'src/components/media/fetched-settings'
import type { ComponentType } from 'react'
import type { AttachmentType } from 'src/core/media/file-types'

type MediaModalProps = {
  mediaType: AttachmentType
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
  AudioVideoSettings,
}
