/*
 * Checks what `Writer` does when the browser refuses to give out the picture of a drawn text: it
 * draws the lines one by one instead, while the list point and the photo remain entries of their
 * own. The canvas and the measuring of places are replaced, so no real layout or drawing is
 * needed.
 */
import { expect, test, vi } from 'vitest'
import { findPages, getLines } from './document-paging'
import { type Piece, readPieces } from './document-pieces'
import { Writer } from './written-document'

const drawn: string[] = []
/** As in Safari: nobody may read a canvas on which there has been a page. */
vi.mock('src/storage/media/canvas', () => ({
  // Each drawing has its own flag, so the failed picture of a whole text doesn't spoil the
  // canvases on which single lines are written.
  createDrawing: () => {
    let isTainted = false
    const context = {
      ...{ scale: () => {}, fillRect: () => {}, measureText: () => ({ fontBoundingBoxAscent: 15 }) },
      drawImage: () => (isTainted = true),
      fillText: (text: string) => drawn.push(text),
    }
    const toDataURL = () => {
      if (isTainted) throw new DOMException('The operation is insecure', 'SecurityError')
      return 'data:image/png;base64,LINE'
    }
    return { canvas: { toDataURL }, context }
  },
}))

test('where no page can be drawn, the lines of its text are, and its photos stay', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  HTMLImageElement.prototype.decode = async () => {}
  // Every range reports the same box of 40 by 19 pixels, so everything falls on one page.
  Range.prototype.getClientRects = () => [new DOMRect(0, 0, 40, 19)] as unknown as DOMRectList
  document.body.innerHTML =
    '<p class="documentDrawn"><span class="documentPoint">1. </span>5 mg → 10 mg<img src="data:image/png;base64,PHOTO"></p>'
  const pieces: Piece[] = [...readPieces(document.body, window)]
  const writer = new Writer(window)
  const [page] = findPages(pieces.flatMap(getLines))
  const content = (await writer.writePage(pieces, page)) as { image?: string; text?: string }[]
  // An entry counts by its image, else by its text. The empty text that opens a page is dropped,
  // and the set merges equal pictures of lines.
  expect([...new Set(content.flatMap(({ image, text }) => image ?? (text || [])))]).toEqual([
    '1. ',
    'data:image/png;base64,PHOTO',
    'data:image/png;base64,LINE',
  ])
  // The point isn't among the drawn texts, because it is written as text. Nothing is lacking, as
  // each line could be drawn.
  expect([drawn.join(' '), writer.isLacking]).toEqual(['5 mg → 10 mg', false])
})
