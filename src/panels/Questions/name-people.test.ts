/*
 * Checks that two namesakes are told apart in brackets: the first by the company, the second, who
 * has no details to show, by the user ID in groups of four digits.
 */
import { expect, it } from 'vitest'
import type { Translate } from 'src/components/UI/use-translation'
import { AccountType } from 'src/core/accounts/account-types'
import { createNamer } from './name-people'

const hanna = (id: string, companyName?: string) => ({
  ...{ id, companyName, updatedAt: 0, accountType: AccountType.Private, firstName: 'Hanna', name: 'Weber' },
})

it('people of one name are told apart, also where nothing else is known of one of them', () => {
  const people = [hanna('1000000000000014', 'Seaside Clinic'), hanna('1000000000000022')]
  const name = createNamer(people, ((key: string) => key) as Translate, false)
  expect(name(people)).toBe('Hanna Weber (Seaside Clinic); Hanna Weber (1000 0000 0000 0022)')
})
