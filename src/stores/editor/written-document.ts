/*
 * Turns a text into a PDF that looks as the browser lays it out. The text is put into a hidden
 * frame with the PDF's own Roboto letters, read back as pieces with measured places, and divided
 * into pages; `Writer` then turns the pieces of each page into pdfmake entries at fixed positions.
 * One writer serves the whole document, because it remembers whether pages can be drawn and
 * whether letters were lacking. The frame has to stay until the pages are written, as texts are
 * still read and drawn from it.
 */
import pdfMake from 'pdfmake/build/pdfmake.min'
import fixedFont from 'pdfmake/build/standard-fonts/Courier'
import fonts from 'pdfmake/build/vfs_fonts'
import { BaseStore } from 'src/core/base/base-store'
import { fromBase64 } from 'src/core/bytes/base64'
import { fillPage, PAGE_STYLE, PAGE_WIDTH, POINT } from './document-page'
import { findPages, getLines, isOn, type Page } from './document-paging'
import { type Box, type Piece, readPieces } from './document-pieces'
import { drawLine, drawText } from './drawn-text'

/**
 * In points, unlike the boxes of the pieces, which are in pixels.
 */
const PAGE_MARGIN = 16
/**
 * CSS counts 96 pixels to the inch and a PDF 72 points: 72 / 96.
 */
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

/**
 * The sandbox lets the app reach into the frame while scripts in it don't run. The handler is set
 * before the frame is appended, since that starts the loading. The letters must be loaded before
 * anything is measured, or the places would be those of a substitute font.
 */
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

/**
 * `start` is where the page begins in the long text. On a page that starts at 1000, a box with
 * left 100 and top 1200 goes to x = 16 + 75 = 91 and y = 16 + 150 = 166. Width and height are only
 * scaled.
 */
const toPoints = ({ left, top, right, bottom }: Box, start: number) => ({
  x: PAGE_MARGIN + left * POINTS_PER_PIXEL,
  y: PAGE_MARGIN + (top - start) * POINTS_PER_PIXEL,
  width: (right - left) * POINTS_PER_PIXEL,
  height: (bottom - top) * POINTS_PER_PIXEL,
})

function writeText(piece: Extract<Piece, { kind: 'text' }>, start: number) {
  const { text, gap, link, look } = piece
  // Taken out because the size is in pixels and pdfmake expects points; the rest of the look is
  // passed on as it is.
  const { isFixed, fontSize, ...looks } = look
  const { x, y, width } = toPoints(piece, start)
  // The fixed font is sized by the measured width, so the text fills the place it had: 10 letters
  // over 72 points give 72 / 10 / 0.6 = 12.
  const font = isFixed
    ? { font: 'Courier', fontSize: width / text.length / FIXED_WIDTH }
    : { font: 'Roboto', fontSize: fontSize * POINTS_PER_PIXEL }
  // Else a text that begins with blanks would stand further left: "1-0-1   10 days" would read "1-0-110 days".
  const place = { preserveLeadingSpaces: true, noWrap: true, absolutePosition: { x, y } }
  // Beside large letters, programs take a gap without a blank for none. A line under it would be seen.
  const whole = looks.decoration.length ? text : text + gap
  return { text: whole, link, ...looks, ...font, ...place }
}

function writePicture(image: string, box: Box, start: number) {
  const { x, y, width, height } = toPoints(box, start)
  return { image, width, height, absolutePosition: { x, y } }
}

/**
 * Writes pages one after another and keeps what it has learned between them. Once drawing a whole
 * text has failed, later texts go straight to single lines.
 */
export class Writer {
  /** Some letters could neither be written nor drawn. */
  isLacking = false
  /** Whether this browser lets anybody read the picture of a page; Safari doesn't. */
  private drawsPages = true

  constructor(private readonly view: Window) {}

  /**
   * Entries with a fixed position don't move pdfmake on to a new page, so an empty text carries
   * the break. The page that starts at 0 needs none, as a PDF begins with a page.
   */
  async writePage(pieces: Piece[], page: Page): Promise<object[]> {
    return [{ text: '', ...(page.start && { pageBreak: 'before' }) }, ...(await this.writeContent(pieces, page))]
  }

  /**
   * Coloured areas are gathered into one canvas that comes first, so that they lie beneath texts
   * and pictures. The other pieces are worked on at the same time, yet `Promise.all` keeps them in
   * their order.
   */
  private async writeContent(pieces: Piece[], page: Page): Promise<object[]> {
    const { start, end, foot } = page
    const areas: object[] = []
    const content: Promise<object[]>[] = []
    for (const piece of pieces) {
      if (piece.kind !== 'area') {
        const lines = getLines(piece).filter(line => isOn(page, line))
        if (lines.length) content.push(this.writePiece(piece, lines, page))
      } else if (piece.top < end && piece.bottom > start) {
        // An area that crosses pages is cut to this one. From 900 to 1500, on a page with start
        // 1000, end 1400 and foot 1450, it runs from 1000 to 1450.
        const box = { ...piece, top: Math.max(piece.top, start), bottom: Math.min(piece.bottom, Math.max(end, foot)) }
        // A rectangle in pdfmake's canvas takes `w` and `h` where other entries take `width` and
        // `height`.
        const { width: w, height: h, ...place } = toPoints(box, start)
        areas.push({ type: 'rect', color: piece.color, ...place, w, h })
      }
    }
    const ground = areas.length ? [{ canvas: areas, absolutePosition: { x: 0, y: 0 } }] : []
    return [...ground, ...(await Promise.all(content)).flat()]
  }

  /** `lines`: those of it that stand on the page. */
  private async writePiece(piece: Exclude<Piece, { kind: 'area' }>, lines: Box[], page: Page): Promise<object[]> {
    if (piece.kind === 'text') return [writeText(piece, page.start)]
    if (piece.kind === 'picture') return [writePicture(piece.source, piece, page.start)]
    // There is at least one line here, as `writeContent` skips pieces without any on the page, so
    // Infinity never remains.
    const top = lines.reduce((top, line) => Math.min(top, line.top), Infinity)
    const bottom = lines.reduce((bottom, line) => Math.max(bottom, line.bottom), 0)
    // A text that is wholly on the page keeps its own box. Otherwise the box shrinks to the lines
    // that are here: of lines at 0–20, 20–40 and 40–60, the last two give 20 to 60.
    const box = lines.length === piece.lines.length ? piece : { ...piece, top, bottom }
    // Any error ends the drawing of whole texts, not only a refusal by the browser. Pieces of one
    // page run side by side, so several may fail and warn before the flag takes effect.
    try {
      if (this.drawsPages) return [writePicture(await drawText(piece.block, box), box, page.start)]
    } catch (error) {
      console.warn('Texts are drawn line by line', error)
      this.drawsPages = false
    }
    return this.drawLines(piece.block, page)
  }

  private async drawLines(block: HTMLElement, page: Page): Promise<object[]> {
    // Left in place, it would appear twice. On a further page of the same block it is already
    // gone, hence the `?.`.
    block.querySelector(`:scope > .${POINT}`)?.remove() // a piece of its own
    const pieces = [...readPieces(block, this.view, true)]
    const lines = pieces.flatMap(piece => {
      // The whole block is read again for each page it touches, so texts of other pages are passed
      // over here.
      if (piece.kind !== 'text' || !isOn(page, piece)) return []
      const line = drawLine(piece)
      // Without a picture the line is written as text after all, and the flag leads to a message
      // once the PDF is made.
      if (line) return writePicture(line.image, line, page.start)
      this.isLacking = true
      return writeText(piece, page.start)
    })
    // Areas and pictures inside the block go through the same steps as those of the page, and come
    // first so that the lines lie above them.
    const others = pieces.filter(({ kind }) => kind !== 'text')
    return [...(await this.writeContent(others, page)), ...lines]
  }
}

/** The text as a browser lays it out, on pages; `text` is of a page where nothing runs. */
export async function writeDocument(text: HTMLElement): Promise<Blob> {
  const frame = await openFrame()
  try {
    const { body, defaultView: view } = frame.contentDocument!
    // Must be finished before the pieces are read, because their places are measured from the
    // filled page.
    await fillPage(body, text)
    const pieces = [...readPieces(body, view!)]
    const writer = new Writer(view!)
    const content: object[] = []
    for (const page of findPages(pieces.flatMap(getLines))) content.push(...(await writer.writePage(pieces, page)))
    pdfMake.addVirtualFileSystem(fonts)
    pdfMake.addFontContainer(fixedFont)
    // The margins are 0 because `toPoints` already adds them to each position.
    const pdf = await pdfMake.createPdf({ pageSize: 'A4', pageMargins: 0, content }).getBlob()
    if (writer.isLacking) BaseStore.emitError({ message: 'flash.errors.letters_not_drawn', flash: true })
    return pdf
  } finally {
    frame.remove()
  }
}
