import { isBlockName } from 'src/core/html/flow'
import { LINK, PICTURE } from './clean-content'

type LinkPreviewData = {
  url: string
  title?: string
  siteName?: string
  favicon?: string
  description?: string
  image?: string
}

export type LinkEntry = { el: HTMLElement; data: LinkPreviewData }

const PREVIEW_TEXTS = { title: 'title', siteName: 'site-name', description: 'description' } as const
const PREVIEW_PICTURES = { favicon: 'favicon', image: 'image' } as const

/** The links that are shown as cards, by address and place. */
export function findLinks(content: HTMLElement): Map<string, LinkEntry> {
  const elements = content.querySelectorAll<HTMLElement>('[data-link-preview-url]')
  return new Map(
    Array.from(elements).flatMap((el, i): [string, LinkEntry][] => {
      const read = (name: string) => el.getAttribute(`data-link-preview-${name}`) ?? ''
      const url = read('url')
      if (!LINK.test(url)) return []
      const texts = Object.entries(PREVIEW_TEXTS).filter(([, name]) => read(name))
      const pictures = Object.entries(PREVIEW_PICTURES).filter(([, name]) => PICTURE.test(read(name)))
      const fields = [...texts, ...pictures].map(([field, name]) => [field, read(name)])
      return [[`${url}-${i}`, { el, data: { url, ...Object.fromEntries(fields) } }]]
    }),
  )
}

/** The places of files, by file id. */
export function findFilePlaces(content: HTMLElement): Map<string, { el: HTMLElement; order: number }> {
  const elements = content.querySelectorAll<HTMLElement>('[data-file]')
  return new Map(
    Array.from(elements).flatMap((el, order) => (el.dataset.file ? [[el.dataset.file, { el, order }] as const] : [])),
  )
}

/** As long as the text itself: "İ" is the one letter that would grow. */
const toSmallLetters = (text: string) => text.replaceAll('İ', 'i').toLowerCase()

/** The texts of an element, those together that stand in one paragraph or cell, up to the end of a line. */
function groupTexts(content: HTMLElement): Text[][] {
  const groups: Text[][] = []
  const nodes = document.createTreeWalker(content, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
  let last: Element | null = null
  while (nodes.nextNode()) {
    const node = nodes.currentNode
    if (node.nodeName === 'BR') last = null
    if (node.nodeType !== Node.TEXT_NODE) continue
    let block = node.parentElement!
    while (block !== content && !isBlockName(block.nodeName) && !/^t[dh]$/.test(block.localName)) {
      block = block.parentElement!
    }
    if (block !== last) groups.push([])
    groups.at(-1)!.push(node as Text)
    last = block
  }
  return groups
}

/** Where a phrase stands in an element; hits don't overlap and end with their line. */
export function findPhrase(content: HTMLElement, phrase: string): Range[] {
  const wanted = toSmallLetters(phrase)
  const ranges: Range[] = []
  for (const texts of wanted ? groupTexts(content) : []) {
    const line = toSmallLetters(texts.map(({ data }) => data).join(''))
    let [i, before] = [0, 0]
    const find = (place: number): [Text, number] => {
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
