/** Puts the separators between typed digits; "1." becomes "01.". While erasing, none is added at the end. */
export function maskDate(typed: string, format: string, erasing = false): string {
  const separator = format.match(/[^a-z]/i)?.[0] ?? ''
  // "dd.MM.yyyy" gives 2, 2 and 4, the number of digits each part can hold.
  const lengths = format.split(separator).map(part => part.length)
  const parts = ['']
  for (const char of typed) {
    const at = parts.length - 1
    const isFull = parts[at].length === lengths[at]
    const isLast = at === lengths.length - 1
    if (/\d/.test(char)) {
      // A digit after a full part opens the next one; after a full last part it is dropped.
      if (!isFull) parts[at] += char
      else if (!isLast) parts.push(char)
    } else if (parts[at] && !isLast) {
      // Needs a part already begun, so the second dot of "02.." is ignored.
      parts[at] = parts[at].padStart(lengths[at], '0')
      parts.push('')
    }
  }
  const at = parts.length - 1
  const goesOn = !erasing && at < lengths.length - 1 && parts[at].length === lengths[at]
  return parts.join(separator) + (goesOn ? separator : '')
}
