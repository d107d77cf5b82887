import { isImage } from 'src/core/viewer/bare-dicom'
import { DICOM_ZIP_MIME } from 'src/core/media/file-types'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import { getMimeTypeFromBlob } from 'src/storage/media/mime-types'
import type { AddedFile } from './editor-files-store'

const ZIP_MIME = 'application/zip'
const SIDE_BY_SIDE = 24

export const isFromFolder = ({ path }: AddedFile): boolean => !!path?.includes('/')

/** Only a file that calls itself one is looked at: there may be thousands of others. */
async function isArchive({ blob, name }: AddedFile): Promise<boolean> {
  return (/\.zip$/i.test(name) || blob.type.includes('zip')) && (await getMimeTypeFromBlob(blob)) === ZIP_MIME
}

/** Some want to send archives as they are; a series that comes from another message stays one all the same. */
export const isOpened = async (file: AddedFile, withArchives: boolean): Promise<boolean> =>
  (withArchives || file.blob.type === DICOM_ZIP_MIME) && isArchive(file)

/** Side by side: each look takes longer to come back than to be taken. */
export async function mayHoldImages(files: readonly AddedFile[], withArchives: boolean): Promise<boolean> {
  if (files.some(isFromFolder)) return true
  const looks = workSideBySide(files, SIDE_BY_SIDE, async file => {
    try {
      return (await isImage(file.blob)) || (await isOpened(file, withArchives))
    } catch {
      return false // whoever attaches it tells that it can't be read
    }
  })
  return (await Promise.all(looks)).includes(true)
}
