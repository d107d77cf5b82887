import { fitGraphics } from 'src/core/media/fit-size'
import { toRgb } from 'src/core/media/to-rgb'
import { createDrawing } from './canvas'
import { MediaWorker } from './media-worker'
import { createImageElement } from './pictures'

export type PicturePixels = { pixels: Uint8Array; width: number; height: number }

const reader = new MediaWorker()

/** For browsers whose workers can't draw. */
async function readHere(url: string, megapixels: number, background: string): Promise<PicturePixels> {
  const image = await createImageElement(url)
  const { width, height } = fitGraphics(image.naturalWidth, image.naturalHeight, megapixels)
  const drawing = createDrawing(width, height, background)
  if (!drawing) throw new Error('Nothing to draw on')
  drawing.context.drawImage(image, 0, 0, width, height)
  return { pixels: toRgb(drawing.context.getImageData(0, 0, width, height).data), width, height }
}

/** What a picture shows, red, green and blue of each pixel; a larger one is scaled down. Fails for what is no picture. */
export async function readPicturePixels(url: string, megapixels: number, background: string): Promise<PicturePixels> {
  if (typeof OffscreenCanvas === 'undefined') return readHere(url, megapixels, background)
  const [memory, width, height] = await reader.run('readPixels', { url, megapixels, background })
  return { pixels: new Uint8Array(memory), width, height }
}
