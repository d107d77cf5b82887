import { toXml } from 'src/core/html/xml'
import { JPEG_MIME } from 'src/core/media/file-types'
import { getTextDirection } from 'src/core/language/reading-direction'
import { createDrawing } from 'src/storage/media/canvas'
import { PAGE_STYLE, POINT, readScale } from './document-page'
import { type Box, type Piece, readDecoration } from './document-pieces'

const SCALE = 3
const QUALITY = 0.9
/** Of what stands around it. */
const KEPT_LOOKS = [
  ...['color', 'direction', 'font-size', 'font-style', 'font-weight', 'letter-spacing', 'line-height'],
  ...['padding', 'text-align', 'text-indent', 'unicode-bidi', 'white-space'],
]

/** Pages may have others, at which a drawing would end. */
const XML_NAME = /^[a-z][a-z-]*$/

/** The colour behind it: a document's pictures have one. */
function findGround(block: Element, view: Window): string {
  for (let around: Element | null = block; around; around = around.parentElement) {
    const { backgroundColor } = view.getComputedStyle(around)
    if (!/^rgba\(.*, 0\)$|^transparent$/.test(backgroundColor)) return backgroundColor
  }
  return 'white'
}

/** A picture of what lies between two heights of a block, as this device shows its letters. */
export async function drawText(block: HTMLElement, { left, top, right, bottom }: Box): Promise<string> {
  const view = block.ownerDocument.defaultView!
  const place = block.getBoundingClientRect()
  const scale = readScale(block)
  const [width, height] = [(right - left) / scale, (bottom - top) / scale]
  const looks = view.getComputedStyle(block)
  const kept = KEPT_LOOKS.map(name => `${name}: ${looks.getPropertyValue(name)}`)
  kept.push(`text-decoration: ${[...readDecoration(block, view)].join(' ') || 'none'}`)
  // In a cell, collapsed borders leave it more room than they say.
  const spare = /^t[dh]$/.test(block.localName) ? 2 : 0.1
  const copy = block.ownerDocument.createElement(block.localName === 'pre' ? 'pre' : 'div')
  copy.className = block.className
  copy.classList.remove(POINT) // it would stand beside the drawing
  copy.style.cssText = `${kept.join('; ')}; width: ${place.width / scale + spare}px; min-width: 0; margin: 0; border: solid transparent; border-width: ${looks.borderWidth}`
  copy.append(...block.cloneNode(true).childNodes)
  copy.querySelector(`:scope > .${POINT}`)?.remove()
  for (const element of copy.querySelectorAll('*')) {
    for (const name of element.getAttributeNames()) if (!XML_NAME.test(name)) element.removeAttribute(name)
  }
  const markup = toXml(copy)
  const from = [(left - place.left) / scale, (top - place.top) / scale]
  const picture = new Image()
  picture.src = `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width * SCALE}" height="${height * SCALE}" ` +
      `viewBox="${from.join(' ')} ${width} ${height}"><foreignObject width="${place.width / scale}" ` +
      `height="${place.height / scale}" style="overflow: visible"><div xmlns="http://www.w3.org/1999/xhtml" ` +
      `class="page letter"><style>${PAGE_STYLE}</style>${markup}</div></foreignObject></svg>`,
  )}`
  await picture.decode()
  const drawing = createDrawing(Math.ceil(width * SCALE), Math.ceil(height * SCALE), findGround(block, view))
  if (!drawing) throw new Error('Nothing to draw on')
  drawing.context.drawImage(picture, 0, 0)
  return drawing.canvas.toDataURL(JPEG_MIME, QUALITY)
}

/** Letters may reach beyond their line. */
const MARGIN = 6

/** A line of text by itself, without its ground; null where there is nothing to draw on. */
export function drawLine({ text, look, ...line }: Extract<Piece, { kind: 'text' }>): ({ image: string } & Box) | null {
  const length = line.right - line.left
  const [width, height] = [length, line.bottom - line.top].map(side => Math.ceil((side + 2 * MARGIN) * SCALE))
  const drawing = createDrawing(width, height)
  if (!drawing) return null
  const { canvas, context } = drawing
  const { fontSize, bold, italics, isFixed, color, decoration } = look
  context.scale(SCALE, SCALE)
  context.fillStyle = color
  context.font = `${italics ? 'italic' : 'normal'} ${bold ? 500 : 400} ${fontSize}px ${isFixed ? 'monospace' : 'sans-serif'}`
  context.textAlign = 'left'
  context.direction = getTextDirection(text)
  const foot = MARGIN + context.measureText(text).fontBoundingBoxAscent
  context.fillText(text, MARGIN, foot)
  for (const kind of decoration) {
    context.fillRect(MARGIN, foot + fontSize * (kind === 'underline' ? 0.12 : -0.3), length, fontSize / 14)
  }
  const image = canvas.toDataURL()
  canvas.width = 0 // phones have room for few
  const [left, top] = [line.left - MARGIN, line.top - MARGIN]
  return { image, left, top, right: left + width / SCALE, bottom: top + height / SCALE }
}
