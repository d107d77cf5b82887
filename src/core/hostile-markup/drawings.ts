import { SVG_MIME } from '../media/file-types'

export const isDrawing = (type: string): boolean => type.toLowerCase().startsWith('image/svg')

async function measureAndOpen(drawing: Blob): Promise<{ share: number; content: Blob } | null> {
  const { measureDrawing } = await import('./drawing-complexity')
  const share = await measureDrawing(drawing)
  return share > 1 ? null : { share, content: new Blob([drawing], { type: SVG_MIME }) }
}

/**
 * What an image can show of a drawing: pages draw it only under its own type, whatever it was stored as. Null where drawing
 * it would hold up the page.
 */
export const openDrawing = async (drawing: Blob): Promise<Blob | null> =>
  (await measureAndOpen(drawing))?.content ?? null

/** By address, of what a page can bear. */
const shares = new Map<string, number>()

/** The address of a drawing that is shown beside others; null where it would hold up the page by itself. */
export async function createPreviewAddress(drawing: Blob): Promise<string | null> {
  const opened = await measureAndOpen(drawing)
  if (!opened) return null
  const url = URL.createObjectURL(opened.content)
  shares.set(url, opened.share)
  return url
}

/** Addresses of the page itself take memory until they are given back. */
export function releaseAddress(url: unknown) {
  if (typeof url !== 'string' || !url.startsWith('blob:')) return
  URL.revokeObjectURL(url)
  shares.delete(url)
}

/** Nothing of what is no drawing. */
export const getShare = (url: string | null | undefined): number => shares.get(url ?? '') ?? 0
