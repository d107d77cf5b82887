import { randomUUID } from 'node:crypto'
import { sha256 } from 'src/core/bytes/sha256'
import { DICOM_ZIP_MIME } from 'src/core/media/file-types'
import { ZipService } from 'src/storage/zip-service'
import type { TestFile } from './test-delivery'

export const makeImage = (text: string) => Uint8Array.from([...new Uint8Array(128), ...Buffer.from(`DICM${text}`)])

/** Its name and that of its images don't depend on the folder, its size and bytes do. */
export async function makeSeries(folder: string, images = ['first', 'second'].map(makeImage)): Promise<TestFile> {
  const writer = await ZipService.createWriter()
  // In any order: their names tell.
  for (const i of [...images.keys()].reverse())
    await ZipService.addToWriter(writer, { name: `${folder}/${i}.DCM`, blob: new Blob([images[i]]) })
  const bytes = new Uint8Array(await (await ZipService.closeWriter(writer)).arrayBuffer())
  const hash = await sha256((await Promise.all(images.map(image => sha256(image.buffer)))).join(''))
  return { id: randomUUID(), hash, bytes, type: DICOM_ZIP_MIME }
}
