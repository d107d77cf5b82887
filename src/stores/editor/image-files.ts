import { getMimeTypeFromBlob } from 'src/storage/media/mime-types'
import type { AddedFile } from './editor-files-store'

const ZIP_MIME = 'application/zip'
const IMAGE_MARK = 'DICM'
const IMAGE_MARK_START = 128

const isImage = async ({ blob }: AddedFile) =>
  (await blob.slice(IMAGE_MARK_START, IMAGE_MARK_START + IMAGE_MARK.length).text()) === IMAGE_MARK

export const isFromFolder = ({ path }: AddedFile): boolean => !!path?.includes('/')

/** Only a file that calls itself one is looked at: there may be thousands of others. */
export const isArchive = async ({ blob, name }: AddedFile): Promise<boolean> =>
  (/\.zip$/i.test(name) || blob.type.includes('zip')) && (await getMimeTypeFromBlob(blob)) === ZIP_MIME

/** Looks no further than it must: most files are none. */
export async function mayHoldImages(files: readonly AddedFile[], withArchives: boolean): Promise<boolean> {
  if (files.some(isFromFolder)) return true
  for (const file of files) {
    // What can't be read is told by whoever attaches it.
    const isWanted = isImage(file).then(found => found || (withArchives && isArchive(file)))
    if (await isWanted.catch(() => false)) return true
  }
  return false
}
