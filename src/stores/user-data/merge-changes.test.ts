/*
 * Plays through the three-way merge of an account: the state a form was filled with, the form as
 * it stands now, and what others have saved since. Each test builds these three with `state`,
 * merges them and compares the outcome. The table covers single fields; the tests after it cover
 * lists whose items are merged one by one, and the switches for the company's data.
 */
import { UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { expect, it } from 'vitest'
import { getDefaultFormValues, type UserFormValues } from './form-values'
import { type AccountState, mergeChanges } from './merge-changes'

const { Address, AdditionalInfo } = UseCompanyInfoSlug

/**
 * Defaults fill whatever a case leaves out, so two states differ just where the case says so.
 * `more` replaces whole members, such as the sets of switches.
 */
const state = (values: object = {}, more: Partial<AccountState> = {}): AccountState => ({
  formValues: { ...getDefaultFormValues(), ...values } as UserFormValues,
  privateFields: [],
  connectionIds: {},
  useCompanyInfoFields: new Set(),
  useCompanyInfoSlugs: new Set(),
  ...more,
})
/**
 * The random date makes two entries with one id unequal, as after a later save; what matters here
 * is the id.
 */
const people = (...ids: string[]) => ids.map(id => ({ id, updatedAt: Math.random(), accountType: AccountType.Private }))

// After the title come the values at first, the changes in the form, the changes of others, and
// the result. If both have changed a field, the form wins: Kiel became Bonn here and Ulm there, so
// Bonn stays.
it.each<[string, object, object, object, object]>([
  ['two fields', { city: 'Kiel', phone: '1' }, { city: 'Bonn' }, { phone: '2' }, { city: 'Bonn', phone: '2' }],
  ['the same field', { city: 'Kiel' }, { city: 'Bonn' }, { city: 'Ulm' }, { city: 'Bonn' }],
  ['an emptied field', { title: 'Dr.' }, { title: '' }, { phone: '2' }, { title: '', phone: '2' }],
  ['a list', { keywords: ['ct'] }, {}, { keywords: ['ct', 'mr'] }, { keywords: ['ct', 'mr'] }],
  ['a switch', { cwc: false }, { city: 'Bonn' }, { cwc: true }, { city: 'Bonn', cwc: true }],
  // A region of another country would be nonsense.
  [
    'a country and a region',
    { country: 'DE', region: 'BE' },
    { country: 'AT', region: '' },
    { region: 'HH' },
    { country: 'AT', region: '' },
  ],
])('%s, changed in two places', (_, before, now, newer, expected) => {
  // Both later states are laid over the first, so a row names its changes only.
  const merged = mergeChanges(state(before), state({ ...before, ...now }), state({ ...before, ...newer }))
  expect(merged.formValues).toEqual(state(expected).formValues)
})

it('people, documents and locks come and go one by one', () => {
  const create = (admins: string[], documents: string[], locks: string[]) =>
    state(
      { admins: people(...admins), certificationDocuments: people(...documents) },
      { privateFields: locks as never },
    )
  // Administrators: b was removed here and c elsewhere, so both go; e was added elsewhere and d
  // here, which gives a, e, d. Newer items come first, own additions last.
  const merged = mergeChanges(
    create(['a', 'b', 'c'], ['1', '2'], ['city', 'phone']),
    create(['a', 'c', 'd'], ['1', '2', '3'], ['phone', 'title']),
    create(['a', 'b', 'e'], ['2', '4'], ['city', 'phone', 'region']),
  )
  const { admins, certificationDocuments } = merged.formValues
  const ids = [admins, certificationDocuments].map(items => items.map(({ id }) => id))
  expect([...ids, merged.privateFields]).toEqual([
    ['a', 'e', 'd'],
    ['2', '4', '3'],
    ['phone', 'region', 'title'],
  ])
})

it('what was typed counts where the company’s values aren’t shown, whatever the switches say', () => {
  // The switches are on in all three states, but `useCompanyInfoFields` is empty: no company value
  // is on show, so Bonn counts as typed.
  const switches = { useCompanyInfoSlugs: new Set([Address, AdditionalInfo]) }
  const merged = mergeChanges(
    state({ city: 'Kiel' }, switches),
    state({ city: 'Bonn', homePage: 'https://example.org' }, switches),
    state({ city: 'Kiel', phone: '2' }, switches),
  )
  expect(merged.formValues).toMatchObject({ city: 'Bonn', homePage: 'https://example.org', phone: '2' })
})

it('what is taken over from the company follows whoever has switched it', () => {
  const shown = new Set(['city', 'homePage'] as const)
  // Others have switched the address off, so it stays off, and the city is theirs: Ulm. The Bonn
  // in the form came from the company and is no change. The additional information was switched on
  // here and stays on, with the one field of it that is shown.
  const merged = mergeChanges(
    state({ city: 'Kiel' }, { useCompanyInfoSlugs: new Set([Address]) }),
    // The form shows the company's city, which has moved meanwhile.
    state({ city: 'Bonn' }, { useCompanyInfoSlugs: new Set([Address, AdditionalInfo]), useCompanyInfoFields: shown }),
    state({ city: 'Ulm' }, { connectionIds: { economySector1: '7' } }),
  )
  expect(merged).toMatchObject({
    formValues: { city: 'Ulm' },
    useCompanyInfoSlugs: new Set([AdditionalInfo]),
    useCompanyInfoFields: new Set(['homePage']),
    connectionIds: { economySector1: '7' },
  })
})
