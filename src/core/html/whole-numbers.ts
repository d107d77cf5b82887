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

export const findInCells = (root: Element, pattern: RegExp): Text[] =>
  root.querySelector('td, th') ? findTexts(root, pattern).filter(text => text.parentElement?.closest('td, th')) : []

/** The class of what stands in one line. */
const WHOLE = 'wholeNumber'
const NUMBER = '[\\d¼-¾](?:[\\d.,:/]*[\\d¼-¾])?'
/** A few of its parts at most: a row of values has many. */
const PARTED = new RegExp(`((?<![\\d¼-¾.,:/–-])${NUMBER}(?:(?:[-–]|[ \\u2009](?=\\d{3}(?!\\d)))${NUMBER}){1,4})`)

/** What is longer may be broken: a phone would not show it whole. */
const MAX_LENGTH = 30

/** Browsers break a line behind a hyphen or a blank: at its end "1-0-1" and "12 500" would be other numbers. */
export function keepNumbersWhole(root: Element) {
  const page = root.ownerDocument
  for (const text of findTexts(root, PARTED)) {
    if (text.parentElement!.className === WHOLE) continue
    const parts = page.createDocumentFragment()
    for (const [i, part] of text.data.split(PARTED).entries()) {
      if (!part) continue
      if (i % 2 && part.length <= MAX_LENGTH)
        parts.append(Object.assign(page.createElement('span'), { className: WHOLE, textContent: part }))
      else parts.append(part)
    }
    text.replaceWith(parts)
  }
}
