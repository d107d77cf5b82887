/**
 * Writes the number of a list point by looking up a sign, or a writer for the kind behind "lower-"
 * or "upper-". Writers give small letters, or nothing for values they can't express, and then the
 * digits are used.
 */
const ROMAN = Object.entries({
  ...{ m: 1000, cm: 900, d: 500, cd: 400, c: 100, xc: 90, l: 50, xl: 40, x: 10, ix: 9, v: 5, iv: 4, i: 1 },
})
const LATIN = 'abcdefghijklmnopqrstuvwxyz'
const GREEK = 'αβγδεζηθικλμνξοπρστυφχψω'
const SIGNS: Record<string, string> = { disc: '•', circle: '◦', square: '▪', none: '' }

function toLetters(value: number, letters: string): string {
  let text = ''
  // There is no letter for zero, hence the minus one: 27 gives "a", leaves 1, and that gives the
  // second "a".
  for (let rest = value; rest > 0; rest = Math.floor((rest - 1) / letters.length)) {
    text = letters[(rest - 1) % letters.length] + text
  }
  return text
}

function toRoman(value: number): string {
  if (value > 3999) return ''
  let rest = value
  return ROMAN.map(([letters, worth]) => {
    // Without the zero, a negative value would make `repeat` throw.
    const count = Math.max(0, Math.floor(rest / worth))
    rest -= count * worth
    return letters.repeat(count)
  }).join('')
}

const WRITERS: Record<string, (value: number) => string> = {
  alpha: value => toLetters(value, LATIN),
  latin: value => toLetters(value, LATIN),
  greek: value => toLetters(value, GREEK),
  roman: toRoman,
  'decimal-leading-zero': value => String(value).padStart(2, '0'),
}

/** What stands before a point of a list, as browsers write it; `type`: of CSS. */
export function writePoint(type: string, value: number): string {
  if (type in SIGNS) return SIGNS[type]
  const [, size, kind] = /^(?:(lower|upper)-)?(.*)$/.exec(type)!
  const text = WRITERS[kind]?.(value) || String(value)
  return `${size === 'upper' ? text.toUpperCase() : text}.`
}
