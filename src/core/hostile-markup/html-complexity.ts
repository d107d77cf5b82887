import { readSpan } from '../html/table-spans'

/** What is still open of these is opened anew in each block that follows: few letters can become millions of elements. */
const FORMATTING = /^(a|b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u)$/
const EMPTY = /^(area|base|br|col|embed|hr|img|input|link|meta|param|source|track|wbr)$/
/** Up to their end, no tag is one; except in a drawing or a formula. */
const TEXT_ONLY = /^(style|textarea|title)$/
const FOREIGN = /^(svg|math)$/
/** What stands in them is a matter of where they are read. */
const OPAQUE = /^(iframe|noembed|noframes|noscript|plaintext|script|xmp)$/

const TAG = /<(\/?)([a-z][^\s/>]*)/giy
const ATTRIBUTE = /\s+[^\s"'<>/=]+="/gy
const MAX_ATTRIBUTES = 1000
/** A browser needs a second or two for it. */
const MAX_WORK = 1e7
/** Of each tag, wherever it stands: a table of 200,000 cells is still shown, and a million line breaks. */
const TAG_WORK = 8
/** Times the square of the elements around it: each line is drawn within all of them. */
const DEPTH_WORK = 0.04
/** Besides, where its looks have to be read; and of what no text is full of, some of which has to be guessed at. */
const LOOKS_WORK = 12
const RARE_WORK = 24
const PLAIN = /^(a|b|br|div|em|i|li|ol|p|span|strong|su[bp]|t(able|body|d|h|r)|ul?)$/i

/** The place of the ">" behind a tag's attributes, or -1 where no browser has written them. */
function skipAttributes(html: string, start: number): number {
  let at = start
  for (let i = 0; i < MAX_ATTRIBUTES; i++) {
    ATTRIBUTE.lastIndex = at
    if (!ATTRIBUTE.test(html)) return html[at] === '>' ? at : -1
    at = html.indexOf('"', ATTRIBUTE.lastIndex) + 1
    if (!at) return -1
  }
  return -1
}

/** The last place of a comment, or -1 where it may be none. */
function skipComment(html: string, at: number, isForeign: boolean): number {
  if (!html.startsWith('<!--', at)) return isForeign ? -1 : html.indexOf('>', at)
  const end = html.indexOf('-->', at + 2)
  return end < 0 || html.slice(at, end).includes('--!>') ? -1 : end + 2
}

/** The place before the end tag, or a negative one. */
function skipText(html: string, at: number, name: string): number {
  const end = new RegExp(`</${name}[\\s/>]`, 'gi')
  end.lastIndex = at
  return (end.exec(html)?.index ?? -1) - 1
}

/**
 * Whether parsing this would hold up the page for long (denial of service). In markup that a browser has written, each
 * element ends before the one around it, and what is open is known at every place. From the first place on where it
 * isn't like that, only a browser could tell: then nothing counts as closed any more.
 */
export function isTooComplex(html: string): boolean {
  const open: string[] = []
  const count = { formatting: 0, foreign: 0 }
  const note = (name: string, change: 1 | -1) => {
    if (FORMATTING.test(name)) count.formatting += change
    if (FOREIGN.test(name)) count.foreign += change
  }
  let work = 0

  /** The last place of what begins here; negative where the order ends. */
  const readTag = (at: number, [start, slash, tagName]: RegExpExecArray): number => {
    const name = tagName.toLowerCase()
    const behind = at + start.length
    if (slash) {
      if (open.at(-1) !== name || html[behind] !== '>') return -1
      note(open.pop()!, -1)
      return behind
    }
    const end = OPAQUE.test(name) ? -1 : skipAttributes(html, behind)
    if (EMPTY.test(name)) return end
    open.push(name)
    note(name, 1)
    return end > 0 && TEXT_ONLY.test(name) && !count.foreign ? skipText(html, end, name) : end
  }

  let at = html.indexOf('<')
  while (at >= 0 && work <= MAX_WORK) {
    TAG.lastIndex = at
    const tag = TAG.exec(html)
    let end = at
    if (tag) end = readTag(at, tag)
    else if (/[!?/]/.test(html.charAt(at + 1))) end = skipComment(html, at, count.foreign > 0)
    // A comment parts a text, too.
    work += TAG_WORK + open.length * (count.formatting + open.length * DEPTH_WORK)
    if (tag && !tag[1]) work += (html[TAG.lastIndex] === '>' ? 0 : LOOKS_WORK) + (PLAIN.test(tag[2]) ? 0 : RARE_WORK)
    if (end < 0) return work + estimateDisorder(html, at, open.length, count.formatting) > MAX_WORK
    at = html.indexOf('<', end + 1)
  }
  return work > MAX_WORK
}

/** The most work that the rest can be. Tags can also be made of nothing but attributes, each compared with the others. */
function estimateDisorder(html: string, start: number, openCount: number, formattingCount: number): number {
  const size = html.length - start
  let work = (size / 1000) ** 2 * 10
  let [depth, formatting] = [openCount, formattingCount]
  for (const [, slash, name] of html.slice(start).matchAll(/<(\/?)([a-z!?][^\s/>]*)/gi)) {
    if (!slash) depth++
    if (!slash && FORMATTING.test(name.toLowerCase())) formatting++
    work += depth * (formatting + 0.05)
    if (work > MAX_WORK) break
  }
  return work
}

/** For a place of a table a browser needs a microsecond or more, whether anything stands there or not. */
const MAX_PLACES = 2e6
/** Columns cost more the more there are. */
const COLUMNS_PER_ROW = 100

/** How many it has, and what else it costs, in places. */
function countPlaces({ rows, children }: HTMLTableElement): number {
  /** How many columns are free again from a row on. */
  const freed = new Map<number, number>()
  let [width, taken, spanned] = [0, 0, 0]
  for (const group of children)
    if (group.localName === 'colgroup')
      for (const columns of [group, ...group.children]) width += readSpan(columns, 'span')
  for (const [i, { cells }] of Array.from(rows).entries()) {
    taken -= freed.get(i) ?? 0
    let [own, kept] = [0, 0]
    // As the browser tells them: a `rowSpan` of 0 reaches down to the last row.
    for (const { colSpan, rowSpan } of cells) {
      own += colSpan
      if (rowSpan === 1) continue
      kept += colSpan
      spanned += colSpan * rowSpan // some browsers make room for rows that aren't there
      freed.set(i + rowSpan, (freed.get(i + rowSpan) ?? 0) + colSpan)
    }
    width = Math.max(width, taken + own)
    taken += kept
  }
  return width * (rows.length + width / COLUMNS_PER_ROW) + spanned
}

/** Whether drawing its tables would hold up the page: in few letters, they can have a billion places. */
export function hasHugeTables(root: Element): boolean {
  let places = 0
  for (const table of root.querySelectorAll('table')) places += countPlaces(table)
  return places > MAX_PLACES
}
