import { GUEST_ID_LENGTH, USER_ID_LENGTH } from 'src/core/user-id'
import type { SearchContact } from '../contacts/contacts-store'
import { type PostFilter, testPostFilters } from './post-filters'

/** User filters by name; languages are a list of codes. */
export type UserFilters = Readonly<Record<string, string | readonly string[] | undefined>>

export const SEARCHABLE_CONTACT_FIELDS = [
  'id',
  'additionalAddress',
  'additionalInfo',
  'characteristics',
  'city',
  'countryName',
  'court',
  'email',
  'economySector1Name',
  'economySector2Name',
  'economySector3Name',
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

export function getUserIdFromKeywords(words: readonly string[]): string | null {
  const [word = ''] = words
  return words.length === 1 && ID_LENGTHS.includes(word.length) && /^\d+$/.test(word) ? word : null
}

const simplify = (text: string) => text.trim().toLowerCase()
const asList = (value: string | readonly string[]) => (typeof value === 'string' ? [value] : value)

/** Each word of the text with one blank before it, so that the beginnings of words are found in one pass. */
const toSearchText = (text: string) => ` ${text.toLowerCase().split(/\s+/).join(' ')}`

/** Contacts are replaced when they change: their texts are made once, not with each letter that somebody types. */
const searchTexts = new WeakMap<SearchContact, string>()

function getSearchText(contact: SearchContact): string {
  let text = searchTexts.get(contact)
  if (text === undefined) {
    text = toSearchText(SEARCHABLE_CONTACT_FIELDS.flatMap(name => contact[name] ?? []).join(' '))
    searchTexts.set(contact, text)
  }
  return text
}

const testWordsInText = (words: readonly string[], text: string) => words.some(word => text.includes(` ${word}`))

/** One word that begins one part of the text is enough. */
export const testWordsInValue = (words: readonly string[], value: string) => testWordsInText(words, toSearchText(value))

export const testWordsInContact = (words: readonly string[], contact: SearchContact) =>
  !words.length || testWordsInText(words, getSearchText(contact))

export function testFilters(contact: SearchContact, filters: UserFilters): boolean {
  return Object.entries(filters).every(([name, wanted]) => {
    if (wanted === undefined) return true
    const own = contact[name as keyof SearchContact] as string | readonly string[] | undefined
    if (!own) return false
    const values = name === 'name' && contact.localName ? [...asList(own), contact.localName] : asList(own)
    const accepted = asList(wanted).map(simplify)
    return values.some(value => accepted.includes(simplify(value)))
  })
}

/** In the order of the given map. */
export function getFilteredResults(
  contacts: ReadonlyMap<string, SearchContact>,
  words: readonly string[],
  filters: UserFilters,
  postFilters: readonly PostFilter[],
): ReadonlyMap<string, SearchContact> {
  const id = getUserIdFromKeywords(words)
  const hasWords = (contact: SearchContact) =>
    id
      ? contact.id === id
      : [contact, contact.parentCompany, contact.parentDepartment].some(
          record => record && testWordsInContact(words, record),
        )
  const isResult = (contact: SearchContact) =>
    hasWords(contact) && testFilters(contact, filters) && testPostFilters(contact, postFilters)
  return new Map([...contacts].filter(([, contact]) => isResult(contact)))
}
