/**
 * Turns MathML into text in place: notes go first, then signs, brackets and raised or lowered
 * terms are written while the elements still tell the places, and last each MathML element gives
 * way to its content.
 */
const NAMESPACE = 'http://www.w3.org/1998/Math/MathML'

/** "(a + b)" where "a + b/2" would mean something else. */
function encloseTerm(term: Element) {
  if (term.childElementCount < 2) return
  term.before('(')
  term.after(')')
}

/**
 * Replaced before it is moved in, so the new element takes the term's place; a missing term
 * changes nothing.
 */
const raise = (tag: string, term: Element | undefined) => {
  const raised = term?.ownerDocument.createElement(tag)
  term?.replaceWith(raised!)
  raised?.append(term!)
}

/** What the places of a formula's terms tell, written into the line: 10⁵ isn't 105, and 1/2 isn't 12. */
const PLACES: Record<string, (terms: Element[]) => void> = {
  mfrac(terms) {
    // Before the brackets, which then close ahead of it: "(a+b)/2".
    terms[0]?.after('/')
    terms.forEach(encloseTerm)
    // Else 2 beside 1/2 would read 21/2.
    terms[0]?.parentElement?.before(' ')
    terms[0]?.parentElement?.after(' ')
  },
  msup: terms => raise('sup', terms[1]),
  msub: terms => raise('sub', terms[1]),
  msubsup(terms) {
    raise('sub', terms[1])
    raise('sup', terms[2])
  },
  msqrt: ([first]) => first?.before('√'),
  mroot(terms) {
    const [radicand, index] = terms
    encloseTerm(radicand)
    radicand?.before('√')
    if (index) radicand?.parentElement?.prepend(index)
    raise('sup', index)
  },
}

/** Formulas as text. */
export function writeOutMath(root: Element) {
  for (const note of root.querySelectorAll('annotation, annotation-xml')) note.remove()
  for (const [name, write] of Object.entries(PLACES)) {
    for (const element of root.getElementsByTagNameNS(NAMESPACE, name)) write([...element.children])
  }
  // Copied, since the live list shrinks with each replacement.
  for (const element of [...root.getElementsByTagNameNS(NAMESPACE, '*')].reverse()) {
    element.replaceWith(...element.childNodes)
  }
}
