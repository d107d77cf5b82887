import { sha256 } from 'src/core/bytes/sha256'
import { JPEG_MIME } from 'src/core/media/file-types'
import { fitGraphics, fitSize, scaleToMegapixels } from 'src/core/media/fit-size'
import { toRgb } from 'src/core/media/to-rgb'
import { openPicture } from './open-picture'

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

function draw(source: CanvasImageSource, { width, height }: Size, background?: string): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Nothing to draw on')
  context.imageSmoothingQuality = 'high'
  if (background) {
    context.fillStyle = background
    context.fillRect(0, 0, width, height)
  }
  context.drawImage(source, 0, 0, width, height)
  return canvas
}

const fitThumbnail = ({ width, height }: Size, { box }: Thumbnail) => fitSize(width, height, box, box)

const drawSmall = (source: CanvasImageSource, size: Size, thumbnail: Thumbnail): Promise<Blob> =>
  draw(source, fitThumbnail(size, thumbnail), thumbnail.background).convertToBlob({
    type: JPEG_MIME,
    quality: thumbnail.quality,
  })

async function readPicture(url: string): Promise<Blob> {
  const response = await fetch(url)
  if (!response.ok) throw new Error(`No picture: ${response.status}`)
  return response.blob()
}

const SAMPLE = { width: 64, height: 64 }

/** On a dark ground a signature or a drawing without a ground of its own would not be seen. */
function hasNoGround(source: CanvasImageSource): boolean {
  const { data } = draw(source, SAMPLE).getContext('2d')!.getImageData(0, 0, SAMPLE.width, SAMPLE.height)
  return data.some((value, i) => i % 4 === 3 && value < 250)
}

/** Fails for what only a page can draw, such as vector pictures. */
export const pictureWork = {
  /** Three values for each pixel, and how many there are; a larger picture is scaled down. */
  async readPixels({ url, megapixels, background }: { url: string; megapixels: number; background: string }) {
    const blob = await readPicture(url)
    const fit = ({ width, height }: Size) => fitGraphics(width, height, megapixels)
    const { source, size } = await openPicture(blob, blob.type, full => fit(full).width / full.width)
    try {
      const { width, height } = fit(size)
      const context = draw(source, { width, height }, background).getContext('2d')!
      return [toRgb(context.getImageData(0, 0, width, height).data).buffer, width, height] as const
    } finally {
      source.close()
    }
  },

  /** The picture is given away. */
  async writePicture({ picture, type, quality }: { picture: ImageBitmap; type: string; quality: number }) {
    try {
      return await draw(picture, picture).convertToBlob({ type, quality })
    } finally {
      picture.close()
    }
  },

  async drawThumbnail({ url, ...thumbnail }: Thumbnail & { url: string }): Promise<Blob> {
    const blob = await readPicture(url)
    const { source, size } = await openPicture(
      blob,
      blob.type,
      full => fitThumbnail(full, thumbnail).width / full.width,
    )
    try {
      return await drawSmall(source, size, thumbnail)
    } finally {
      source.close()
    }
  },

  /** Reads the picture once for all that is made of it, which takes nearly all the time. */
  async preparePicture({ blob, type, megapixels, thumbnail }: PictureWish): Promise<PreparedPicture> {
    const isLarge = ({ width, height }: Size) => megapixels !== null && width * height > megapixels * 1_000_000
    const scale = ({ width, height }: Size) => scaleToMegapixels(width, height, megapixels ?? 0)
    const { source, size } = await openPicture(blob, type, full => {
      if (isLarge(full)) return scale(full).width / full.width
      return thumbnail ? fitThumbnail(full, thumbnail).width / full.width : 0
    })
    try {
      const small = isLarge(size) ? draw(source, scale(size)) : null
      const encoded = (await small?.convertToBlob({ type })) ?? null
      // Not every browser writes every type.
      const scaled = encoded?.type === type ? encoded : null
      const isOwnThumbnail = (scaled ?? blob).size <= (thumbnail?.above ?? 0)
      const isWanted = thumbnail && (!isOwnThumbnail || (type !== JPEG_MIME && hasNoGround(small ?? source)))
      const hash = scaled && (await sha256(await sha256(await scaled.arrayBuffer())))
      return { scaled, hash, thumbnail: isWanted ? await drawSmall(small ?? source, size, thumbnail) : null }
    } finally {
      source.close()
    }
  },
}
