import { memo, useCallback, useEffect, useRef } from 'react'
import { COMPRESSIBLE_IMAGE_TYPES, type UploadedFile } from 'src/core/media/uploaded-file'
import { type CompressorOptions, UploadedFileReader } from 'src/core/media/uploaded-file-reader'

type Props = {
  name?: string
  multiple?: boolean
  disabled?: boolean
  /** MIME types to choose from. Systems also offer others, and a dropped file may be anything. */
  acceptedTypes?: readonly string[]
  /** Why a file is not taken; it isn't read then. */
  refuse?: (file: File) => string | null
  compressorOptions?: CompressorOptions
  onChange?: (files: UploadedFile[]) => void
  onBlur?: () => void
  /** Hears with each choice what is wrong with it; empty when nothing is. Of one that can't be read nothing is taken. */
  onError?: (message: string) => void
  /** Receives the function that opens the chooser. */
  onAddFilesSet?: (open: () => void) => void
}

const readFile = (file: File, options?: CompressorOptions) => {
  const reader = new UploadedFileReader(file, file.name)
  return COMPRESSIBLE_IMAGE_TYPES.includes(file.type) ? reader.getCompressedImage(options) : reader.getUploadedFile()
}

/** A chooser without a look of its own. */
export const FileUploadInput = memo(function FileUploadInput(props: Props) {
  const { name, multiple, disabled, acceptedTypes, refuse, compressorOptions } = props
  const { onChange, onBlur, onError, onAddFilesSet } = props
  const input = useRef<HTMLInputElement>(null)
  const open = useCallback(() => input.current?.click(), [])
  useEffect(() => {
    onAddFilesSet?.(open)
  }, [onAddFilesSet, open])

  const take = async (files: File[]) => {
    if (onChange) {
      const refusals = files.map(file => refuse?.(file))
      const accepted = files.filter((_, index) => !refusals[index])
      onError?.(refusals.find(Boolean) ?? '')
      const uploaded = await Promise.all(accepted.map(file => readFile(file, compressorOptions)))
      onChange(uploaded.filter(({ base64 }) => base64))
    }
    onBlur?.()
  }

  return (
    <label hidden>
      <input
        ref={input}
        type="file"
        id={name}
        name={name}
        multiple={multiple}
        disabled={disabled}
        accept={acceptedTypes?.join(',') ?? ''}
        onChange={({ target }) => {
          const files = [...(target.files ?? [])]
          // A file that was removed from the form can be chosen again.
          target.value = ''
          take(files).catch(error => {
            console.warn(error)
            onError?.('forms.errors.upload_file_error')
          })
        }}
      />
    </label>
  )
})
