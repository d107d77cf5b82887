import type { ShortContact } from 'src/storage/records'

/** Titles and particles are shared by many who have no name in common. */
const COMMON = new Set(
  'dr prof med dent mr mrs ms herr frau von van der den de del di da la le al el bin ibn und and y e'.split(' '),
)

/** Those that are no plain letter with a mark. */
const PLAIN: Record<string, string> = { ß: 'ss', ı: 'i', ł: 'l', ø: 'o', đ: 'd', æ: 'ae' }

/** "Müller-Weiß", "MUELLER" and "Muller" begin alike: archives often keep no other letters than the plain ones. */
const readWords = (text: string): string[] =>
  text
    .toLowerCase()
    .replace(/[ßıłøđæ]/g, letter => PLAIN[letter])
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/([aou])e/g, '$1')
    .split(/[^\p{L}]+/u)
    .filter(word => word && !/^[a-z]$/.test(word) && !COMMON.has(word))

/** Whether an account may be that of somebody whom a study names: they have a name in common. */
export function sharesName({ name, firstName, localName }: ShortContact, named: string): boolean {
  const own = new Set(readWords([name, firstName, localName].filter(Boolean).join(' ')))
  return readWords(named).some(word => own.has(word))
}
