import { isOpenableUrl } from 'src/core/external-url'
import { parseHtml } from './draft-html'
import { TILES } from './tiles/tile-classes'

/** Up to a blank or quote; a mark that ends the sentence doesn't belong to it. */
const ADDRESS = /\b(?:https?:\/\/|www\.)[^\s<>"'“”«»]+[^\s<>"'“”«».,;:!?)\]]/gi

/** Web addresses that stand in a text as such become links. */
export function linkAddresses(html: string): string {
  if (html.search(ADDRESS) < 0) return html
  const body = parseHtml(html)
  const page = body.ownerDocument
  const nodes = page.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (nodes.nextNode()) texts.push(nodes.currentNode as Text)
  for (const text of texts) {
    if (text.parentElement?.closest(`a, pre, code, ${TILES}`)) continue
    for (const { 0: address, index } of [...text.data.matchAll(ADDRESS)].reverse()) {
      const url = /^www/i.test(address) ? `https://${address}` : address
      if (!isOpenableUrl(url)) continue
      const link = page.createElement('a')
      link.setAttribute('href', url)
      const found = text.splitText(index)
      found.splitText(address.length)
      found.replaceWith(link)
      link.textContent = address
    }
  }
  return body.innerHTML
}
