import pdfMake from 'pdfmake/build/pdfmake.min'
import fixedFont from 'pdfmake/build/standard-fonts/Courier'
import fonts from 'pdfmake/build/vfs_fonts'
import { BaseStore } from 'src/core/base-store'
import { fromBase64 } from 'src/core/bytes/base64'
import { fillPage, PAGE_STYLE, PAGE_WIDTH } from './document-page'
import { findPages, getLines, isOn, type Page } from './document-paging'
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

  async writePage(pieces: Piece[], page: Page): Promise<object[]> {
    const { start, end, foot } = page
    const areas: object[] = []
    const content: Promise<object[]>[] = []
    for (const piece of pieces) {
      if (piece.kind !== 'area') {
        const lines = getLines(piece).filter(line => isOn(page, line))
        if (lines.length) content.push(this.writePiece(piece, lines, start))
      } else if (piece.top < end && piece.bottom > start) {
        const box = { ...piece, top: Math.max(piece.top, start), bottom: Math.min(piece.bottom, Math.max(end, foot)) }
        const { width: w, height: h, ...place } = toPoints(box, start)
        areas.push({ type: 'rect', color: piece.color, ...place, w, h })
      }
    }
    const ground = areas.length ? [{ canvas: areas, absolutePosition: { x: 0, y: 0 } }] : []
    return [{ text: '', ...(start && { pageBreak: 'before' }) }, ...ground, ...(await Promise.all(content)).flat()]
  }

  /** `lines`: those of it that stand on the page. */
  private async writePiece(piece: Exclude<Piece, { kind: 'area' }>, lines: Box[], start: number): Promise<object[]> {
    if (piece.kind === 'text') return [writeText(piece, start)]
    if (piece.kind === 'picture') return [writePicture(piece.source, piece, start)]
    if (lines.length === piece.lines.length) return this.draw(piece.block, piece, start)
    const top = lines.reduce((top, line) => Math.min(top, line.top), Infinity)
    const bottom = lines.reduce((bottom, line) => Math.max(bottom, line.bottom), 0)
    return this.draw(piece.block, { ...piece, top, bottom }, start)
  }

  private async draw(block: HTMLElement, box: Box, start: number): Promise<object[]> {
    try {
      return [writePicture(await drawText(block, box), box, start)]
    } catch (error) {
      console.error('Some letters are missing in the document', error)
      this.isLacking = true
      const isHere = ({ top, bottom }: Box) => (top + bottom) / 2 > box.top && (top + bottom) / 2 < box.bottom
      const pieces = [...readPieces(block, this.view, true)]
      return pieces.flatMap(piece => (piece.kind === 'text' && isHere(piece) ? writeText(piece, start) : []))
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
    const writer = new Writer(view!)
    const content: object[] = []
    for (const page of findPages(pieces.flatMap(getLines))) content.push(...(await writer.writePage(pieces, page)))
    pdfMake.addVirtualFileSystem(fonts)
    pdfMake.addFontContainer(fixedFont)
    const pdf = await pdfMake.createPdf({ pageSize: 'A4', pageMargins: 0, content }).getBlob()
    if (writer.isLacking) BaseStore.emitError({ message: 'flash.errors.letters_not_drawn', flash: true })
    return pdf
  } finally {
    frame.remove()
  }
}
