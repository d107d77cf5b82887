import { wrapText } from 'src/core/html/wrap-text'
import { GRID_SIZE_PX, GridSize } from 'src/core/media/file-types'
import { getTextDirection } from 'src/core/language/reading-direction'
import { decodeText } from 'src/core/media/text-preview'
import { fetchRange } from './addresses'
import { createDrawing } from './canvas'
import { getBlobFromCanvas } from './pictures'

const SIZE = GRID_SIZE_PX[GridSize.Large]
const PADDING = 10
/** In one of the upper corners a sign for the kind of file lies over the picture. */
const TOP = 44
const FONT_SIZE = 12
const LINE_HEIGHT = 18
const MAX_BYTES = 2048
const MAX_SCALE = 2

/** The beginning of a text on a sheet of paper, under its title if it has one. */
export async function drawSheet(text: string, title = ''): Promise<Blob | null> {
  const scale = Math.min(globalThis.devicePixelRatio || 1, MAX_SCALE)
  const drawing = createDrawing(SIZE * scale, SIZE * scale, 'white')
  if (!drawing) return null
  const { canvas, context } = drawing
  context.scale(scale, scale)
  context.fillStyle = '#222'
  context.textBaseline = 'middle'
  const width = SIZE - 2 * PADDING
  const maxLines = Math.floor(width / LINE_HEIGHT)
  let place = TOP + LINE_HEIGHT / 2
  const write = (part: string, weight: string) => {
    context.font = `${weight} ${FONT_SIZE}px ${getComputedStyle(document.body).fontFamily}`
    for (const line of wrapText(part, width, maxLines, line => context.measureText(line).width)) {
      context.direction = getTextDirection(line)
      if (place < SIZE - PADDING) context.fillText(line, context.direction === 'rtl' ? SIZE - PADDING : PADDING, place)
      place += LINE_HEIGHT
    }
  }
  if (title) write(title, 'bold')
  write(text, 'normal')
  return getBlobFromCanvas(canvas)
}

/** Null for what is no text or says nothing. */
export async function getTextThumbnail(url: string): Promise<Blob | null> {
  const start = await fetchRange(url, 0, MAX_BYTES)
  const text = start && decodeText(new Uint8Array(await start.arrayBuffer()))?.trimEnd()
  return text ? drawSheet(text) : null
}
