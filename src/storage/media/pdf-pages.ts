import { JPEG_MIME } from 'src/core/media/file-types'
import type { PreviewImage } from 'src/core/media/uploaded-file'
import { createBlobAddress } from './blob-addresses'
import { createDrawing } from './canvas'
import { getLargestScale } from './page-scale'
import { drawUnseen, openPdf } from './pdf-file'

type PageImage = Omit<PreviewImage, 'id'>

const QUALITY = 0.8
const MAX_KEPT = 10
/** A damaged document must not hold up the form that waits for it. */
const TIMEOUT_MS = 30_000

/** The pages of documents that were drawn last, the oldest first. */
const kept = new Map<string, PageImage[]>()

async function drawPages(blob: Blob, signal: AbortSignal, fail: () => void): Promise<PageImage[]> {
  const url = createBlobAddress(blob)
  try {
    const file = await openPdf(url, signal, fail)
    const pages: PageImage[] = []
    for (let number = 1; file && number <= file.document.numPages; number++) {
      const page = await file.document.getPage(number)
      const viewport = page.getViewport({ scale: Math.min(1, getLargestScale(page.getViewport({ scale: 1 }))) })
      const [width, height] = [viewport.width, viewport.height].map(side => Math.max(Math.floor(side), 1))
      const canvas = createDrawing(width, height)?.canvas
      const isIncomplete = !canvas || !(await drawUnseen(page, canvas, viewport))
      pages.push({ src: canvas?.toDataURL(JPEG_MIME, QUALITY) ?? '', width, height, isIncomplete })
      if (canvas) canvas.width = 0 // else phones soon have no room for the next one
    }
    return pages
  } finally {
    URL.revokeObjectURL(url)
  }
}

/** All pages in their order; none of what can't be opened. Those of the last stored documents are kept by their id. */
export async function getPdfPages(blob: Blob, id?: string): Promise<PageImage[]> {
  const known = id && kept.get(id)
  if (known) return known
  const ending = new AbortController()
  const fail = () => ending.abort()
  const timer = setTimeout(fail, TIMEOUT_MS)
  try {
    const end = new Promise<PageImage[]>(resolve => ending.signal.addEventListener('abort', () => resolve([])))
    const pages = await Promise.race([drawPages(blob, ending.signal, fail), end])
    if (!id || !pages.length || pages.some(({ src }) => !src) || kept.has(id)) return pages
    if (kept.size === MAX_KEPT) kept.delete(kept.keys().next().value!)
    kept.set(id, pages)
    return pages
  } catch {
    return []
  } finally {
    clearTimeout(timer)
    ending.abort()
  }
}
