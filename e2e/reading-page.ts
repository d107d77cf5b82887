import fileStyles from 'src/components/chat/Message/FilePreview/FilePreview.module.css?inline'
import linkStyles from 'src/components/chat/Message/LinkPreview/LinkPreview.module.css?inline'
import { toBase64 } from 'src/core/bytes/base64'
import letterStyles from 'src/core/html/letter.css?inline'
import { toPlainText } from 'src/core/html/plain-text'
import { keepNumbersWhole } from 'src/core/html/whole-numbers'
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

const PAGES = [
  { background: 'white', color: 'black', soft: '#666', fill: '#ededed' },
  { background: 'black', color: 'white', soft: '#999', fill: '#2b2b2b' },
]

/** Each on a light page and on a dark one, in lines as wide as a phone's. Only the chat has a style sheet. */
function show(texts: { html: string; isChat: boolean }[]) {
  const pages = texts.flatMap(({ html, isChat }) =>
    PAGES.map(({ background, color, soft, fill }) => {
      const page = document.createElement('div')
      page.style.cssText = `background: ${background}; color: ${color}; --ink-soft: ${soft}; --fill: ${fill}`
      page.className = isChat ? 'letter' : ''
      page.style.paddingRight = 'calc(100% - 340px)'
      page.innerHTML = html
      if (isChat) keepNumbersWhole(page)
      return page
    }),
  )
  document.body.replaceChildren(...pages)
}

const findClass = (styles: string, name: string) => new RegExp(`\\.([\\w-]*${name}[\\w-]*)`).exec(styles)![1]

/** On a light page and on a dark one: whether each tile has the ground that its letters are chosen for. */
function showTiles(html: string): boolean[] {
  show([{ html, isChat: true }])
  return Array.from(document.querySelectorAll<HTMLElement>('[data-file], [data-link-preview-url]'), place => {
    const page = place.closest<HTMLElement>('.letter')!
    page.style.setProperty('--surface', page.style.backgroundColor)
    const tile = document.createElement('span')
    tile.className = place.dataset.file ? findClass(fileStyles, 'tile') : findClass(linkStyles, 'card')
    place.appendChild(document.createElement('span')).append(tile)
    return getComputedStyle(tile).backgroundColor === getComputedStyle(page).backgroundColor
  })
}

async function readPixels(picture: string) {
  const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob())
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!
  context.drawImage(bitmap, 0, 0)
  const { data } = context.getImageData(0, 0, bitmap.width, bitmap.height)
  return (left: number, top: number) => data.subarray((top * bitmap.width + left) * 4).subarray(0, 3)
}

/** Of all that a letter could cover. A nought of usual strength covers a quarter. */
const MIN_INK = 0.1
/** Of a line, in pixels. Letters of 6 have it. */
const MIN_HEIGHT = 7

/** The letters of each page that stand out from their ground, by pictures of the window with all letters and with none. */
async function findSeen(pictures: string[]): Promise<string[]> {
  const [written, empty] = await Promise.all(pictures.map(readPixels))
  const isInk = (left: number, top: number) => {
    const ground = empty(left, top)
    return written(left, top).some((part, i) => Math.abs(part - ground[i]) >= 60)
  }
  return Array.from(document.body.children, page => {
    const texts = document.createTreeWalker(page, NodeFilter.SHOW_TEXT + NodeFilter.SHOW_ELEMENT, node =>
      node instanceof Text || (node as Element).matches('img:not([src])')
        ? NodeFilter.FILTER_ACCEPT
        : NodeFilter.FILTER_SKIP,
    )
    const range = document.createRange()
    let seen = ''
    while (texts.nextNode()) {
      const node = texts.currentNode
      const signs = node.nodeValue ?? [(node as HTMLImageElement).alt]
      for (let at = 0; at < signs.length; at++) {
        range.selectNode(node)
        if (node instanceof Text) {
          range.setStart(node, at)
          range.setEnd(node, at + 1)
        }
        const { left, top, right, bottom } = range.getBoundingClientRect()
        let ink = 0
        for (let x = Math.floor(left); x < right; x++)
          for (let y = Math.floor(top); y < bottom; y++) ink += +isInk(x, y)
        if (bottom - top > MIN_HEIGHT && ink > MIN_INK * (right - left) * (bottom - top)) seen += signs[at]
      }
    }
    return seen
  })
}

const getPastedHtml = async (html: string) => (await cleanPastedHtml(html)).html

const reading = {
  cleanPastedHtml: getPastedHtml,
  createContentElement,
  findSeen,
  onPage: read,
  show,
  showTiles,
  asPdf: async (html: string) => toBase64(new Uint8Array(await (await createPdf(html)).arrayBuffer())),
  pasted: async (html: string) => read(await getPastedHtml(html)),
  received: async (html: string) => read(await createContentElement(html)),
  mailed: async (html: string) => (await serializeStored(html, async () => null)).html,
  asText: async (html: string) => toPlainText(await createContentElement(html)),
}
export type Reading = typeof reading
/** One is as high above its letters as some that have formulas, too; one has wide letters. */
const FONTS = `
  @font-face { font-family: High; src: local("DejaVu Sans"); ascent-override: 300% }
  @font-face { font-family: Wide; src: local("DejaVu Sans"); size-adjust: 200% }`
document.head.appendChild(document.createElement('style')).textContent = FONTS + letterStyles + fileStyles + linkStyles
Object.assign(globalThis, { reading })
