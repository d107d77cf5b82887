import { SVG_MIME } from '../media/file-types'

export const isDrawing = (type: string): boolean => type.toLowerCase().startsWith('image/svg')

/**
 * What an image can show of a drawing: pages draw it only under its own type, whatever it was stored as. Null where drawing
 * it would hold up the page.
 */
export async function openDrawing(drawing: Blob): Promise<Blob | null> {
  const { isDrawingTooComplex } = await import('./drawing-complexity')
  return (await isDrawingTooComplex(drawing)) ? null : new Blob([drawing], { type: SVG_MIME })
}
