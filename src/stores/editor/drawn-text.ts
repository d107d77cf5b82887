import { orNothing } from 'src/core/failures'
import { JPEG_MIME } from 'src/core/media/file-types'
import { createDrawing } from 'src/storage/media/canvas'

/** What the document's font has: Latin, Greek and Cyrillic letters, and a few signs. */
const KNOWN =
  /^[\s\u0020-\u007e\u00a0-\u017f\u0192\u0218-\u021b\u02c6-\u02dd\u0384-\u0482\u048a-\u0513\u1ea0-\u1ef9\u200b\u2010\u2011\u2013-\u2015\u2017-\u201e\u2020-\u2022\u2025-\u2027\u2030\u2032\u2033\u2039\u203a\u2044\u2070\u2074-\u208e\u20ac\u2116\u2122\u2126\u215b-\u215e\u2202\u2206\u220f\u2211\u2212\u221a\u221e\u222b\u2248\u2260\u2264\u2265\u25cf\ufeff]*$/

/** Between the margins of a page, in the pixels of a screen. */
const PAGE_WIDTH = 751
/** What doesn't fit on a page any more begins the next one: small parts leave no gaps. */
const PART_HEIGHT = 240
const SCALE = 3
const QUALITY = 0.9
const STYLE = `<style>
  body, .page { display: flow-root; margin: 0; color: #000; font: 12pt / 1.25 sans-serif; overflow-wrap: break-word }
  :where(p, li, td, th, pre, h1, h2, h3, h4, h5, h6):not([dir]) { unicode-bidi: plaintext }
  :where(li) { padding-inline-start: 3pt }
  :where(li:not([dir])) { text-align: -webkit-match-parent; text-align: match-parent }
  p { margin: 0 0 5pt }
  img { max-width: 100% }
  table { border: solid #000; border-width: 1px 0 0 1px; border-collapse: separate !important; border-spacing: 0 }
  td, th { border: solid #000 !important; border-width: 0 1px 1px 0 !important; padding: 2pt }
</style>`

/** Where the page can be parted: no line and no row is cut. */
function findParts(page: HTMLElement): [top: number, bottom: number][] {
  const ends = Array.from(page.children).flatMap(block => {
    const rows = Array.from(block.querySelectorAll('tr'), row => row.getBoundingClientRect())
    const lines = page.ownerDocument.createRange()
    lines.selectNodeContents(block)
    return (rows.length ? rows : [...lines.getClientRects()]).map(({ bottom }) => Math.ceil(bottom))
  })
  const parts: [number, number][] = []
  const height = page.scrollHeight
  for (let start = 0; start < height; ) {
    const limit = start + PART_HEIGHT
    const fitting = Math.max(...ends.filter(end => end > start && end <= limit))
    const next = Math.min(...ends.filter(end => end > limit), height)
    const end = height <= limit ? height : fitting > start ? fitting : next
    parts.push([start, end])
    start = end
  }
  return parts
}

/** Of the whole page, the part that lies between two heights. */
async function drawPart(markup: string, full: number, [top, bottom]: [number, number]): Promise<HTMLImageElement> {
  const size = { width: PAGE_WIDTH * SCALE, height: (bottom - top) * SCALE }
  const content = `<div xmlns="http://www.w3.org/1999/xhtml" class="page">${STYLE}${markup}</div>`
  const picture = new Image()
  picture.src = `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size.width}" height="${size.height}" ` +
      `viewBox="0 ${top} ${PAGE_WIDTH} ${bottom - top}">` +
      `<foreignObject width="${PAGE_WIDTH}" height="${full}">${content}</foreignObject></svg>`,
  )}`
  await picture.decode()
  const drawing = createDrawing(size.width, size.height, 'white')
  if (!drawing) throw new Error('Nothing to draw on')
  drawing.context.drawImage(picture, 0, 0)
  const drawn = new Image(PAGE_WIDTH, bottom - top)
  drawn.src = drawing.canvas.toDataURL(JPEG_MIME, QUALITY)
  return drawn
}

/** The document only knows lines from left to right. */
const isTurned = (block: Element) => block.matches('[dir=rtl i]') || block.querySelector('[dir=rtl i]') !== null

/** Neighbours are drawn together. */
function findUnknown(body: HTMLElement): Element[][] {
  const groups: Element[][] = []
  for (const block of body.children) {
    if (KNOWN.test(block.textContent) && !isTurned(block)) continue
    const last = groups.at(-1)
    if (last && last.at(-1) === block.previousElementSibling) last.push(block)
    else groups.push([block])
  }
  return groups
}

/**
 * Letters that the document's font lacks are drawn as this device shows them, with all that stands in their paragraph,
 * list or table: otherwise there would be nothing in their place. `body` is of a page where nothing runs.
 */
export async function drawUnknownLetters(body: HTMLElement): Promise<void> {
  const unknown = findUnknown(body)
  if (!unknown.length) return
  const frame = document.createElement('iframe') // without the looks of the app
  frame.style.cssText = `position: fixed; inset-block-start: -10000px; width: ${PAGE_WIDTH}px; border: 0`
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.srcdoc = `<!DOCTYPE html>${STYLE}`
  try {
    await new Promise(resolve => {
      frame.onload = resolve
      document.body.append(frame)
    })
    const page = frame.contentDocument!.body
    for (const blocks of unknown) {
      const markup = blocks.map(block => new XMLSerializer().serializeToString(block)).join('')
      page.replaceChildren(...blocks.map(block => page.ownerDocument.importNode(block, true)))
      // Their heights count.
      await Promise.all(Array.from(page.querySelectorAll('img'), image => orNothing(() => image.decode())))
      const parts = findParts(page).map(part => drawPart(markup, page.scrollHeight, part))
      blocks[0].before(...(await Promise.all(parts)))
      for (const block of blocks) block.remove()
    }
  } catch (error) {
    console.error('Some letters are missing in the document', error)
  } finally {
    frame.remove()
  }
}
