import { JPEG_MIME } from 'src/core/media/file-types'
import { isPictureTooLarge, readJpegSize, readSlice } from 'src/core/media/picture-size'

type Size = { width: number; height: number }
/** Degrees, as the camera has noted them. */
type Turned = { rotation: number }

/** `size` is what it has when all of it is drawn; the source may hold fewer pixels. */
export type OpenPicture = { source: ImageBitmap | VideoFrame; size: Size }

/** The format can be read in eighths of its size, which takes a third of the time and hardly any memory. */
async function openReduced(blob: Blob, getScale: (size: Size) => number): Promise<OpenPicture | null> {
  // Where a frame doesn't know how it is turned, a photo taken upright would lie on its side.
  if (typeof ImageDecoder === 'undefined' || !('rotation' in VideoFrame.prototype)) return null
  const data = await blob.arrayBuffer()
  const written = readJpegSize(new Uint8Array(data))
  const eighths = written ? Math.max(1, Math.ceil(getScale(written) * 8)) : 8
  if (!written || eighths >= 8) return null
  const reduce = (length: number) => Math.ceil((length * eighths) / 8)
  const [desiredWidth, desiredHeight] = [written.width, written.height].map(reduce)
  const decoder = new ImageDecoder({ data, type: JPEG_MIME, desiredWidth, desiredHeight, transfer: [data] })
  try {
    const { image: source } = await decoder.decode()
    const { width, height } = written
    const isUpright = (source as VideoFrame & Turned).rotation % 180 !== 0
    return { source, size: isUpright ? { width: height, height: width } : written }
  } finally {
    decoder.close()
  }
}

/** `getScale`: how large it will be drawn, from 0 to 1. Fails for what only a page can draw, such as vector pictures. */
export async function openPicture(blob: Blob, type: string, getScale: (size: Size) => number): Promise<OpenPicture> {
  // Whatever is wrong with the reduced picture, the browser may still read the whole one.
  const reduced = type === JPEG_MIME ? await openReduced(blob, getScale).catch(() => null) : null
  if (reduced) return reduced
  if (await isPictureTooLarge(readSlice(blob))) throw new Error('The picture is too large')
  const source = await createImageBitmap(blob)
  return { source, size: { width: source.width, height: source.height } }
}
