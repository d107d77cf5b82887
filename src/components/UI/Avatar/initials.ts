// With the accents that are written as characters of their own.
const LETTER = /[^\s\p{M}]\p{M}*/gu

/** Two letters for a person: one of each name, or the first two of the only one. */
export function initialsOf(firstName = '', lastName = ''): string {
  const [first, last] = [firstName, lastName].map(name => name.match(LETTER) ?? [])
  if (first.length && last.length) return (first[0] + last[0]).toUpperCase()
  const [initial = '', second = ''] = first.length ? first : last
  return initial.toUpperCase() + second.toLowerCase()
}
