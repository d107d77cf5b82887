/*
 * Checks which sections and values a contact's profile shows for different types of account. Each
 * row gives a partial contact and the steps expected of it.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { expect, it } from 'vitest'
import { getProfileSteps, type ProfileValues } from './profile-steps'

/**
 * Writes a step as its name followed by its fields, such as ['address', 'city=Kiel']. Without a
 * type in the row, the contact is a business user.
 */
const describeSteps = (profile: Partial<ProfileValues>) =>
  getProfileSteps({ id: '1', updatedAt: 0, accountType: AccountType.BusinessUser, ...profile }).map(
    ({ name, fields }) => [name, ...fields.map(field => `${field.name}=${String(field.value)}`)],
  )

// The empty keywords in the first row must not bring up a section. In the third, the position is
// given but has no place in a private person's profile.
it.each([
  [
    'only what there is',
    { firstName: 'Ruth', city: 'Kiel', keywords: [] },
    [
      ['general', 'firstName=Ruth'],
      ['address', 'city=Kiel'],
    ],
  ],
  [
    'numbers as they are dialled',
    { mobilePhone: '4943155', phone: '49431' },
    [['contact', 'mobilePhone=+4943155', 'phone=+49431']],
  ],
  [
    'the address of a private user only to those who may see it',
    { accountType: AccountType.Private, email: 'a@b.org', position: 'Head' },
    [['contact', 'email=a@b.org']],
  ],
  ['a guest like a person', { accountType: AccountType.Guest, name: 'Nora' }, [['general', 'name=Nora']]],
  [
    'the industry of a company',
    { accountType: AccountType.Company, name: 'Bay', economySector1Name: 'Hospital', imprint: 'x' },
    [
      ['general', 'name=Bay'],
      ['company_info', 'economySector1Name=Hospital'],
      ['additional_info', 'imprint=x'],
    ],
  ],
])('a profile shows %s', (_, profile, steps) => {
  // Compares order too, of the sections and of the fields within them.
  expect(describeSteps(profile)).toEqual(steps)
})
