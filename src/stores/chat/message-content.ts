/*
 * Finds things in the content of a message that is already drawn: link cards, places of files and
 * hits of a search. The first two read data attributes and return maps that lead back to the
 * elements. The search puts the text nodes of each line together, looks there, and turns the
 * places found back into ranges over the nodes.
 */
import { readLines, removeTurns } from 'src/core/html/number-order'
import type { LinkPreviewData } from '../editor/tiles/link-tile'
import { LINK, PICTURE } from './clean-content'

export type LinkEntry = { el: HTMLElement; data: LinkPreviewData }

const PREVIEW_TEXTS = { title: 'title', siteName: 'site-name', description: 'description' } as const
const PREVIEW_PICTURES = { favicon: 'favicon', image: 'image' } as const

/** The links that are shown as cards, by address and place. */
export function findLinks(content: HTMLElement): Map<string, LinkEntry> {
  const elements = content.querySelectorAll<HTMLElement>('[data-link-preview-url]')
  return new Map(
    Array.from(elements).flatMap((el, i): [string, LinkEntry][] => {
      // An attribute that is missing reads as an empty text, which drops the field below.
      const read = (name: string) => removeTurns(el.getAttribute(`data-link-preview-${name}`) ?? '')
      const url = read('url')
      // What the sender put there becomes a card only if its address passes LINK; pictures have to
      // pass PICTURE in the same way.
      if (!LINK.test(url)) return []
      const texts = Object.entries(PREVIEW_TEXTS).filter(([, name]) => read(name))
      const pictures = Object.entries(PREVIEW_PICTURES).filter(([, name]) => PICTURE.test(read(name)))
      const fields = [...texts, ...pictures].map(([field, name]) => [field, read(name)])
      // The place keeps two cards of one address apart. It counts skipped elements too, so it is
      // no number of the card.
      return [[`${url}-${i}`, { el, data: { url, ...Object.fromEntries(fields) } }]]
    }),
  )
}

/** The places of files, by file id. */
export function findFilePlaces(content: HTMLElement): Map<string, { el: HTMLElement; order: number }> {
  // If two elements name the same file, the later one wins. Elements with an empty id are left out
  // but still count in the order.
  const elements = content.querySelectorAll<HTMLElement>('[data-file]')
  return new Map(
    Array.from(elements).flatMap((el, order) => (el.dataset.file ? [[el.dataset.file, { el, order }] as const] : [])),
  )
}

/** As long as the text itself: "İ" is the one letter that would grow. */
const toSmallLetters = (text: string) => text.replaceAll('İ', 'i').toLowerCase()

const isText = (node: Node): node is Text => node.nodeType === Node.TEXT_NODE

/** Where a phrase stands in an element; hits don't overlap and end with their line. */
export function findPhrase(content: HTMLElement, phrase: string): Range[] {
  const wanted = toSmallLetters(phrase)
  const ranges: Range[] = []
  for (const nodes of wanted ? readLines(content) : []) {
    const texts = nodes.filter(isText)
    const line = toSmallLetters(texts.map(({ data }) => data).join(''))
    // The node reached and the length of text before it. Both only grow, so places have to be
    // asked for in rising order: start before end, hit after hit.
    let [i, before] = [0, 0]
    const find = (place: number): [Text, number] => {
      // A place on the border of two nodes stays at the end of the earlier one. For 'ab' in the
      // nodes 'a' and 'b', the start 0 is 'a' at 0; the end 2 is beyond 0 + 1, so it becomes 'b'
      // at 1.
      while (place > before + texts[i].length) before += texts[i++].length
      return [texts[i], place - before]
    }
    for (let start = line.indexOf(wanted); start >= 0; start = line.indexOf(wanted, start + wanted.length)) {
      const range = document.createRange()
      range.setStart(...find(start))
      range.setEnd(...find(start + wanted.length))
      ranges.push(range)
    }
  }
  return ranges
}
