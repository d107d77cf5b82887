import { readLines } from './number-order'
import { readSize } from './readable'

/** The class of what stands in one line. */
const WHOLE = 'wholeNumber'
/** The class of what goes on with the number before it, as in "1-0-<b>2</b>". */
const JOINED = 'joinedNumber'

const DIGIT = '[\\d¼-¾٠-٩۰-۹０-９]'
const HAS_DIGIT = new RegExp(DIGIT)
const DATE = [
  `${DIGIT}{1,2}[./]${DIGIT}{1,2}[./]${DIGIT}{2,4}`,
  `${DIGIT}{4}[-/]${DIGIT}{2}[-/]${DIGIT}{2}`,
  `(?<!-)${DIGIT}{1,2}-${DIGIT}{1,2}-(?:19|20)${DIGIT}{2}`,
].join('|')
/** Before thousands, as in "1:10 000" or "12,5/1 000 mg"; "01/05 500" is a date and a dose. */
const SHARE = `(?:1[:/]|${DIGIT}{3,}/|${DIGIT}+(?:[.,]${DIGIT}+)?/(?=${DIGIT}{1,3}[ \\u2009]000))?`
const VALUE = [
  `${SHARE}(?!0)${DIGIT}{1,3}(?:[ \\u2009]${DIGIT}{3}){1,3}(?!${DIGIT})(?:[.,]${DIGIT}+)?`, // 12 500; 1:10 000
  `${DIGIT}+[ \\u2009](?:[¼-¾]|${DIGIT}/${DIGIT}(?![/\\d]))`, // 1 1/2
  `${DIGIT}(?:(?:${DIGIT}|[.,:/٫٬．，：／])*${DIGIT})?`,
].join('|')
/** Browsers end a line behind a dash, which office programs make of a minus. */
const MINUS = '(?:(?<=^|[\\s(:=<>≤≥])[–−])?'
const NUMBERS = new RegExp(`${MINUS}(?<!${DIGIT})(?:(?<date>(?:${DATE})(?![.,:/]?${DIGIT}))|${VALUE})`, 'g')

/** Between the doses of a plan, or two dates. */
const JOINT = /^\.?[ \u00a0]?[-‐–—－~～〜/／][ \u00a0]?$/
/** Between Japanese digits, browsers break a line as between words. */
const PARTED = /[-‐–—－−~～〜\s．，：／]|[０-９]./

/** What is longer may be broken at a joint: a phone would not show it whole. */
const MAX_LENGTH = 30
/** In pixels, where each digit were as wide as its letters are high: a phone has room for that. */
const MAX_WIDTH = 400
/** Half as wide as digits. */
const NARROW = /[\s.,:/\-‐–−]/g
const getWidth = (text: string) => text.length - (text.match(NARROW)?.length ?? 0) / 2

/** `isLate`: it stands behind so many others that nothing more joins it. */
type Part = { start: number; end: number; width: number; isDate: boolean; isLate: boolean }

/** Of the largest letters that their author has chosen for any digit there. */
function findSize(line: readonly Node[]): number {
  let size = 0
  for (const { nodeValue, parentElement } of line) {
    const sized = HAS_DIGIT.test(nodeValue ?? '') && parentElement!.closest<HTMLElement>('[style*="font-size"]')
    if (sized) size = Math.max(size, readSize(sized.style.fontSize, 16) ?? 0)
  }
  return size
}

function findNumbers(text: string, size: number): Part[] {
  const fits = (length: number, width: number) => length <= MAX_LENGTH && width * size <= MAX_WIDTH
  const found: Part[] = []
  for (const { 0: number, index: start, groups } of text.matchAll(NUMBERS)) {
    const end = start + number.length
    const isDate = groups?.date !== undefined
    const last = found.at(-1)
    // A day joins the date behind it, as in "12-14.05.2031"; a dose joins no date before it.
    const isNext = last !== undefined && (isDate || !last.isDate) && JOINT.test(text.slice(last.end, start))
    const width = getWidth(number)
    const joined = isNext ? last.width + getWidth(text.slice(last.end, start)) + width : 0
    if (isNext && !last.isLate && fits(end - last.start, joined)) Object.assign(last, { end, isDate, width: joined })
    else if (fits(number.length, width)) found.push({ start, end, width, isDate, isLate: isNext })
  }
  return found.filter(({ start, end }) => PARTED.test(text.slice(start, end)))
}

function wrap(text: Text, numbers: readonly Part[], offset: number) {
  const { data, ownerDocument: page } = text
  const parts = page.createDocumentFragment()
  let at = 0
  for (const { start, end } of numbers) {
    const from = Math.max(start - offset, 0)
    const className = start < offset ? `${WHOLE} ${JOINED}` : WHOLE
    const textContent = data.slice(from, end - offset)
    parts.append(data.slice(at, from), Object.assign(page.createElement('span'), { className, textContent }))
    at = end - offset
  }
  parts.append(data.slice(at))
  parts.normalize() // without empty texts
  text.replaceWith(parts)
}

/** Browsers break a line behind a hyphen or a blank: at its end "1-0-1", "1 - 0 - 1", "1 1/2" and "12 500" would be other numbers. */
export function keepNumbersWhole(root: Element) {
  for (const line of readLines(root)) {
    const numbers = findNumbers(line.map(({ nodeValue }) => nodeValue ?? '').join(''), findSize(line))
    if (!numbers.length) continue
    let [start, next] = [0, 0]
    for (const text of line) {
      if (!text.nodeValue) continue
      const end = start + text.nodeValue.length
      const first = next
      while (next < numbers.length && numbers[next].end <= end) next++
      const isTorn = next < numbers.length && numbers[next].start < end
      const own = numbers.slice(first, isTorn ? next + 1 : next)
      if (own.length && !text.parentElement!.closest(`style, svg, .${WHOLE}`)) wrap(text as Text, own, start)
      start = end
    }
  }
}
