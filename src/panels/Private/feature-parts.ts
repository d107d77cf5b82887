import { MediaModal } from 'src/components/media/late-parts'
import type { ComponentType } from 'react'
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
  MediaModal?: ComponentType<MediaModalProps>
} = {
  MediaModal,
}
