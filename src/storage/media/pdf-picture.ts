import { GRID_SIZE_PX, GridSize } from 'src/core/media/file-types'
import { createDrawing } from './canvas'
import { drawUnseen, openPdf } from './pdf-file'
import { getBlobFromCanvas } from './pictures'

const WIDTH = GRID_SIZE_PX[GridSize.Large]
const MAX_HEIGHT = 10 * WIDTH
/** A document that is never drawn must not hold up what waits for its picture. */
const TIMEOUT_MS = 30_000

/** The first page, as wide as the largest tile; null for what can't be opened. */
export async function getPdfThumbnail(url: string): Promise<Blob | null> {
  const ending = new AbortController()
  const timer = setTimeout(() => ending.abort(), TIMEOUT_MS)
  const draw = async () => {
    const file = await openPdf(url, ending.signal, () => ending.abort(), true)
    const page = await file?.document.getPage(1)
    if (!page) return null
    const viewport = page.getViewport({ scale: WIDTH / page.getViewport({ scale: 1 }).width })
    // Of a long strip, its start.
    const height = Math.min(Math.max(Math.floor(viewport.height), 1), MAX_HEIGHT)
    const drawing = createDrawing(Math.floor(viewport.width), height)
    if (!drawing) return null
    const isWhole = await drawUnseen(page, drawing.canvas, viewport)
    return isWhole ? getBlobFromCanvas(drawing.canvas) : null
  }
  try {
    const end = new Promise<null>(resolve => ending.signal.addEventListener('abort', () => resolve(null)))
    return await Promise.race([draw(), end])
  } catch {
    return null
  } finally {
    clearTimeout(timer)
    ending.abort()
  }
}
