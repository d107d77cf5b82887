/**
 * The code that a change of the field leaves. What is typed comes behind the digits that are there: it takes their place
 * when they are of no use any more, or when it is a whole code, as the keyboards of some phones type it.
 */
export function typeCode(before: string, text: string, length: number, isRefused: boolean): string {
  const digits = text.replace(/\D/g, '')
  const added = digits.startsWith(before) ? digits.slice(before.length) : ''
  const startsAnew = added.length >= length || (isRefused && added)
  return (startsAnew ? added : digits).slice(0, length)
}
