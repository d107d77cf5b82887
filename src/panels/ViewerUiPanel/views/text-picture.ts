/*
 * Paints the visible text of an element onto a canvas, word by word, at the places where the
 * browser has laid it out. A generator walks the text nodes and yields each word with its box and
 * style, or single letters where a word is broken across lines. The painter skips what is out of
 * sight and shifts the boxes from screen to canvas coordinates.
 */
import { LONG_TEXT_PART } from './long-text-part'
import { createDrawing } from 'src/storage/media/canvas'
import { MediaService } from 'src/storage/media-service'

type Mark = { text: string; box: DOMRect; style: CSSStyleDeclaration }

/** Every word of an element, with its place on the screen. Parts of a long text that nobody sees stay undrawn. */
function* listWords(element: Element, isInSight: (box: DOMRect) => boolean): Generator<Mark> {
  const isLeftOut = (node: Node) =>
    node instanceof Element && node.hasAttribute(LONG_TEXT_PART) && !isInSight(node.getBoundingClientRect())
  const nodes = document.createTreeWalker(element, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, node => {
    // Rejecting leaves out all that the element contains, so its words are never measured.
    // Skipping passes over the element alone and goes on to its children.
    if (isLeftOut(node)) return NodeFilter.FILTER_REJECT
    return node.nodeType === Node.TEXT_NODE ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  })
  const range = document.createRange()
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
    const style = getComputedStyle(node.parentElement!)
    for (const { 0: text, index } of node.nodeValue!.matchAll(/\S+/g)) {
      range.setStart(node, index)
      range.setEnd(node, index + text.length)
      const boxes = range.getClientRects()
      // A word broken across lines has a box for each line, and the one around them all would give
      // no place to write it.
      if (boxes.length < 2) yield { text, box: range.getBoundingClientRect(), style }
      else yield* listLetters(node, index, text, style)
    }
  }
}

/** Of a word that is broken into lines. */
function* listLetters(node: Node, start: number, text: string, style: CSSStyleDeclaration): Generator<Mark> {
  const range = document.createRange()
  for (let place = start; place < start + text.length; place++) {
    range.setStart(node, place)
    range.setEnd(node, place + 1)
    yield { text: text[place - start], box: range.getBoundingClientRect(), style }
  }
}

/** What is in sight of a document of texts, in their letters and places. */
export async function drawText(paper: HTMLElement): Promise<Blob | null> {
  const { clientWidth: width, clientHeight: height } = paper
  const drawing = createDrawing(width * devicePixelRatio, height * devicePixelRatio)
  if (!drawing) return null
  const { canvas, context } = drawing
  const { left, top, bottom } = paper.getBoundingClientRect()
  // From here on, positions are in CSS pixels, as the boxes are.
  context.scale(devicePixelRatio, devicePixelRatio)
  context.fillStyle = getComputedStyle(paper).backgroundColor
  context.fillRect(0, 0, width, height)
  const isInSight = (box: DOMRect) => box.bottom >= top && box.top <= bottom
  for (const { text, box, style } of listWords(paper, isInSight)) {
    if (!isInSight(box)) continue
    context.fillStyle = style.color
    context.font = `${style.fontStyle} ${style.fontWeight} ${style.fontSize} ${style.fontFamily}`
    const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = context.measureText(text)
    // The text is centred in its box by the font's height, then lowered to the baseline. A box 24
    // high with 12 above and 4 below puts the baseline at (24 - 16) / 2 + 12 = 16 from its top.
    context.fillText(text, box.left - left, box.top - top + (box.height - above - below) / 2 + above)
  }
  return MediaService.getBlobFromCanvas(canvas)
}
