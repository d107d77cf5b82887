/** The texts that a pattern finds; reports keep their lines by themselves. */
function findTexts(root: Element, pattern: RegExp): Text[] {
  const found: Text[] = []
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (pattern.test(text.data) && !text.parentElement?.closest('pre, style, svg')) found.push(text)
  }
  return found
}

const findInCells = (root: Element, pattern: RegExp): Text[] =>
  root.querySelector('td, th') ? findTexts(root, pattern).filter(text => text.parentElement?.closest('td, th')) : []

/** In an address there are places to break it, but not within a number. */
const ADDRESS_PART = /[^\d\s][/?&=_.-]+|[/?&=_]+(?=[^\d\s])/g
const LONG = /\S{30}/

/** In a cell, a long address would make its table far too wide for a page. */
export function loosenAddresses(root: Element) {
  for (const text of findInCells(root, LONG)) {
    const parts = text.data.replace(ADDRESS_PART, '$&\0').split('\0')
    text.replaceWith(...parts.flatMap((part, i) => (i ? [root.ownerDocument.createElement('wbr'), part] : [part])))
  }
}

/** What is smaller, nobody reads. */
const MIN_SCALE = 0.5
/** A line of columns that is wider than a page: broken, its values would stand under others' names. */
const WIDE_COLUMNS = /^(?=.{80}).*\S(\t|[ \u00a0]{3})/m

function hasWideColumns(report: HTMLElement): boolean {
  const copy = report.cloneNode(true) as HTMLElement
  for (const end of copy.querySelectorAll('br')) end.replaceWith('\n')
  return WIDE_COLUMNS.test(copy.textContent)
}

/** Long lines of words may break; by itself, a report keeps its lines. */
function breakLines(element: HTMLElement) {
  for (const part of [element, ...element.querySelectorAll('pre')]) {
    if (part.localName !== 'pre' || hasWideColumns(part)) continue
    Object.assign(part.style, { whiteSpace: 'pre-wrap', width: 'auto' })
  }
}

/** Calls `shrink` for each table and report that reaches beyond a page, with the scale at which it fits. */
export function fitPage(root: Element, pageWidth: number, shrink: (element: HTMLElement, scale: number) => void) {
  const findScale = (element: HTMLElement) => {
    const { left, right, width } = element.getBoundingClientRect()
    return (left < 0 ? Math.min(right, pageWidth) : pageWidth - left) / width
  }
  for (const element of root.querySelectorAll<HTMLElement>('table, pre')) {
    if (element.parentElement!.closest('table, pre')) continue
    if (findScale(element) < MIN_SCALE) breakLines(element)
    const scale = findScale(element)
    if (scale < 0.999) shrink(element, scale)
  }
}
