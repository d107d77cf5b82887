import { Environment } from 'src/core/environment/environment'
import { JPEG_MIME } from 'src/core/media/file-types'
import type { PreparedPicture } from 'src/workers/picture-work'
import { markAsLasting } from '../lasting-blobs'
import { MediaWorkers } from './media-worker'
import { COMPRESS_TO_MEGAPIXEL_SCALE, createCompressedImageBlobFromUrl, getNaturalSizeFromUrlImage } from './pictures'
import { getImageThumbnail, THUMBNAIL } from './thumbnails'

/** A smaller picture is shown as it is. */
const OWN_THUMBNAIL_SIZE = 200 * 1024
const TIMEOUT_MS = 30_000
/** A phone has no room for more pictures side by side. */
const workers = new MediaWorkers(
  Environment.isMobileOs ? 2 : Math.min(globalThis.navigator?.hardwareConcurrency ?? 4, 8),
)

const WEBP_MIME = 'image/webp'
/** A bit in the header of an extended file. */
const ANIMATION = { offset: 20, bit: 2 }

/** Drawn anew, an animation would stand still, and other types can't be written. */
async function canBeScaled(blob: Blob, type: string): Promise<boolean> {
  if (type !== WEBP_MIME) return type === JPEG_MIME || type === 'image/png'
  const header = new Uint8Array(await blob.slice(0, ANIMATION.offset + 1).arrayBuffer())
  const isExtended = String.fromCharCode(...header.subarray(12, 16)) === 'VP8X'
  return !isExtended || !(header[ANIMATION.offset] & ANIMATION.bit)
}

type Wish = { type: string; keepsSize: boolean; hasThumbnail: boolean }

/** For browsers whose workers can't draw. */
async function prepareOnPage(
  blob: Blob,
  type: string,
  isScaled: boolean,
  above: number,
): Promise<PreparedPicture | null> {
  const url = URL.createObjectURL(blob)
  try {
    const size = await getNaturalSizeFromUrlImage(url)
    if (!size) return null
    const isLarge = size.naturalWidth * size.naturalHeight > COMPRESS_TO_MEGAPIXEL_SCALE * 1_000_000
    const written = isScaled && isLarge ? await createCompressedImageBlobFromUrl(url, type) : null
    const scaled = written?.type === type ? written : null
    return {
      scaled,
      hash: null,
      thumbnail: (scaled ?? blob).size > above ? await getImageThumbnail(url, 'white') : null,
    }
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** What the composer needs of a picture: a smaller one where it is large, and a thumbnail. Null for what can't be drawn. */
export async function preparePicture(
  blob: Blob,
  { type, keepsSize, hasThumbnail }: Wish,
): Promise<PreparedPicture | null> {
  const isScaled = !keepsSize && (await canBeScaled(blob, type))
  const above = hasThumbnail ? OWN_THUMBNAIL_SIZE : Number.POSITIVE_INFINITY
  if (typeof OffscreenCanvas === 'undefined') return prepareOnPage(blob, type, isScaled, above)
  const megapixels = isScaled ? COMPRESS_TO_MEGAPIXEL_SCALE : null
  const thumbnail = hasThumbnail ? { ...THUMBNAIL, background: 'white', above } : null
  const wish = { blob, type, megapixels, thumbnail }
  const prepared = await workers.lend(worker => worker.runWithin(TIMEOUT_MS, 'preparePicture', wish)).catch(() => null)
  for (const made of [prepared?.scaled, prepared?.thumbnail]) if (made) markAsLasting(made)
  return prepared
}
