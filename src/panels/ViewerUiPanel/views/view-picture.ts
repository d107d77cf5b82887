import { SVG_MIME } from 'src/core/media/file-types'
import { toXml } from 'src/core/html/xml'
import { wrapText } from 'src/core/html/wrap-text'
import { getTextDirection } from 'src/core/language/reading-direction'
import { createDrawing } from 'src/storage/media/canvas'
import { MediaService } from 'src/storage/media-service'

/** Cornerstone names it so. */
const MARKS_LAYER = 'svg-layer'
/** A picture with marks keeps its details up to here. */
const MAX_PIXELS = 16_000_000
const MAX_LINES = 9

type Area = { left: number; top: number; width: number; height: number }

/** What somebody has drawn on an image; null where the browser can't read it. */
async function readDrawing(layer: SVGSVGElement): Promise<HTMLImageElement | null> {
  const copy = layer.cloneNode(true) as SVGSVGElement
  const { width, height } = layer.getBoundingClientRect()
  for (const [name, size] of Object.entries({ width, height })) copy.setAttribute(name, String(size))
  const url = URL.createObjectURL(new Blob([toXml(copy)], { type: SVG_MIME }))
  try {
    return await MediaService.createImageElementWithErrorHandling(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}

const hasMarks = ({ children }: Element) => [...children].some(({ tagName }) => tagName !== 'defs')

const isSeen = (element: Element) => getComputedStyle(element).visibility !== 'hidden'

/** What is in sight of a photo, without the film beside it. */
function findArea(view: HTMLElement, photo: HTMLImageElement | null): Area {
  const frame = view.getBoundingClientRect()
  const box = photo?.getBoundingClientRect() ?? frame
  const [left, top] = [Math.max(frame.left, box.left), Math.max(frame.top, box.top)]
  const [right, bottom] = [Math.min(frame.right, box.right), Math.min(frame.bottom, box.bottom)]
  return { left, top, width: Math.max(right - left, 1), height: Math.max(bottom - top, 1) }
}

/** Pixels of the drawing for each of the page: a photo is drawn as sharp as it is, not as the screen shows it. */
function findScale(photo: HTMLImageElement | null, { width, height }: Area): number {
  if (!photo || !isSeen(photo)) return devicePixelRatio
  const { a, b } = new DOMMatrix(getComputedStyle(photo).transform)
  const own = photo.naturalWidth / (Math.hypot(a, b) * photo.clientWidth || 1)
  return Math.max(devicePixelRatio, Math.min(own, Math.sqrt(MAX_PIXELS / (width * height))))
}

/**
 * What a person sees of an image: its pixels, the marks on them, and the texts, which tell whose it is. All is read at
 * once: another image may be there a moment later. Null where the marks can't be drawn.
 */
export async function drawView(view: HTMLElement): Promise<Blob | null> {
  const photo = view.querySelector<HTMLImageElement>('canvas + img') // not the pointer that follows a finger
  const area = findArea(view, photo)
  const scale = findScale(photo, area)
  const drawing = createDrawing(Math.round(area.width * scale), Math.round(area.height * scale), '#000')
  if (!drawing) return null
  const { canvas, context } = drawing
  context.scale(scale, scale)
  context.translate(-area.left, -area.top)
  const place = (element: Element) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    return [left, top, width, height] as const
  }
  for (const layer of view.querySelectorAll('canvas')) if (isSeen(layer)) context.drawImage(layer, ...place(layer))
  if (photo && isSeen(photo)) {
    const { left, top } = photo.parentElement!.getBoundingClientRect()
    const { a, b, c, d, e, f } = new DOMMatrix(getComputedStyle(photo).transform)
    context.save()
    context.transform(a, b, c, d, left + e, top + f)
    context.drawImage(photo, 0, 0, photo.clientWidth, photo.clientHeight)
    context.restore()
  }
  // Behind the word that an image is damaged, the one before keeps its place, and its marks.
  const layers = [...view.querySelectorAll<SVGSVGElement>(`svg.${MARKS_LAYER}`)].filter(
    layer => isSeen(layer) && hasMarks(layer),
  )
  const marks = layers.map(layer => ({ drawing: readDrawing(layer), at: place(layer) }))
  const texts = Array.from(view.querySelectorAll('span, b, p'), text => readText(text, ...place(text)))
  // Texts and marks can be told from bone as well as from air.
  Object.assign(context, { shadowColor: '#000', shadowBlur: 3 })
  for (const { drawing, at } of marks) {
    const drawn = await drawing
    if (!drawn) return null
    context.drawImage(drawn, ...at)
  }
  for (const text of texts) drawText(context, text)
  return MediaService.getBlobFromCanvas(canvas)
}

function readText(text: Element, left: number, top: number, width: number, height: number) {
  const { color, fontWeight, fontSize, fontFamily, textAlign, whiteSpace } = getComputedStyle(text)
  const look = { color, fontWeight, fontSize, fontFamily, textAlign, whiteSpace }
  return { ...look, textContent: text.textContent, left, top, width, height }
}

function drawText(context: CanvasRenderingContext2D, text: ReturnType<typeof readText>) {
  const { left, top, width, height, color, fontWeight, fontSize, fontFamily, textAlign, whiteSpace } = text
  if (!height) return
  const font = `${fontWeight} ${fontSize} ${fontFamily}`
  const align = textAlign === 'center' ? 'center' : 'left'
  const direction = getTextDirection(text.textContent)
  Object.assign(context, { fillStyle: color, font, textBaseline: 'middle', textAlign: align, direction })
  const measure = (line: string) => context.measureText(line).width
  const lines = whiteSpace === 'nowrap' ? [text.textContent] : wrapText(text.textContent, width + 1, MAX_LINES, measure)
  const start = align === 'center' ? left + width / 2 : left
  // What the tile has cut off is there, only closer.
  for (const [i, line] of lines.entries()) {
    context.fillText(line, start, top + (height * (i + 0.5)) / lines.length, Math.max(width, 1))
  }
}
