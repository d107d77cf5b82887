import { JPEG_MIME } from 'src/core/media/file-types'
import { fitSize } from 'src/core/media/fit-size'
import { sha256 } from 'src/core/bytes/sha256'
import { blobWork } from './blob-work'
import { receivedWork } from './received-work'
import { segmentDigests } from './segment-digests'

type Thumbnail = { url: string; background: string; box: number; quality: number }

/** What the media worker does. */
export const mediaWork = {
  ...blobWork,
  ...receivedWork,
  ...segmentDigests,

  hashBlob: async (blob: Blob): Promise<string> => sha256(await blob.arrayBuffer()),

  /** Fails for what only a page can draw, such as vector pictures. */
  async drawThumbnail({ url, background, box, quality }: Thumbnail): Promise<Blob> {
    const response = await fetch(url)
    if (!response.ok) throw new Error(`No picture: ${response.status}`)
    const picture = await createImageBitmap(await response.blob())
    const { width, height } = fitSize(picture.width, picture.height, box, box)
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('2d')
    if (!context) throw new Error('Nothing to draw on')
    context.imageSmoothingQuality = 'high'
    context.fillStyle = background
    context.fillRect(0, 0, width, height)
    context.drawImage(picture, 0, 0, width, height)
    picture.close()
    return canvas.convertToBlob({ type: JPEG_MIME, quality })
  },
}

export type MediaWork = typeof mediaWork
export type MediaCall = { name: keyof MediaWork; argument: any }
