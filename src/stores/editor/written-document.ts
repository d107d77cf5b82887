import pdfMake from 'pdfmake/build/pdfmake.min'
import fixedFont from 'pdfmake/build/standard-fonts/Courier'
import fonts from 'pdfmake/build/vfs_fonts'
import { BaseStore } from 'src/core/base-store'
import { fromBase64 } from 'src/core/bytes/base64'
import { fillPage, PAGE_HEIGHT, PAGE_STYLE, PAGE_WIDTH } from './document-page'
import { type Box, type Piece, readPieces } from './document-pieces'
import { drawText } from './drawn-text'

const PAGE_MARGIN = 16
const POINTS_PER_PIXEL = 0.75
/** Of its size, a letter of the fixed font is so wide. */
const FIXED_WIDTH = 0.6

/** The same letters as in the document, so that the browser finds their places. */
const FACES = [
  ['Roboto-Regular.ttf', 'normal', '100 400'],
  ['Roboto-Medium.ttf', 'normal', '500 900'],
  ['Roboto-Italic.ttf', 'italic', '100 400'],
  ['Roboto-MediumItalic.ttf', 'italic', '500 900'],
]

async function openFrame(): Promise<HTMLIFrameElement> {
  const frame = document.createElement('iframe') // without the looks of the app
  frame.style.cssText = `position: fixed; inset-block-start: -10000px; width: ${PAGE_WIDTH}px; border: 0`
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.srcdoc = `<!DOCTYPE html><style>${PAGE_STYLE}</style><body class="letter">`
  await new Promise(resolve => {
    frame.onload = resolve
    document.body.append(frame)
  })
  const { FontFace } = frame.contentWindow as Window & typeof globalThis
  const faces = FACES.map(([file, style, weight]) => new FontFace('Roboto', fromBase64(fonts[file]), { style, weight }))
  for (const face of faces) frame.contentDocument!.fonts.add(face)
  await Promise.all(faces.map(face => face.load()))
  return frame
}

const getLines = (piece: Piece): Box[] => (piece.kind === 'drawn' ? piece.lines : piece.kind === 'area' ? [] : [piece])

/** The heights at which pages begin: no line and no picture is cut. */
function findPages(pieces: Piece[]): number[] {
  const lines = pieces.flatMap(getLines)
  const end = lines.reduce((end, { bottom }) => Math.max(end, bottom), 0)
  const pages = [0]
  for (let start = 0; start + PAGE_HEIGHT < end; pages.push(start)) {
    let next = start + PAGE_HEIGHT
    // What the end of a page would cut begins the next one, with what stands beside it.
    for (let limit = Infinity; next < limit; ) {
      limit = next
      for (const { top, bottom } of lines)
        if (top > start && top < limit && bottom > limit + 0.5) next = Math.min(next, top)
    }
    start = next
  }
  return pages
}

const toPoints = ({ left, top, right, bottom }: Box, start: number) => ({
  x: PAGE_MARGIN + left * POINTS_PER_PIXEL,
  y: PAGE_MARGIN + (top - start) * POINTS_PER_PIXEL,
  width: (right - left) * POINTS_PER_PIXEL,
  height: (bottom - top) * POINTS_PER_PIXEL,
})

function writeText(piece: Extract<Piece, { kind: 'text' }>, start: number) {
  const { text, link, look } = piece
  const { isFixed, fontSize, ...looks } = look
  const { x, y, width } = toPoints(piece, start)
  const font = isFixed
    ? { font: 'Courier', fontSize: width / text.length / FIXED_WIDTH }
    : { font: 'Roboto', fontSize: fontSize * POINTS_PER_PIXEL }
  return { text, link, noWrap: true, ...looks, ...font, absolutePosition: { x, y } }
}

function writePicture(image: string, box: Box, start: number) {
  const { x, y, width, height } = toPoints(box, start)
  return { image, width, height, absolutePosition: { x, y } }
}

class Writer {
  /** Some letters could neither be written nor drawn. */
  isLacking = false

  constructor(private readonly view: Window) {}

  /** What lies between two heights, on a page of its own. */
  async writePage(pieces: Piece[], start: number, end: number): Promise<object[]> {
    const areas: object[] = []
    const content: Promise<object[]>[] = []
    for (const piece of pieces) {
      const isWhole = piece.kind === 'text' || piece.kind === 'picture'
      const box = { ...piece, top: Math.max(piece.top, start), bottom: Math.min(piece.bottom, end) }
      if (isWhole ? piece.top < start || piece.top >= end : box.top >= box.bottom) continue
      if (piece.kind !== 'area') {
        content.push(this.writePiece(piece, box, start))
        continue
      }
      const { width: w, height: h, ...place } = toPoints(box, start)
      areas.push({ type: 'rect', color: piece.color, ...place, w, h })
    }
    const ground = areas.length ? [{ canvas: areas, absolutePosition: { x: 0, y: 0 } }] : []
    return [{ text: '', ...(start && { pageBreak: 'before' }) }, ...ground, ...(await Promise.all(content)).flat()]
  }

  private async writePiece(piece: Exclude<Piece, { kind: 'area' }>, box: Box, start: number): Promise<object[]> {
    if (piece.kind === 'drawn') return this.draw(piece.block, box, start)
    return [piece.kind === 'text' ? writeText(piece, start) : writePicture(piece.source, piece, start)]
  }

  private async draw(block: HTMLElement, box: Box, start: number): Promise<object[]> {
    try {
      return [writePicture(await drawText(block, box), box, start)]
    } catch (error) {
      console.error('Some letters are missing in the document', error)
      this.isLacking = true
      const pieces = [...readPieces(block, this.view, true)]
      return pieces.flatMap(piece =>
        piece.kind === 'text' && piece.top >= box.top && piece.top < box.bottom ? writeText(piece, start) : [],
      )
    }
  }
}

/** The text as a browser lays it out, on pages; `text` is of a page where nothing runs. */
export async function writeDocument(text: HTMLElement): Promise<Blob> {
  const frame = await openFrame()
  try {
    const { body, defaultView: view } = frame.contentDocument!
    await fillPage(body, text)
    const pieces = [...readPieces(body, view!)]
    const pages = findPages(pieces)
    const writer = new Writer(view!)
    const content: object[] = []
    for (const [i, start] of pages.entries()) {
      content.push(...(await writer.writePage(pieces, start, pages[i + 1] ?? Infinity)))
    }
    pdfMake.addVirtualFileSystem(fonts)
    pdfMake.addFontContainer(fixedFont)
    const pdf = await pdfMake.createPdf({ pageSize: 'A4', pageMargins: 0, content }).getBlob()
    if (writer.isLacking) BaseStore.emitError({ message: 'flash.errors.letters_not_drawn', flash: true })
    return pdf
  } finally {
    frame.remove()
  }
}
