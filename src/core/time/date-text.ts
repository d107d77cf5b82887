import { Language } from '../language/languages'

/** How dates are kept in forms and sent to the server. */
export const DATE_VALUE_FORMAT = 'y-MM-dd'

const SLASHES = 'dd/MM/yyyy'
const DOTS = 'dd.MM.yyyy'

/** How dates are shown and typed. */
const DATE_DISPLAY_FORMATS: Readonly<Record<Language, string>> = {
  [Language.En]: SLASHES,
  [Language.De]: DOTS,
  [Language.Ru]: DOTS,
  [Language.Fr]: SLASHES,
  [Language.Es]: SLASHES,
  [Language.It]: SLASHES,
  [Language.Ja]: 'yyyy/MM/dd',
  [Language.Pt]: SLASHES,
  [Language.Tr]: DOTS,
  [Language.Ar]: SLASHES,
}

export const getDateLocaleFormat = (language: string): string => DATE_DISPLAY_FORMATS[language as Language] ?? DOTS

const PARTS = /y+|MM|dd/g

/** The local midnight of a date; null unless the text is a real date in exactly this format. */
export function readDate(text: string, format = DATE_VALUE_FORMAT): Date | null {
  const order = format.match(PARTS) ?? []
  const pattern = format.replace(/[./]/g, '\\$&').replace(PARTS, part => (part[0] === 'y' ? '(\\d{4})' : '(\\d{2})'))
  const found = new RegExp(`^${pattern}$`).exec(text)
  if (!found) return null
  const read = (letter: string) => Number(found[order.findIndex(part => part[0] === letter) + 1])
  const [year, month, day] = [read('y'), read('M'), read('d')]
  const date = new Date(2000, month - 1, day)
  date.setFullYear(year, month - 1, day)
  return date.getMonth() === month - 1 && date.getDate() === day ? date : null
}

/** Nothing for an invalid date. */
export function writeDate(date: Date, format = DATE_VALUE_FORMAT): string {
  if (Number.isNaN(date.getTime())) return ''
  const values: Record<string, number> = { y: date.getFullYear(), M: date.getMonth() + 1, d: date.getDate() }
  return format.replace(PARTS, part => String(values[part[0]]).padStart(part[0] === 'y' ? 4 : 2, '0'))
}
