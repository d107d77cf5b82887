import { sha256 } from 'src/core/bytes/sha256'
import { JPEG_MIME } from 'src/core/media/file-types'
import { fitSize, scaleToMegapixels } from 'src/core/media/fit-size'

type Thumbnail = { box: number; background: string; quality: number }

export type PictureWish = {
  blob: Blob
  type: string
  /** What has more is scaled down; null keeps every picture as it is. */
  megapixels: number | null
  /** Of pictures that take more than `above` bytes; smaller ones are their own. Null for none at all. */
  thumbnail: (Thumbnail & { above: number }) | null
}
/** `hash` names the content of the scaled one. */
export type PreparedPicture = { scaled: Blob | null; hash: string | null; thumbnail: Blob | null }

type Size = { width: number; height: number }

function draw(picture: ImageBitmap | OffscreenCanvas, { width, height }: Size, background?: string): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Nothing to draw on')
  context.imageSmoothingQuality = 'high'
  if (background) {
    context.fillStyle = background
    context.fillRect(0, 0, width, height)
  }
  context.drawImage(picture, 0, 0, width, height)
  return canvas
}

function drawSmall(picture: ImageBitmap | OffscreenCanvas, { box, background, quality }: Thumbnail): Promise<Blob> {
  const size = fitSize(picture.width, picture.height, box, box)
  return draw(picture, size, background).convertToBlob({ type: JPEG_MIME, quality })
}

/** Fails for what only a page can draw, such as vector pictures. */
export const pictureWork = {
  async drawThumbnail({ url, ...thumbnail }: Thumbnail & { url: string }): Promise<Blob> {
    const response = await fetch(url)
    if (!response.ok) throw new Error(`No picture: ${response.status}`)
    const picture = await createImageBitmap(await response.blob())
    try {
      return await drawSmall(picture, thumbnail)
    } finally {
      picture.close()
    }
  },

  /** Reads the picture once for all that is made of it, which takes nearly all the time. */
  async preparePicture({ blob, type, megapixels, thumbnail }: PictureWish): Promise<PreparedPicture> {
    const picture = await createImageBitmap(blob)
    try {
      const isLarge = megapixels !== null && picture.width * picture.height > megapixels * 1_000_000
      const small = isLarge ? draw(picture, scaleToMegapixels(picture.width, picture.height, megapixels)) : null
      const encoded = (await small?.convertToBlob({ type })) ?? null
      // Not every browser writes every type.
      const scaled = encoded?.type === type ? encoded : null
      const isWanted = thumbnail && (scaled ?? blob).size > thumbnail.above
      const hash = scaled && (await sha256(await sha256(await scaled.arrayBuffer())))
      return { scaled, hash, thumbnail: isWanted ? await drawSmall(small ?? picture, thumbnail) : null }
    } finally {
      picture.close()
    }
  },
}
