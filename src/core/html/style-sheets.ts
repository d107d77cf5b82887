/** How a text looks can change what it says by these. */
const TELLING = [
  ...['direction', 'display', 'font-family', 'font-style', 'font-weight', 'list-style-type', 'text-decoration-line'],
  ...['vertical-align', 'visibility', 'white-space'],
]

/** An id counts more than any number of classes, and a class more than any number of names. */
function weigh(selector: string): number {
  const count = (part: RegExp) => selector.match(part)?.length ?? 0
  return count(/#/g) * 10_000 + count(/[.[:]/g) * 100 + count(/(^|[\s>+~])[a-z]/gi)
}

const isStyleRule = (rule: CSSRule): rule is CSSStyleRule => 'selectorText' in rule

/**
 * Office programs tell only in a style sheet which cells are struck out, raised or hidden: each element gets what the
 * sheets of its page say of it.
 */
export function applyStyleSheets({ ownerDocument: page }: Element) {
  const sheets = Array.from(page.querySelectorAll('style'), ({ sheet }) => [...(sheet?.cssRules ?? [])])
  const rules = sheets.flat().filter(isStyleRule)
  const looks = rules.flatMap(({ selectorText, style }) => {
    const told = TELLING.filter(name => style.getPropertyValue(name))
    const look = told.map(name => `${name}:${style.getPropertyValue(name)};`).join('')
    return look ? selectorText.split(',').map(selector => ({ selector, look, weight: weigh(selector.trim()) })) : []
  })
  const found = new Map<Element, string>()
  for (const { selector, look } of looks.sort((a, b) => a.weight - b.weight)) {
    for (const element of findAll(page, selector)) found.set(element, (found.get(element) ?? '') + look)
  }
  // What the element says of itself comes last, and as it is written: some of it only its program understands.
  for (const [element, look] of found) element.setAttribute('style', look + (element.getAttribute('style') ?? ''))
}

function findAll(page: Document, selector: string): Iterable<Element> {
  try {
    return page.querySelectorAll(selector)
  } catch {
    return [] // a part of one that has commas of its own
  }
}
