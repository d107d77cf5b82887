/*
 * Draws a form field for certificates: a heading with a lock, an error message, previews of the
 * documents and a button that opens the hidden chooser. The list of files belongs to the parent,
 * which hears of changes through `onChange`; only the previewed file and the message of the last
 * choice are state of this component. Chosen files go through `refuse`, are read by
 * `FileUploadInput` and then appended to `latest`, the newest known list.
 */
import { memo, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { labelled } from 'src/core/language/i18n'
import { describeFileSize } from 'src/core/media/file-size'
import { COMPRESSIBLE_IMAGE_TYPES, type UploadedFile, UploadMimeType } from 'src/core/media/uploaded-file'
import { composeMessage, MESSAGE_SEPARATOR } from 'src/core/language/message-text'
import { Button, ButtonTheme } from '../Button/Button'
import { classNames } from '../class-names'
import { DocumentsPreviewSlider } from '../DocumentsPreviewSlider/DocumentsPreviewSlider'
import { ErrorMessage } from '../ErrorMessage/ErrorMessage'
import type { FieldProps } from '../Field/field-props'
import { Icon } from '../Icon/Icon'
import { LockButton, type LockProps } from '../lockable-fields/LockButton'
import { TransparentButton } from '../TransparentButton/TransparentButton'
import { useTranslation } from '../use-translation'
import { CertificatePreview } from './CertificatePreview'
import { FileUploadInput } from './FileUploadInput'
import styles from './Upload.module.css'

const CERTIFICATE_COMPRESSION_QUALITY = 0.8
const COMPRESSOR_OPTIONS = { checkOrientation: true, quality: CERTIFICATE_COMPRESSION_QUALITY }
/**
 * Serves as the chooser's filter and again as the check in `refuse`. `ACCEPTED_NAMES` words the
 * same list for people, so both have to change together.
 */
const ACCEPTED_TYPES = [...COMPRESSIBLE_IMAGE_TYPES, UploadMimeType.ApplicationPdf]
const ACCEPTED_NAMES = 'pdf, jpeg, png, webp'
/**
 * One array for all renders: a fresh `[]` as the default would run the effect on `value` after
 * each of them.
 */
const NO_FILES: UploadedFile[] = []

/** Pictures become smaller when they are read. */
function refuse(file: File, maxSize = Infinity): string | null {
  const type = file.type.toLowerCase()
  if (!ACCEPTED_TYPES.includes(type)) {
    return composeMessage('forms.errors.types_allowed', { allowed_types: ACCEPTED_NAMES })
  }
  // Size rules out only what isn't compressed. With a `maxSize` of 1,000,000 a PDF of 1,500,000
  // bytes is refused, while a compressible picture of that size passes.
  if (file.size <= maxSize || COMPRESSIBLE_IMAGE_TYPES.includes(type)) return null
  return composeMessage('forms.errors.attachments_size', { count: describeFileSize(maxSize) })
}

type Props = Omit<FieldProps<UploadedFile[]>, 'label' | 'ref'> &
  LockProps & {
    maxCertificationDocuments?: number
    /** Bytes from which a document's size is marked. */
    maxSize?: number
    hideMetadata?: boolean
    /** Something has to be seen that a document on show would cover. */
    isInterrupted?: boolean
  }

export const CertificatesUploadInput = memo(function CertificatesUploadInput(props: Props) {
  const { name, value = NO_FILES, error, required, disabled, maxCertificationDocuments = Infinity, maxSize } = props
  const { onChange, onBlur, hideMetadata, isInterrupted, locked, editable, onLockButtonClick } = props
  const t = useTranslation()
  // An id and not an index, so it means the same file after others are added or removed. Null
  // shows no slider.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const [uploadError, setUploadError] = useState('')
  const open = useRef<() => void>(undefined)
  const chooseFiles = () => {
    // Cleared first, so the old message is gone even if the chooser is closed without a choice.
    setUploadError('')
    open.current?.()
  }
  const message = uploadError || error

  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- closed once, and not shown again when the interruption is over
    if (isInterrupted) setSelectedId(null)
  }, [isInterrupted])

  // A file takes a while to be read; others are chosen and removed meanwhile.
  const latest = useRef(value)
  // A list that the parent changed by itself replaces the one noted here, before the page is
  // painted.
  useLayoutEffect(() => {
    latest.current = value
  }, [value])
  // Notes the list before telling the parent, so a second change before the next render builds on
  // the first: from [A], B and then C give [A, B] and [A, B, C], not [A, C].
  const change = (files: UploadedFile[]) => {
    latest.current = files
    onChange?.(files)
  }

  return (
    <div>
      <div className={classNames(styles.header, message && styles.invalid)}>
        <span>
          {t('headers.certification_documents')}
          {required && <sup>*</sup>}
        </span>
        <LockButton locked={locked} editable={editable} onClick={onLockButtonClick} />
      </div>
      {message && <ErrorMessage message={message} className={styles.error} />}
      <FileUploadInput
        multiple
        name={name}
        disabled={disabled}
        acceptedTypes={ACCEPTED_TYPES}
        refuse={file => {
          // Null lets the file be read. Otherwise its name precedes the reason, as a single
          // message is shown for the whole choice.
          const reason = refuse(file, maxSize)
          return reason && `${labelled(file.name)}${MESSAGE_SEPARATOR}${reason}` // others of the same choice may be right
        }}
        compressorOptions={COMPRESSOR_OPTIONS}
        onAddFilesSet={next => {
          open.current = next
        }}
        onError={setUploadError}
        onBlur={onBlur}
        onChange={files => change([...latest.current, ...files])}
      />
      {value.length === 0 ? (
        <Button theme={ButtonTheme.Secondary} className={styles.attach} disabled={disabled} onClick={chooseFiles}>
          {t('buttons.attach_file_button')}
        </Button>
      ) : (
        <div className={styles.documents}>
          {value.map(file => (
            <CertificatePreview
              key={file.id}
              uploadedFile={file}
              maxSize={maxSize}
              hideMetadata={hideMetadata}
              onClick={() => setSelectedId(file.id)}
              onRemoveClick={() => {
                setUploadError('')
                // Filters the newest list, so a file that was read since this render stays.
                change(latest.current.filter(({ id }) => id !== file.id))
                // A removal doesn't pass through the chooser, which otherwise reports the blur.
                onBlur?.()
              }}
            />
          ))}
          {value.length < maxCertificationDocuments && (
            <TransparentButton
              className={styles.more}
              label={t('buttons.attach_file_button')}
              disabled={disabled}
              onClick={chooseFiles}
            >
              <Icon name="plus" />
            </TransparentButton>
          )}
        </div>
      )}
      {selectedId !== null && (
        <DocumentsPreviewSlider selectedFileId={selectedId} files={value} onClose={() => setSelectedId(null)} />
      )}
    </div>
  )
})
