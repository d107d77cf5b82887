import { inInterfaceLanguage, translateCountry } from 'src/core/places/country-names'
import { i18n } from 'src/core/language/i18n'
import { GUEST_ID_LENGTH, USER_ID_LENGTH } from 'src/core/accounts/user-id'
import type { SearchContact } from '../contacts/contacts-store'
import { type PostFilter, testPostFilters } from './post-filters'

/** User filters by name; languages are a list of codes. */
export type UserFilters = Readonly<Record<string, string | readonly string[] | undefined>>

const SECTOR_FIELDS = ['economySector1Name', 'economySector2Name', 'economySector3Name'] as const
const SEARCHABLE_CONTACT_FIELDS = [
  'id',
  'additionalAddress',
  'additionalInfo',
  'characteristics',
  'city',
  'countryName',
  'court',
  'email',
  ...SECTOR_FIELDS,
  'firstName',
  'homepage',
  'imprint',
  'keywords',
  'mobilePhone',
  'name',
  'phone',
  'position',
  'postalCode',
  'publicEmail',
  'registrationNumber',
  'regionName',
  'salutation',
  'street',
  'title',
  'localName',
] as const satisfies (keyof SearchContact)[]

const ID_LENGTHS = [USER_ID_LENGTH, GUEST_ID_LENGTH]

/** A phone number is found with and without its leading plus. */
export function getUniqWords(phrase: string): readonly string[] {
  const text = phrase.trim().toLowerCase()
  return [...new Set((/^\+\d{2,}$/.test(text) ? text.slice(1) : text).split(/\s+/).filter(Boolean))]
}

function getUserIdFromKeywords(words: readonly string[]): string | null {
  const [word = ''] = words
  return words.length === 1 && ID_LENGTHS.includes(word.length) && /^\d+$/.test(word) ? word : null
}

/** Servers name sectors by the words of their keys; forms show them in the user's language. */
const translateSector = (name?: string) =>
  (name && i18n.find(`economy_sectors.${name.trim().toLowerCase().replace(/\W+/g, '_')}`)) ?? ''

const simplify = (text: string) => text.trim().toLowerCase()
const asList = (value: string | readonly string[]) => (typeof value === 'string' ? [value] : value)

/**
 * In lower case, each word after a blank. Contacts are replaced when they change: their texts are made once, not with
 * each letter that somebody types.
 */
const getSearchTexts = inInterfaceLanguage(() => new WeakMap<SearchContact, string>())

export function getSearchText(contact: SearchContact): string {
  const searchTexts = getSearchTexts()
  let text = searchTexts.get(contact)
  if (text === undefined) {
    const words = SEARCHABLE_CONTACT_FIELDS.flatMap(name => contact[name] ?? [])
    // "Germany (Deutschland)" is found by either name, and by the one that is shown.
    const { countryName = '' } = contact
    const countries = [countryName.replace('(', ''), translateCountry(countryName)]
    const sectors = SECTOR_FIELDS.map(name => translateSector(contact[name]))
    text = ` ${[...words, ...countries, ...sectors].join(' ')}`.toLowerCase().replace(/[^\S ]/g, ' ')
    searchTexts.set(contact, text)
  }
  return text
}

function hasWordFrom(text: string, beginning: string): boolean {
  let at = text.indexOf(beginning)
  while (at > 0 && text[at - 1] !== ' ') at = text.indexOf(beginning, at + 1)
  return at > 0
}

/** One word that begins one part of the text is enough. */
const testWordsInText = (words: readonly string[], text: string) => words.some(word => hasWordFrom(text, word))

const testWordsInContact = (words: readonly string[], contact?: SearchContact) =>
  !words.length || (contact !== undefined && testWordsInText(words, getSearchText(contact)))

/** The accepted values of each field, simplified. */
type Accepted = readonly (readonly [field: keyof SearchContact, values: readonly string[]])[]

const toAccepted = (filters: UserFilters): Accepted =>
  Object.entries(filters).flatMap(([name, value]) =>
    value === undefined ? [] : [[name as keyof SearchContact, asList(value).map(simplify)]],
  )

function passes(contact: SearchContact, accepted: Accepted): boolean {
  return accepted.every(([field, values]) => {
    const own = contact[field] as string | readonly string[] | undefined
    if (!own) return false
    const isAccepted = (value: string) => values.includes(simplify(value))
    if (typeof own !== 'string') return own.some(isAccepted)
    return isAccepted(own) || (field === 'name' && isAccepted(contact.localName ?? ''))
  })
}

/**
 * In the order of the given map, which is the answer itself where nobody is left out. Thousands of contacts pass here with
 * each letter: nothing is made anew for each.
 */
export function getFilteredResults(
  contacts: ReadonlyMap<string, SearchContact>,
  words: readonly string[],
  filters: UserFilters,
  postFilters: readonly PostFilter[],
): ReadonlyMap<string, SearchContact> {
  const wantedId = getUserIdFromKeywords(words)
  const accepted = toAccepted(filters)
  if (!words.length && !accepted.length && !postFilters.length) return contacts
  const results = new Map<string, SearchContact>()
  for (const [id, contact] of contacts) {
    const isMeant = wantedId
      ? contact.id === wantedId
      : testWordsInContact(words, contact) ||
        testWordsInContact(words, contact.parentCompany) ||
        testWordsInContact(words, contact.parentDepartment)
    if (isMeant && passes(contact, accepted) && testPostFilters(contact, postFilters)) results.set(id, contact)
  }
  return results
}
