/** In an address there are places to break it, but not within a number. */
const ADDRESS_PART = /[^\d\s][/?&=_.-]+|[/?&=_]+(?=[^\d\s])/g
const LONG = /\S{30}/

/** In a cell, a long address would make its table far too wide for a page. */
export function loosenAddresses(root: Element) {
  const page = root.ownerDocument
  const texts = page.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  const long: Text[] = []
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    const cell = text.parentElement?.closest('td, th, pre')
    if (cell && cell.localName !== 'pre' && LONG.test(text.data)) long.push(text)
  }
  for (const text of long) {
    const parts = text.data.replace(ADDRESS_PART, '$&\0').split('\0')
    text.replaceWith(...parts.flatMap((part, i) => (i ? [page.createElement('wbr'), part] : [part])))
  }
}

/** Calls `shrink` for each table and report that reaches beyond a page, with the scale at which it fits. */
export function fitPage(root: Element, pageWidth: number, shrink: (element: HTMLElement, scale: number) => void) {
  for (const element of root.querySelectorAll<HTMLElement>('table, pre')) {
    if (element.parentElement!.closest('table, pre')) continue
    const { left, right, width } = element.getBoundingClientRect()
    const scale = (left < 0 ? Math.min(right, pageWidth) : pageWidth - left) / width
    if (scale < 0.999) shrink(element, scale)
  }
}
