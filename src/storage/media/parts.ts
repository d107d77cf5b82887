import { cutBuffer } from 'src/core/join-buffers'
import { fetchRange } from './addresses'
import { findBlob } from './blob-addresses'
import { MediaWorker } from './media-worker'

const reader = new MediaWorker()

/** The bytes from `offset` on, cut to this size; null when there are none. Reading would hold up the interface. */
export async function readParts(
  url: string,
  offset: number,
  length: number,
  partSize: number,
): Promise<ArrayBuffer[] | null> {
  const part = findBlob(url)?.slice(offset, offset + length)
  if (part) return part.size ? reader.run('cutBlob', { blob: part, partSize }).catch(() => null) : null
  if (url.startsWith('blob:')) return reader.run('readParts', { url, offset, length, partSize }).catch(() => null)
  const range = await fetchRange(url, offset, length)
  return range && cutBuffer(await range.arrayBuffer(), partSize)
}
