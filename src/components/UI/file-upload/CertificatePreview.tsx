/*
 * Shows an uploaded document as a card with its first page, name and size, and buttons to view and
 * delete it. It only reports presses; the picture and the view button below share `onClick`.
 */
import { labelled } from 'src/core/language/i18n'
import { memo } from 'react'
import { describeFileSize } from 'src/core/media/file-size'
import type { UploadedFile } from 'src/core/media/uploaded-file'
import { classNames } from '../class-names'
import { Icon } from '../Icon/Icon'
import text from '../theme/text.module.css'
import { TransparentButton } from '../TransparentButton/TransparentButton'
import { useTranslation } from '../use-translation'
import styles from './Upload.module.css'

type Props = {
  uploadedFile: UploadedFile
  /** Bytes from which the size is marked. */
  maxSize?: number
  /**
   * Hides the size, and with it the mark for a file that is too large.
   */
  hideMetadata?: boolean
  onClick?: () => void
  onRemoveClick?: () => void
}

export const CertificatePreview = memo(function CertificatePreview(props: Props) {
  const { uploadedFile, maxSize, hideMetadata, onClick, onRemoveClick } = props
  const { name, size, previewImages } = uploadedFile
  // Undefined when there are no preview images: an icon takes the picture's place and both ways to
  // view are disabled. An incomplete first page also shows the icon, but can still be opened.
  const [firstPage] = previewImages
  const t = useTranslation()
  return (
    <div className={styles.document}>
      <button
        type="button"
        className={styles.picture}
        aria-label={labelled(t('buttons.view'), name)}
        disabled={!firstPage}
        onClick={onClick}
      >
        {firstPage && !firstPage.isIncomplete ? <img src={firstPage.src} alt="" /> : <Icon name="file" />}
      </button>
      <div className={text.cut} title={name}>
        {name}
      </div>
      {!hideMetadata && (
        <div className={classNames(text.note, maxSize !== undefined && size > maxSize && styles.tooLarge)}>
          {describeFileSize(size)}
        </div>
      )}
      <TransparentButton className={styles.action} disabled={!firstPage} onClick={onClick}>
        <Icon name="viewerPanel" size={20} />
        {t('buttons.view')}
      </TransparentButton>
      <TransparentButton className={styles.action} onClick={onRemoveClick}>
        <Icon name="trashcan" size={20} />
        {t('buttons.delete')}
      </TransparentButton>
    </div>
  )
})
