import {
  defaultCountries,
  getActiveFormattingMask,
  guessCountryByPartialPhoneNumber,
  type ParsedCountry,
  parseCountry,
} from 'react-international-phone'

export type PhoneCountry = ParsedCountry

export const PHONE_COUNTRIES = defaultCountries.map(country => parseCountry(country))

/** What is dialled first, for another country or within the own one, and is no part of the number. */
type Prefixes = { abroad: RegExp; inland: RegExp }

const NONE = /^(?!)/
const PREFIXES: Prefixes = { abroad: /^00(?=[1-9])/, inland: /^0/ }
const AMERICAN_PREFIXES: Prefixes = { abroad: /^011(?=[1-9])/, inland: /^1/ }

/** Where area codes begin with an 8 too, only the length of a number tells whether one is dialled first. */
const OTHER_PREFIXES: Partial<Record<string, Partial<Prefixes>>> = {
  by: { inland: /^80(?=\d{9})|^0/ },
  hu: { inland: /^06/ },
  kz: { inland: /^8(?=\d{10})/ },
  lt: { inland: /^8(?=\d{8})|^0/ },
  ru: { inland: /^8(?=\d{10})/ },
  tj: { abroad: NONE, inland: NONE },
}

/** Their numbers begin with a 0 that is dialled from abroad as well. */
const ZERO_BELONGS = ['bf', 'bj', 'cg', 'ci', 'ga', 'it', 'ne', 'sm', 'va']

/** Hardly a number within a country has more digits. */
const LONGEST_INLAND = 11

const getPrefixes = ({ iso2, dialCode }: PhoneCountry): Prefixes => ({
  ...(dialCode === '1' ? AMERICAN_PREFIXES : PREFIXES),
  ...(ZERO_BELONGS.includes(iso2) && { inland: NONE }),
  ...OTHER_PREFIXES[iso2],
})

const toDigits = (text: string) => text.replace(/\D/g, '')

/** In Latin figures, without what no number is written with. */
const toPlainText = (text: string) =>
  text
    .normalize('NFKC')
    .replace(/[٠-٩۰-۹]/g, figure => String(figure.charCodeAt(0) % 16))
    .replace(/[^\d+()\s./-]/g, '')
    .trimStart()

/** The country of a whole number; of several with the same dial code the one at hand. */
export function findCountry(number: string, atHand: PhoneCountry): PhoneCountry {
  const { country, fullDialCodeMatch } = guessCountryByPartialPhoneNumber({
    phone: number,
    currentCountryIso2: atHand.iso2,
  })
  return country && fullDialCodeMatch ? country : atHand
}

/** `number`: all its digits, dial code first; empty while there is only the dial code. */
type Reading = { number: string; country: PhoneCountry }

/** The number that somebody means who writes this while a country is chosen. */
function readPhone(text: string, chosen: PhoneCountry): Reading {
  // A whole number may have been pasted behind the dial code that was there.
  const plus = text.lastIndexOf('+')
  const digits = toDigits(text.slice(plus + 1))
  const country = plus < 0 ? chosen : findCountry(digits, chosen)
  const { dialCode } = country
  if (plus >= 0 && !digits.startsWith(dialCode)) return { number: digits, country }

  const inland = plus < 0 ? digits : digits.slice(dialCode.length)
  const prefixes = getPrefixes(country)
  if (prefixes.abroad.test(inland)) return readPhone(`+${inland.replace(prefixes.abroad, '')}`, country)
  if (inland.length > LONGEST_INLAND && inland.startsWith(dialCode)) return readPhone(`+${inland}`, country)
  // Zeros alone may still become the start of anything.
  const rest = /^0*$/.test(inland) ? '' : inland.replace(prefixes.inland, '')
  return { number: rest && dialCode + rest, country }
}

/** Every digit is shown; in groups where the country has them and the number has their length. */
export function formatPhone(number: string, country: PhoneCountry): string {
  const { dialCode } = country
  if (!number.startsWith(dialCode)) return `+${number}`
  const inland = number.slice(dialCode.length)
  const groups = getActiveFormattingMask({ phone: number, country, defaultMask: '' }).replace(/[()]/g, '')
  let length = 0
  const grouped = groups.replace(/\./g, () => inland[length++] ?? '')
  return `+${dialCode} ${length === inland.length ? grouped : inland}`
}

/** What becomes of a text that somebody has written or pasted: it stays as long as it shows the number that it means. */
export function takePhoneText(written: string, chosen: PhoneCountry): Reading & { text: string } {
  const text = toPlainText(written)
  const reading = readPhone(text, chosen)
  const { number, country } = reading
  const isPlain = !number || (/^\+[^+]*$/.test(text) && toDigits(text) === number)
  return { ...reading, text: isPlain ? text : formatPhone(number, country) }
}
