/*
 * Loads pictures by their address, draws them or video frames on canvases, and hands the result
 * back as a canvas, blob or data URL. Pictures pass through createImageElement, which looks at the
 * content before the browser may decode it. Most callers use the variant that turns a failure into
 * null, and pass that null or an empty string on. The only state kept between calls is the last
 * badge icon.
 */
import { getBase64FromBlob } from 'src/core/bytes/data-url'
import { orNothing } from 'src/core/failures/failures'
import { isDrawing, openDrawing } from 'src/core/hostile-markup/drawings'
import { JPEG_MIME } from 'src/core/media/file-types'
import { scaleToMegapixels } from 'src/core/media/fit-size'
import { isPictureTooLarge } from 'src/core/media/picture-size'
import { fetchRange } from './addresses'
import { createDrawing, toBlob } from './canvas'
import { drawer } from './media-worker'
import { type Crop, ICON_SIZE, layOutBadge, placeCrop, placeFrame } from './picture-layout'

export const COMPRESS_TO_MEGAPIXEL_SCALE = 1
export const THUMBNAIL_QUALITY = 0.6

/** All of the content is read only where it is a drawing. */
async function wouldHoldUp(url: string): Promise<boolean> {
  // A failed request doesn't decide anything here: the check of the size below still runs.
  const response = await orNothing(() => fetch(url))
  if (response && isDrawing(response.headers.get('Content-Type') ?? '')) {
    return !(await openDrawing(await response.blob()))
  }
  // Only the type was wanted, so the rest of the download is stopped; the size is then found from
  // ranges of the file.
  await response?.body?.cancel()
  return isPictureTooLarge((offset, length) => fetchRange(url, offset, length))
}

/** The loaded picture; fails when it can't be loaded, or would hold up the page. */
export async function createImageElement(url: string): Promise<HTMLImageElement> {
  if (await wouldHoldUp(url)) throw new Error('Drawing this picture would hold up the page')
  return new Promise((resolve, reject) => {
    const image = new Image()
    // Must be set before the address: a picture from another origin loaded without it taints the
    // canvas, which then can't be read or written out.
    image.crossOrigin = 'anonymous'
    image.onload = () => resolve(image)
    image.onerror = image.onabort = () => reject(new Error('The picture could not be loaded'))
    image.src = url
  })
}

export const createImageElementWithErrorHandling = (url: string) => createImageElement(url).catch(() => null)

const naturalSizeOf = ({ naturalWidth, naturalHeight }: HTMLImageElement) => ({ naturalWidth, naturalHeight })

export async function getNaturalSizeFromImageFile(file: Blob) {
  const url = URL.createObjectURL(file)
  try {
    // The await matters: without it the address would be revoked while the picture is still
    // loading.
    return naturalSizeOf(await createImageElement(url))
  } finally {
    URL.revokeObjectURL(url)
  }
}

export async function getNaturalSizeFromUrlImage(url: string) {
  const image = await createImageElementWithErrorHandling(url)
  return image && naturalSizeOf(image)
}

/** Browsers write down what a page has drawn only while the page rests: on a busy device that takes ten seconds. */
export async function getBlobFromCanvas(canvas: HTMLCanvasElement, type = JPEG_MIME): Promise<Blob | null> {
  const options = { type, quality: 1 }
  try {
    const picture = await createImageBitmap(canvas)
    // The bitmap is moved to the worker, not the canvas, so the canvas is still whole for the
    // fallback when this fails.
    return await drawer.run('writePicture', { ...options, picture }, [picture])
  } catch {
    return toBlob(canvas, options.type, options.quality) // not every browser's workers can draw
  }
}

export async function convertImageToJPGByUrl(url: string, background = 'white'): Promise<Blob | null> {
  const image = await createImageElementWithErrorHandling(url)
  const drawing = image && createDrawing(image.naturalWidth, image.naturalHeight, background)
  if (!drawing) return null
  drawing.context.drawImage(image, 0, 0)
  return getBlobFromCanvas(drawing.canvas)
}

export async function getScreenshotFromVideo(
  video: HTMLVideoElement,
  square = false,
  quality = THUMBNAIL_QUALITY,
  useClientSize?: boolean,
): Promise<Blob | null> {
  const width = useClientSize ? video.clientWidth : video.videoWidth
  const height = useClientSize ? video.clientHeight : video.videoHeight
  // For a square, the whole frame is drawn at a negative offset and the canvas cuts off the rest:
  // 1920 × 1080 gives a side of 1080 and x = -420, so 420 pixels are lost left and right.
  const frame = placeFrame(width, height, square)
  const drawing = createDrawing(frame.width, frame.height)
  drawing?.context.drawImage(video, frame.x, frame.y, width, height)
  return drawing && toBlob(drawing.canvas, JPEG_MIME, quality)
}

export async function createCompressedImageWithCanvasFromUrl(url: string): Promise<HTMLCanvasElement | null> {
  const image = await createImageElementWithErrorHandling(url)
  if (!image) return null
  const { width, height } = scaleToMegapixels(image.width, image.height, COMPRESS_TO_MEGAPIXEL_SCALE)
  const drawing = createDrawing(width, height)
  drawing?.context.drawImage(image, 0, 0, width, height)
  return drawing && drawing.canvas
}

export async function createCompressedImageBlobFromUrl(url: string, mimeType: string): Promise<Blob | null> {
  const canvas = await createCompressedImageWithCanvasFromUrl(url)
  return canvas && toBlob(canvas, mimeType)
}

let lastIcon: { name: string; picture: Promise<string | null> } | undefined

/** The app's icon with the number of unread messages, as a PNG data URL. Most numbers above the largest one look alike. */
export function createIconWithBadge(count: number, color: string, textColor: string): Promise<string | null> {
  // The text stands for the count: 10 and 5000 both give "+9" and share one picture, while 9 has
  // its own.
  const name = [layOutBadge(count).text, color, textColor].join()
  if (lastIcon?.name === name) return lastIcon.picture
  const icon = { name, picture: drawIcon(count, color, textColor) }
  // The promise is remembered before the drawing is done, so calls that come meanwhile share it.
  lastIcon = icon
  void icon.picture.then(picture => {
    // A failed icon is forgotten, so that the next call tries again. The comparison keeps a late
    // failure from dropping a newer icon.
    if (!picture && lastIcon === icon) lastIcon = undefined
  })
  return icon.picture
}

async function drawIcon(count: number, color: string, textColor: string): Promise<string | null> {
  try {
    const icon = await createImageElement('/icon.png')
    const drawing = createDrawing(ICON_SIZE, ICON_SIZE)
    if (!drawing) return null
    const { canvas, context } = drawing
    const { circle, text, font, textX, textY } = layOutBadge(count)
    context.drawImage(icon, 0, 0, ICON_SIZE, ICON_SIZE)
    context.fillStyle = color
    context.beginPath()
    context.arc(circle.x, circle.y, circle.radius, 0, 2 * Math.PI)
    context.fill()
    // Set only after the circle is filled, as the text has a colour of its own. With this
    // alignment textX and textY are the middle of the text, not its start.
    Object.assign(context, { font, fillStyle: textColor, textAlign: 'center', textBaseline: 'middle' })
    context.fillText(text, textX, textY)
    const picture = await getBlobFromCanvas(canvas, 'image/png')
    return picture && (await getBase64FromBlob(picture))
  } catch (error) {
    console.error('The icon could not be drawn', error)
    return null
  }
}

/**
 * Gives a data URL of a white square with the picture drawn by the callback, or an empty string
 * when the picture can't be loaded or there is no canvas. The white shows wherever the callback
 * leaves the square uncovered or the picture is transparent.
 */
async function drawSquare(
  url: string,
  size: number,
  mimeType: string,
  quality: number,
  draw: (context: CanvasRenderingContext2D, image: HTMLImageElement) => void,
): Promise<string> {
  const image = await createImageElementWithErrorHandling(url)
  const drawing = image && createDrawing(size, size, '#ffffff')
  if (!drawing) return ''
  draw(drawing.context, image)
  return drawing.canvas.toDataURL(mimeType, quality)
}

export function getCroppedImage(url: string, crop: Crop, size: number, mimeType: string, quality: number) {
  return drawSquare(url, size, mimeType, quality, (context, image) => {
    // A crop that begins left of the picture leaves a white strip: x = -50 and width 200 on a
    // square of 100 read from x = 0 and draw at 100 × 50 / 200 = 25. What then reaches past the
    // right edge is cut off by the canvas.
    const { source, target } = placeCrop(crop, size)
    context.drawImage(image, ...source, ...target)
  })
}

export function getResizedImage(url: string, size: number, mimeType: string, quality: number) {
  // Both sides are set to the same size, so a picture that isn't square is stretched, not cropped.
  return drawSquare(url, size, mimeType, quality, (context, image) => context.drawImage(image, 0, 0, size, size))
}
