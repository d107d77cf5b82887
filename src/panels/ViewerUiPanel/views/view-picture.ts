import { SVG_MIME } from 'src/core/media/file-types'
import { createDrawing } from 'src/storage/media/canvas'
import { MediaService } from 'src/storage/media-service'

/** The toolkit names it so. */
const MARKS_LAYER = 'svg-layer'

/** What somebody has drawn on an image; null where the browser can't read it. */
async function readDrawing(layer: SVGSVGElement): Promise<HTMLImageElement | null> {
  const copy = layer.cloneNode(true) as SVGSVGElement
  const { width, height } = layer.getBoundingClientRect()
  for (const [name, size] of Object.entries({ width, height })) copy.setAttribute(name, String(size))
  const url = URL.createObjectURL(new Blob([new XMLSerializer().serializeToString(copy)], { type: SVG_MIME }))
  try {
    return await MediaService.createImageElementWithErrorHandling(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** What a person sees of an image: its pixels, the marks on them, and the texts, which tell whose it is. */
export async function drawView(view: HTMLElement): Promise<Blob | null> {
  const { left, top, width, height } = view.getBoundingClientRect()
  const drawing = createDrawing(width * devicePixelRatio, height * devicePixelRatio, '#000')
  if (!drawing) return null
  const { canvas, context } = drawing
  context.scale(devicePixelRatio, devicePixelRatio)
  const place = (element: Element) => {
    const box = element.getBoundingClientRect()
    return [box.left - left, box.top - top, box.width, box.height] as const
  }
  for (const layer of view.querySelectorAll('canvas')) {
    if (getComputedStyle(layer).visibility !== 'hidden') context.drawImage(layer, ...place(layer))
  }
  for (const layer of view.querySelectorAll<SVGSVGElement>(`svg.${MARKS_LAYER}`)) {
    const drawn = await readDrawing(layer)
    if (drawn) context.drawImage(drawn, ...place(layer))
  }
  for (const text of view.querySelectorAll('span, b, p')) {
    const { color, fontWeight, fontSize, fontFamily, textAlign } = getComputedStyle(text)
    const [x, y, textWidth, textHeight] = place(text)
    Object.assign(context, {
      fillStyle: color,
      font: `${fontWeight} ${fontSize} ${fontFamily}`,
      textBaseline: 'middle',
    })
    context.textAlign = textAlign === 'end' || textAlign === 'center' ? textAlign : 'start'
    const start = { end: x + textWidth, center: x + textWidth / 2, start: x }[
      context.textAlign as 'end' | 'center' | 'start'
    ]
    Object.assign(context, { shadowColor: '#000', shadowBlur: 3 })
    if (textHeight) context.fillText(text.textContent, start, y + textHeight / 2)
  }
  return MediaService.getBlobFromCanvas(canvas)
}
