import { useState } from 'react'
import { JPEG_MIME } from 'src/core/media/file-types'
import { getCroppedImage } from 'src/storage/media/pictures'
import { classNames } from '../../UI/class-names'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { Icon } from '../../UI/Icon/Icon'
import { useTranslation } from '../../UI/use-translation'
import styles from './CropModule.module.css'
import type { Area } from './crop-place'
import face from './face.svg'
import { ImageCropper } from './ImageCropper'

const CROP_OUTPUT_SIZE = 200
const CROP_OUTPUT_QUALITY = 0.8

/** The first is as a portrait should be: the others are too small, too large, and at the edge. */
const CROP_HINT_EXAMPLES = [styles.right, styles.small, styles.large, styles.aside]

type Props = {
  /** The address of the picture. */
  baseImage: string
  onCancel: () => void
  /** Gets a data address; an empty one when nothing could be drawn. */
  onCrop: (picture: string) => void
}

/** Cuts a portrait out of a picture. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function CropModule({ baseImage, onCancel, onCrop }: Props) {
  const t = useTranslation()
  const [area, setArea] = useState<Area | null>(null)
  const crop = async () => {
    if (area) onCrop(await getCroppedImage(baseImage, area, CROP_OUTPUT_SIZE, JPEG_MIME, CROP_OUTPUT_QUALITY))
  }
  return (
    <ConfirmModal
      title={t('content.descriptions.crop_photo')}
      boxClassName={styles.box}
      fullHeight
      noSidePaddings
      nonClickableOverlay
      contentClassName={styles.content}
      disabled={!area}
      onCancel={onCancel}
      onConfirm={() => void crop()}
    >
      <ImageCropper imageSrc={baseImage} onComplete={setArea} />
      <p className={styles.text}>{t('content.descriptions.here_are_some_hints_to_make_sure_your_profile_photo')}</p>
      <div className={styles.hints} aria-hidden="true">
        {CROP_HINT_EXAMPLES.map((look, i) => (
          <span key={look} className={styles.hint}>
            <img src={face} alt="" className={look} />
            <span className={classNames(styles.mark, i === 0 && styles.good)}>
              <Icon name={i === 0 ? 'swift' : 'times'} size={16} />
            </span>
          </span>
        ))}
      </div>
    </ConfirmModal>
  )
}
