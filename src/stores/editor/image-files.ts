import { DICOM_ZIP_MIME } from 'src/core/media/file-types'
import { getMimeTypeFromBlob } from 'src/storage/media/mime-types'
import type { AddedFile } from './editor-files-store'

const ZIP_MIME = 'application/zip'
const IMAGE_MARK = 'DICM'
const IMAGE_MARK_START = 128

const isImage = async ({ blob }: AddedFile) =>
  (await blob.slice(IMAGE_MARK_START, IMAGE_MARK_START + IMAGE_MARK.length).text()) === IMAGE_MARK

export const isFromFolder = ({ path }: AddedFile): boolean => !!path?.includes('/')

/** Only a file that calls itself one is looked at: there may be thousands of others. */
async function isArchive({ blob, name }: AddedFile): Promise<boolean> {
  return (/\.zip$/i.test(name) || blob.type.includes('zip')) && (await getMimeTypeFromBlob(blob)) === ZIP_MIME
}

/** Some want to send archives as they are; a series that comes from another message stays one all the same. */
export const isOpened = async (file: AddedFile, withArchives: boolean): Promise<boolean> =>
  (withArchives || file.blob.type === DICOM_ZIP_MIME) && isArchive(file)

/** Looks no further than it must: most files are none. */
export async function mayHoldImages(files: readonly AddedFile[], withArchives: boolean): Promise<boolean> {
  if (files.some(isFromFolder)) return true
  for (const file of files) {
    // What can't be read is told by whoever attaches it.
    const isWanted = isImage(file).then(found => found || isOpened(file, withArchives))
    if (await isWanted.catch(() => false)) return true
  }
  return false
}
