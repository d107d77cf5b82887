/*
 * Checks the company admin store by itself, with plain stubs for the session, the search and the
 * account editors. Before each test `south` is the active company and Emil's account is open in
 * it. The stubbed editors report unsaved changes at all times, so changing accounts normally has
 * to ask first.
 */
import { AccountType } from 'src/core/accounts/account-types'
import type { ShortContact } from 'src/storage/records'
import { beforeEach, expect, it, vi } from 'vitest'
import type { SessionStore } from '../session/session-store'
import { CompanyAdminStore } from './company-admin-store'

const contact = (id: string, more?: Partial<ShortContact>): ShortContact => ({
  id,
  updatedAt: 0,
  accountType: AccountType.Company,
  ...more,
})
const [north, south] = [contact('north'), contact('south')]
const [emil, fred] = ['emil', 'fred'].map(id => contact(id, { statuses: { companyCandidate: true } }))

const checkForChanges = vi.fn<() => Promise<void>>()
let store: CompanyAdminStore

beforeEach(() => {
  checkForChanges.mockReset().mockResolvedValue()
  const createEditor = () => ({ isChanged: true, editProfileStore: { oPart: { checkForChanges } }, destroy: vi.fn() })
  const session = { _root: {}, panelsStore: { showPanel: vi.fn() }, profiles: { createEditor } }
  store = new CompanyAdminStore(session as unknown as SessionStore, [north, south])
  const searchStore = { searchAllScopes: async () => undefined, cActiveScope: { cResults: [] }, destroy: vi.fn() }
  store.setActiveCompany({ company: south, searchStore: searchStore as never })
  store.openChildAccount(emil)
})

it('asks before what was typed in one account goes for the next, but not once it is approved', async () => {
  store.openChildAccount(fred)
  expect([store.oNextChildAccount, store.oActiveChildAccount?.userId]).toEqual([fred, 'emil'])
  store.setNextChildAccount(null)

  // Emil is a candidate, so saving approves him and raises `oShowConfirmedModal`. That flag keeps
  // `handleCompanyUpdated` from calling `checkForChanges`, and lets Fred's account open without a
  // question.
  await store.handleSaved()
  await store.handleCompanyUpdated('south')
  expect(checkForChanges).not.toHaveBeenCalled()
  store.openChildAccount(fred)
  expect([store.oNextChildAccount, store.oActiveChildAccount?.userId]).toEqual([null, 'fred'])
})

it('who no longer looks after a company no longer sees its people', () => {
  // Emil's account remembers that it was opened under `south`, so it outlives the loss of `north`
  // and closes with that of `south`.
  store.setCompanies([south])
  expect([store.oActiveCompany?.company, store.oActiveChildAccount?.userId]).toEqual([south, 'emil'])
  store.setCompanies([north])
  expect([store.oActiveCompany, store.oActiveChildAccount]).toEqual([null, null])
})
