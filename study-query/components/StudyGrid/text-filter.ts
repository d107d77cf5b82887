/**
 * Decides whether a text passes a column's filter, which is either a list of allowed values or two
 * conditions joined by "and" or "or". Conditions with blank text are skipped, and the others
 * compare both sides trimmed and in lower case.
 */
export const OPERATORS = {
  contains: (text: string, part: string) => text.includes(part),
  not_contains: (text: string, part: string) => !text.includes(part),
  equals: (text: string, part: string) => text === part,
  not_equals: (text: string, part: string) => text !== part,
  starts_with: (text: string, part: string) => text.startsWith(part),
  ends_with: (text: string, part: string) => text.endsWith(part),
}
export type Operator = keyof typeof OPERATORS

export type Condition = { operator: Operator; text: string }
export type TextFilter = { conditions: readonly [Condition, Condition]; isOr: boolean }
/** What one column lets through: texts that meet conditions, or some of its values. */
export type ColumnFilter = TextFilter | readonly string[]

const fold = (text: string) => text.trim().toLocaleLowerCase()

export const NO_CONDITIONS: TextFilter = {
  conditions: [
    { operator: 'contains', text: '' },
    { operator: 'contains', text: '' },
  ],
  isOr: false,
}

/**
 * A blank "contains" would match every text, and under "or" would let everything through.
 */
const getActive = ({ conditions }: TextFilter) => conditions.filter(({ text }) => text.trim())

export const isFilterEmpty = (filter: ColumnFilter) =>
  'conditions' in filter ? getActive(filter).length === 0 : filter.length === 0

export function passesFilter(text: string, filter: ColumnFilter): boolean {
  // Listed values must match exactly, including case and spaces.
  if (!('conditions' in filter)) return filter.includes(text)
  const results = getActive(filter).map(condition => OPERATORS[condition.operator](fold(text), fold(condition.text)))
  // With no active condition "and" passes everything and "or" nothing, so isFilterEmpty should be
  // asked first.
  return filter.isOr ? results.includes(true) : !results.includes(false)
}
