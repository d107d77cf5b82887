import { workSideBySide } from 'src/core/concurrency/side-by-side'
import { type FileHead, readFileHead } from './file-head'
import { readStart, RefusedError, type RemoteImage } from './remote-image'
import { orderFiles, type SeriesFile } from './series-files'

type File = SeriesFile<RemoteImage>

/** A server may read the whole of an image before it sends the start. */
const AT_ONCE = 3

/**
 * Says of the images in an archive which views were taken together. Only a series whose first image is such a view is
 * looked into: nobody waits for the others.
 */
export async function findPlanes(files: readonly File[], signal: AbortSignal): Promise<readonly File[]> {
  const read = async ({ content, frames }: File): Promise<FileHead> => {
    try {
      return await readStart(content, signal, readFileHead)
    } catch (error) {
      if (error instanceof RefusedError && content === files[0].content) throw error
      if (!signal.aborted) console.warn('An archive does not tell what an image is:', error)
      return { frames, isBroken: true }
    }
  }
  const [first, ...others] = files
  const head = first && (await read(first))
  if (!head?.plane) return files
  const heads = await Promise.all(workSideBySide(others, AT_ONCE, read))
  const images = files.map(({ content }) => content)
  return orderFiles(images, [head, ...heads])
}
