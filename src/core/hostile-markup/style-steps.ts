/** What looks like a note, a quote or a brace in texts and addresses is none. */
const TOKEN = /"[^"\n\r]*"?|'[^'\n\r]*'?|(?<![#@\w\u0080-\uffff-])url\(\s*[^"'\s)][^)]*\)?|\/\*[^]*?(?:\*\/|$)/gi

export const dropNotes = (css: string): string => css.replace(TOKEN, token => (token.startsWith('/*') ? ' ' : token))

/** What a browser does in a hundredth of a microsecond: so many take it half a second. */
export const MAX_STYLE_STEPS = 5e7
const READING_STEPS = 100
/** Where thousands of rules fit one element, each property takes so much longer. */
const PROPERTY_STEPS = 20

/** A rule in another one fits where that one does. */
const NESTED = /(^|[{};])\s*[^@{};\s][^{};]*\{[^{}]*\{/
/** For these a browser may look through all that stands beside an element, or in it. */
const FAR = /[~()&]|-of-type/
const NAMES = /^[\w.#\u0080-\uffff-]+$/

/** How often a browser compares elements with the selectors of a style sheet, and gives them a property. */
export class StyleSteps {
  /** How many elements have a name, a class or an id. */
  private readonly counts = new Map<string, number>()

  constructor(
    private readonly elements: readonly Element[],
    private readonly levels: number,
  ) {
    const lists = new Map<string, number>()
    const add = (counts: Map<string, number>, name: string, more = 1) =>
      counts.set(name, (counts.get(name) ?? 0) + more)
    for (const element of elements) {
      add(this.counts, element.localName)
      if (element.id) add(this.counts, `#${element.id}`)
      const classes = element.getAttribute('class')
      if (classes) add(lists, classes)
    }
    for (const [classes, count] of lists) for (const name of classes.split(/\s+/)) add(this.counts, `.${name}`, count)
  }

  /** It looks only at elements that have the last name of a selector. */
  private countFitting(selector: string): number {
    const last = selector
      .split(/[\s>+~]/)
      .at(-1)!
      .replace(/::?[\w-]+(\(\))?/g, '')
    if (!NAMES.test(last)) return this.elements.length
    return Math.max(...(last.match(/[.#][^.#]+/g) ?? [last]).map(name => this.counts.get(name) ?? 0))
  }

  /** Without its notes. */
  count(css: string): number {
    const text = css.replace(TOKEN, '')
    const rules = text.split(/[,{]/).length * READING_STEPS
    if (rules > MAX_STYLE_STEPS) return rules
    const isNested = NESTED.test(text)
    let steps = 0
    for (const rule of text.split('}')) {
      const parts = rule.split('{')
      const properties = parts.pop()!.split(';').length
      for (const part of parts) {
        const selectors = part.split(';').at(-1)!.trim()
        if (selectors.startsWith('@')) continue
        for (const listed of selectors
          .replace(/\([^()]*\)/g, '()')
          .replace(/\[[^[\]]*\]/g, ':is')
          .split(',')) {
          if (steps > MAX_STYLE_STEPS) return steps
          const selector = listed.trim()
          const places = selector.split(/[\s>+]+/).length
          const isFar = isNested || FAR.test(selector)
          const looks = isFar ? this.elements.length : places > 1 ? places * this.levels : 1
          steps += READING_STEPS + this.countFitting(selector) * (looks + properties * PROPERTY_STEPS)
        }
      }
    }
    return steps
  }
}
