import { isOpenableUrl } from 'src/core/addresses/external-url'
import { parseHtml } from './draft-html'
import { TILES } from './tiles/tile-classes'

/** Marks of Arabic and Japanese sentences: no address has them as such, and often no blank stands beside them. */
export const FOREIGN_MARKS = '،؛؟۔、。〈-】〔-〟！（），．：；？［］｛｝｟-､'

/** Up to a blank, a quote or such a mark. */
const ADDRESS = new RegExp(`\\b(?:https?://|www\\.)[^\\s<>"'“”«»${FOREIGN_MARKS}]+`, 'gi')

const SITE = /^(?:https?:\/\/|www\.)../i

const count = (text: string, sign: string) => text.split(sign).length

/** A mark that ends the sentence doesn't belong to it, nor does a bracket that was opened before. */
function cutEnd(address: string): string {
  const surplus = {
    ')': count(address, ')') - count(address, '('),
    ']': count(address, ']') - count(address, '['),
  }
  let end = address.length
  for (; end > 0; end--) {
    const last = address[end - 1]
    if (last === ')' || last === ']') {
      if (surplus[last]-- <= 0) break
    } else if (!/[.,;:!?]/.test(last)) break
  }
  return address.slice(0, end)
}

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
    for (const { 0: found, index } of [...text.data.matchAll(ADDRESS)].reverse()) {
      const address = cutEnd(found)
      const url = /^www/i.test(address) ? `https://${address}` : address
      if (!SITE.test(address) || !isOpenableUrl(url)) continue
      const link = page.createElement('a')
      link.setAttribute('href', url)
      const place = text.splitText(index)
      place.splitText(address.length)
      place.replaceWith(link)
      link.textContent = address
    }
  }
  return body.innerHTML
}
