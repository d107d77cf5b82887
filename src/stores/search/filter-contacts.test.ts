/*
 * Checks the search in three stages that a contact has to pass together: the words of the phrase,
 * the user filters and the post filters. Most cases run against one small set of people through
 * `find`, which joins the names that are left in the order of the map. The country and sector
 * tests use a map of their own and switch the interface language.
 */
import { describe, expect, it } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { i18n } from 'src/core/language/i18n'
import type { SearchContact } from '../contacts/contacts-store'
import { getFilteredResults, getUniqWords, type UserFilters } from './filter-contacts'
import { PostFilter } from './post-filters'

const { Accounts, Guests, UnreadMessages, All, CommunicationBlocked, CommunicationRequest } = PostFilter

const make = (name: string, fields: Partial<SearchContact> = {}): SearchContact => ({
  id: name,
  name,
  updatedAt: 0,
  accountType: AccountType.Private,
  ...fields,
})

const clinic = make('Lindenhof', { city: 'Kiel', homepage: 'lindenhof.example' })
const PEOPLE = [
  make('Adler', { firstName: 'Ben', city: ' Wien ', country: 'AT', spokenLanguages: ['DE', 'EN'] }),
  make('Berg', { id: '3100000000000006', phone: '49221555', keywords: ['Heart surgery', 'lungs'] }),
  make('Conrad', { additionalInfo: 'knows 3100000000000006', city: 'Wiener Neustadt', country: 'AT' }),
  make('Dorn', { localName: 'Doctor  Blue', spokenLanguages: ['fr'], statuses: { unreadCount: 2 } }),
  make('Ebert', { parentCompany: clinic, statuses: { unreadCount: 0 } }),
  make('Falk', { parentDepartment: make('Radiology', { position: 'Second\nfloor' }) }),
  make('Gast', { accountType: AccountType.Guest, statuses: { unreadCount: 1 } }),
  make('Horn', { statuses: { blocked: true, unreadCount: 0 } }),
  make('Iven', { statuses: { comRequest: true, unreadCount: 3 } }),
  make('Jung', { statuses: { blocked: true, comRequest: true, unreadCount: 0 } }),
]
const contacts = new Map(PEOPLE.map(person => [person.id, person]))
/**
 * Expectations cut names out of this text with `replace`, so they depend on the order of `PEOPLE`,
 * such as Jung coming right after Iven.
 */
const EVERYBODY = PEOPLE.map(({ name }) => name).join(' ')

const find = (phrase: string, filters: UserFilters = {}, postFilters: PostFilter[] = []) =>
  [...getFilteredResults(contacts, getUniqWords(phrase), filters, postFilters).values()]
    .map(({ name }) => name)
    .join(' ')

it.each([
  ['', []],
  ['  Anna  anna\tBERG ', ['anna', 'berg']],
  [' +4930 ', ['4930']],
  ['+4', ['+4']],
  ['+49 30', ['+49', '30']],
])('the phrase %j holds the words %j', (phrase, words) => {
  // The plus is dropped only if the whole phrase is a plus and at least two digits: '+4' is too
  // short, and '+49 30' has a blank.
  expect(getUniqWords(phrase)).toEqual(words)
})

it('a country is found by the name that is shown, in English and by its own', () => {
  const anna = new Map([['anna', make('Anna', { countryName: 'Germany (Deutschland)' })]])
  const finds = (word: string) => getFilteredResults(anna, [word], {}, []).size
  // The opening bracket is taken out of the search text, so 'deutsch' stands at the beginning of a
  // word.
  expect(['germ', 'deutsch', 'alman'].map(finds)).toEqual([1, 1, 0])
  i18n.changeLanguage('tr')
  // The same contact object now gives another text, because the made texts are kept separately for
  // each interface language.
  expect(['germ', 'deutsch', 'alman'].map(finds)).toEqual([1, 1, 1])
  // The language is shared state; the following tests expect English again.
  i18n.changeLanguage('en')
})

it('a practice is found by its sector as the forms call it, and as its server does', () => {
  const clara = new Map([['clara', make('Clara', { economySector3Name: 'Dental practice' })]])
  const finds = (word: string) => getFilteredResults(clara, [word], {}, []).size
  // The name 'Dental practice' becomes the key `dental_practice`, under which the shown text is
  // looked up.
  i18n.setTexts('de', { economy_sectors: { dental_practice: 'Zahnarztpraxis' } })
  i18n.changeLanguage('de')
  expect(['dental', 'zahn', 'haus'].map(finds)).toEqual([1, 1, 0])
  i18n.changeLanguage('en')
})

describe('by words', () => {
  it.each([
    ['', EVERYBODY],
    ['be', 'Adler Berg'],
    ['erg', ''],
    ['sur', 'Berg'],
    ['+49221', 'Berg'],
    ['nobody falk', 'Falk'],
    ['blue', 'Dorn'],
    ['linden', 'Ebert'],
    ['kiel', 'Ebert'],
    ['floor', 'Falk'],
    ['3100000000000006', 'Berg'],
    ['3100000000000007', ''],
    ['310000000000000', 'Berg Conrad'],
  ])('%j finds %j', (phrase, names) => {
    // Words count only from their beginning: 'be' finds Ben and Berg, but 'erg' finds nobody. A
    // single word of 16 digits is taken as an id, so Conrad, who only mentions Berg's id, is left
    // out; with 15 digits it is an ordinary word and finds both.
    expect(find(phrase)).toBe(names)
  })
})

describe('by filters', () => {
  it.each<[UserFilters, string]>([
    [{ city: 'wien' }, 'Adler'],
    [{ country: 'AT' }, 'Adler Conrad'],
    [{ country: 'AT', city: 'Berlin' }, ''],
    [{ spokenLanguages: ['FR', 'en'] }, 'Adler Dorn'],
    [{ name: 'doctor  blue' }, 'Dorn'],
    [{ name: 'dorn' }, 'Dorn'],
    [{ city: undefined }, EVERYBODY],
  ])('%j leaves %j', (filters, names) => {
    // Filters compare whole values after trimming and lowering: 'wien' accepts ' Wien ' but not
    // 'Wiener Neustadt'. All fields must fit, while one of several languages is enough.
    expect(find('', filters)).toBe(names)
  })
})

describe('an active post filter leaves its kind out', () => {
  // Jung is both blocked and requesting. Alone, either filter removes him; together with `All` he
  // stays until both are active.
  it.each<[PostFilter[], string]>([
    [[Accounts], 'Gast'],
    [[Guests], EVERYBODY.replace('Gast ', '')],
    [[Accounts, Guests], ''],
    [[CommunicationBlocked], EVERYBODY.replace(' Horn', '').replace(' Jung', '')],
    [[CommunicationRequest], EVERYBODY.replace(' Iven Jung', '')],
    [[All], 'Horn Iven Jung'],
    [[All, CommunicationBlocked], 'Iven Jung'],
    [[All, CommunicationRequest], 'Horn Jung'],
    [[All, CommunicationBlocked, CommunicationRequest], ''],
    [[All, UnreadMessages], 'Iven'],
  ])('%j leaves %j', (postFilters, names) => {
    expect(find('', {}, postFilters)).toBe(names)
  })
})
