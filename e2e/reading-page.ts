import { toBase64 } from 'src/core/bytes/base64'
import { toPlainText } from 'src/core/html/plain-text'
import { createContentElement } from 'src/stores/chat/clean-content'
import { serializeStored } from 'src/stores/communication/email-html'
import { createPdf } from 'src/stores/editor/draft-pdf'
import { cleanPastedHtml } from 'src/stores/editor/pasted-html'

/** As a person reads it on the page. */
function read(content: string | Element): string {
  const place = document.body.appendChild(document.createElement('div'))
  if (typeof content === 'string') place.innerHTML = content
  else place.append(content)
  const text = place.innerText
  place.remove()
  return text
}

/** It lies behind the cells of its table. */
const findColumn = (cell: Element) => cell.closest('table')!.querySelector('col') ?? cell.parentElement

/** The letters that are large enough and differ from their ground, on a page of this colour. */
function lookAt(content: string | Element, pageGround: string): string {
  const place = document.body.appendChild(document.createElement('div'))
  Object.assign(place.style, { background: pageGround, color: pageGround === 'white' ? 'black' : 'white' })
  if (typeof content === 'string') place.innerHTML = content
  else place.append(content)
  const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT)
  let seen = ''
  while (texts.nextNode()) {
    const element = texts.currentNode.parentElement!
    const { color, fontSize, fontSizeAdjust } = getComputedStyle(element)
    let around: Element | null = element
    while (around && getComputedStyle(around).backgroundColor === 'rgba(0, 0, 0, 0)')
      around = around.localName === 'td' ? findColumn(around) : around.parentElement
    const ground = getComputedStyle(around!).backgroundColor
    const [ink, paper] = [color, ground].map(colour => (colour.match(/[\d.]+/g) ?? []).map(Number))
    const isFaint = ink[3] < 0.1 || ink.slice(0, 3).every((part, i) => Math.abs(part - paper[i]) < 60)
    if (!isFaint && Number.parseFloat(fontSize) > 6 && fontSizeAdjust !== '0') seen += texts.currentNode.nodeValue
  }
  place.remove()
  return seen
}

const getPastedHtml = async (html: string) => (await cleanPastedHtml(html)).html

const reading = {
  cleanPastedHtml: getPastedHtml,
  createContentElement,
  lookAt,
  onPage: read,
  asPdf: async (html: string) => toBase64(new Uint8Array(await (await createPdf(html)).arrayBuffer())),
  pasted: async (html: string) => read(await getPastedHtml(html)),
  received: async (html: string) => read(await createContentElement(html)),
  mailed: async (html: string) => (await serializeStored(html, async () => null)).html,
  asText: async (html: string) => toPlainText(await createContentElement(html)),
}
export type Reading = typeof reading
Object.assign(globalThis, { reading })
