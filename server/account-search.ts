/*
 * Decides whether an account matches a search, and puts accounts in order by name. isFound lets a
 * whole id through at once, then checks type and openness, and only then compares the criteria,
 * all of which must hold. Profile values come from getVisibleFields, so a search can't reveal a
 * private field by matching it.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { COUNTRIES_BY_CODE, type Place } from 'src/core/places/places'
import { REGIONS } from 'src/core/places/regions'
import { type RecordSource, getShownCompany, getVisibleFields, isOpenTo, seesAll } from './account-record'
import type { Account, ProfileField } from './accounts'

/**
 * A criterion that is absent or empty doesn't narrow the search.
 */
export type SearchQuery = Partial<
  Record<
    | 'query'
    | 'sort_order'
    | 'account_type'
    | 'country'
    | 'region'
    | 'city'
    | 'street'
    | 'postal_code'
    | 'first_name'
    | 'name'
    | 'spoken_languages'
    | 'departments',
    string
  >
>

/**
 * Words of the query may begin any word in these; the fields in EQUAL must match as a whole.
 */
const SEARCHED: ProfileField[] = ['name', 'first_name', 'city', 'position', 'keywords', 'phone', 'mobile_phone']
const EQUAL: ProfileField[] = ['city', 'street', 'postal_code', 'first_name', 'name']

const { Private, BusinessUser, Company, Department } = AccountType
/**
 * Guests are in no list, so only their whole id finds them.
 */
const TYPES: Record<string, AccountType[]> = {
  all: [Private, BusinessUser, Company, Department],
  business: [BusinessUser, Department],
  company: [Company],
  department: [Department],
}

/** Keys come from requests and profiles: "constructor" is none of a table's own. */
const lookUp = <T>(table: Readonly<Record<string, T>>, key = ''): T | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined

/**
 * Makes " wien" equal to "Wien"; a missing text counts as empty.
 */
const simplify = (text = '') => text.trim().toLowerCase()
const splitWords = (text = '') =>
  simplify(text)
    .split(/[\s,]+/)
    .filter(Boolean)

/** The app names a place, but keeps its code. */
const isPlace = (wanted: string, code: string | undefined, place: Place | undefined) =>
  [code, place?.name, place?.native_name].some(text => text && simplify(text) === simplify(wanted))

/** Decides on one account; reads only what the asking account may see. */
export function isFound(account: Account, search: SearchQuery, source: Pick<RecordSource, 'actor' | 'find'>): boolean {
  const { query = '', account_type = 'all', country, region, spoken_languages, departments } = search
  // Whoever knows the whole id was given it.
  if (query.trim() === account.id) return true
  // An unknown account_type matches nobody.
  if (!lookUp(TYPES, account_type)?.includes(account.type)) return false
  // Needed although fields are filtered below: names stay visible there, so a hidden account would
  // be found by name.
  if (!isOpenTo(source.actor, account) && !seesAll(source.actor, account, source.find)) return false

  const fields = getVisibleFields(account, source)
  const { companyName } = getShownCompany(account, source)
  const texts = [...SEARCHED.map(name => fields[name]), companyName ?? ''].flatMap(splitWords)
  const languages = splitWords(fields.spoken_languages)
  const wanted = splitWords(spoken_languages)
  // An empty query has no words, and every() is true for none. Of several languages or departments
  // one is enough: "DE,EN" becomes "de" and "en", and either will do.
  return (
    splitWords(query).every(word => texts.some(text => text.startsWith(word))) &&
    EQUAL.every(name => !search[name as 'city'] || simplify(search[name as 'city']) === simplify(fields[name])) &&
    (!country || isPlace(country, fields.country, lookUp(COUNTRIES_BY_CODE, fields.country))) &&
    (!region ||
      isPlace(
        region,
        fields.region,
        lookUp(REGIONS, fields.country)?.find(({ code }) => code === fields.region),
      )) &&
    (!wanted.length || wanted.some(language => languages.includes(language))) &&
    (!departments || (!!account.departmentId && splitWords(departments).includes(account.departmentId)))
  )
}

const getSortName = ({ details: { fields } }: Account) => `${fields.name ?? ''} ${fields.first_name ?? ''}`

export function sortByName(accounts: Account[], order = 'asc') {
  // Equal names are ordered by id, so that the order is the same each time and pages cut from it
  // neither repeat nor miss anybody.
  const sorted = accounts.toSorted((a, b) => getSortName(a).localeCompare(getSortName(b)) || (a.id < b.id ? -1 : 1))
  return order === 'desc' ? sorted.toReversed() : sorted
}
