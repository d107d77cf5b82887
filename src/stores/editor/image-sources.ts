import { Environment } from 'src/core/environment/environment'
import { BaseStore } from 'src/core/base/base-store'
import type { ImageSource } from 'src/imaging/files/read-images'
import { DICOM_MIME } from 'src/core/media/file-types'
import { MB } from '../communication/size-check'
import { orNothing } from 'src/core/failures/failures'
import { ZipService } from 'src/storage/zip-service'
import type { AddedFile } from './editor-files-store'
import { isFromFolder, isOpened } from './image-files'

/** `file` is set where somebody has chosen this very file, not a folder or an archive that holds it. */
export type AddedSource = ImageSource & { file?: AddedFile }

/** Phones have no room to unpack larger ones. */
const MAX_PHONE_ARCHIVE_MB = 100

type OpenArchive = { sources: AddedSource[]; close: () => Promise<void> }

/** Null for an archive without images. */
export async function openArchive({ blob, name }: Pick<AddedFile, 'blob' | 'name'>): Promise<OpenArchive | null> {
  const { entries, zipReader } = await ZipService.readFromBlob(blob)
  const files = entries.filter(({ directory }) => !directory)
  for (const entry of files) {
    if ((await ZipService.getMimeType(entry)) !== DICOM_MIME) continue
    const sources = files.map(file => ({
      path: `${name}/${file.filename}`,
      size: file.uncompressedSize,
      open: async () => (await ZipService.getBlobData(file)) ?? new Blob(),
    }))
    return { sources, close: () => ZipService.close(zipReader) }
  }
  await ZipService.close(zipReader)
  return null
}

/** All files in which images may lie; archives without any stay what they are. `close` when they are read. */
export async function openSources(files: readonly AddedFile[], withArchives: boolean) {
  const sources: AddedSource[] = []
  const closing: OpenArchive['close'][] = []
  const plain: AddedFile[] = []
  for (const file of files) {
    const source = { path: file.path ?? file.name, size: file.blob.size, open: () => file.blob }
    if (!(await isOpened(file, withArchives).catch(() => false))) {
      sources.push(isFromFolder(file) ? source : { ...source, file })
      continue
    }
    if (Environment.isMobileApp && file.blob.size > MAX_PHONE_ARCHIVE_MB * MB) {
      const message = 'flash.errors.zip_file_could_not_opened'
      BaseStore.emitWarning({ flash: true, message, options: { size: MAX_PHONE_ARCHIVE_MB } })
      plain.push(file)
      continue
    }
    try {
      const archive = await openArchive(file)
      if (archive) {
        sources.push(...archive.sources)
        closing.push(archive.close)
      } else if (isFromFolder(file)) sources.push(source)
      else plain.push(file)
    } catch (error) {
      console.error('An archive was not opened', error)
      plain.push(file)
      // Whoever attaches it tells that it can't be read at all.
      if (!(await orNothing(() => file.blob.slice(-1).arrayBuffer()))) continue
      BaseStore.emitError({
        flash: true,
        message: 'flash.errors.can_not_open_zip',
        options: { name: file.name },
      })
    }
  }
  return { sources, plain, close: () => Promise.all(closing.map(close => close())) }
}
