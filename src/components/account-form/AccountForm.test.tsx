/*
 * Renders the account form against a real register store and drives it through the document as a
 * user would. `show` builds a small root around `fields` and `link`, takes the register store from
 * a new `AuthStore`, lets the test prepare that store, and renders last. What the form starts from
 * must therefore be set before `show` or in its `prepare`. What changes while the form is open
 * goes through the observables `links` and `calls`, or through the store itself. Labels and
 * options are looked up by their text keys.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { RestApi } from 'src/api/rest-api'
import { UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { UploadMimeType } from 'src/core/media/uploaded-file'
import type { UserFields } from 'src/storage/adapters/general-settings'
import { AuthStore } from 'src/stores/auth/auth-store'
import type { RegisterStore } from 'src/stores/auth/register-store'
import type { RootStore } from 'src/stores/root-store'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AuthStoreContext, RootContext } from '../contexts'
import { AccountForm } from './AccountForm'

/**
 * The settings of one field as the server gives them. With `editable` false the field can still be
 * filled, but its lock button is disabled.
 */
const access = (required: boolean, editable = true) => ({ required, editable, private: false })

/**
 * Read by `show` when it builds the root, so a test changes these before it calls `show`.
 */
let fields: Partial<Record<AccountType, UserFields>>
/**
 * The link that is there from the start. A later one has to be put into `links`, because `show`
 * has copied this value by then.
 */
let link: { oValues: Record<string, string>; cHaveEntityInfo: boolean } | null
let store: RegisterStore
let links: { oUrlAuthParserStore: typeof link }
let calls: { cHasIncomingCall: boolean }

// Built anew for each test, so a test may replace `fields` or add an account type to it without
// touching the next one.
beforeEach(() => {
  link = null
  fields = {
    [AccountType.Private]: {
      first_name: access(true, false),
      email: access(false),
      title: access(false),
      country: access(true),
      region: access(true),
    },
    [AccountType.Company]: {
      economy_sector_1: access(true),
      economy_sector_2: access(true),
      economy_sector_3: access(false),
    },
  }
})
afterEach(cleanup)

/**
 * `prepare` runs after the type is set and before the first render. Values it submits to the store
 * are thus already there when the form works out its start values.
 */
async function show(type: AccountType, prepare?: () => void) {
  // With `deep: false` the link object itself is not observed: a test has to assign a whole new
  // link for the form to notice.
  links = observable({ oUrlComParserStore: null, oUrlAuthParserStore: link }, {}, { deep: false })
  calls = observable({ cHasIncomingCall: false })
  const root = {
    sessionsCallsStore: calls,
    settingsStore: { oGeneralSettings: { usersFields: fields, maxCompanyAdminsAmount: 6 }, cInterfaceLanguage: 'en' },
    sessionsStore: { cActiveSession: null },
    oUrlParserManagerStore: links,
  } as unknown as RootStore
  const auth = new AuthStore(root)
  store = await auth.registerStore.use()
  const { economicSectorsStore, _userDataValidatorStore } = store
  // Healthcare has one industry below it, and industry has none. Level 3 stays without entries, so
  // nothing can be chosen there.
  economicSectorsStore.setList([
    { id: 1, key: 'healthcare', level: 1, parent_sector_id: null },
    { id: 2, key: 'industry', level: 1, parent_sector_id: null },
    { id: 3, key: 'pharmacy', level: 2, parent_sector_id: 1 },
  ])
  _userDataValidatorStore._anonRlStore.setRlToken('token')
  runInAction(() => store.setAccountType(type))
  // Submitting ends here: the form's own path up to `sendForm` runs, and no account is sent.
  vi.spyOn(store, 'sendForm').mockResolvedValue()
  prepare?.()
  render(
    <RootContext value={root}>
      <AuthStoreContext value={auth}>
        <AccountForm store={store} onOpenChange={() => undefined} />
      </AuthStoreContext>
    </RootContext>,
  )
}

/**
 * Matches the beginning of the label, so that `forms.labels.first_name_label` also finds the
 * required field, whose label ends in ` *`. The dots are escaped to stand for themselves. `getBy`
 * throws if two labels share the beginning.
 */
const input = (label: string) => screen.getByLabelText<HTMLInputElement>(new RegExp(`^${label.replaceAll('.', '\\.')}`))
/**
 * The list opens on `mousedown`, so a click alone would not bring up its options.
 */
const choose = (label: string, option: string) => {
  fireEvent.mouseDown(input(label))
  fireEvent.click(screen.getByRole('option', { name: option }))
}
/**
 * Optional fields stand inside an element whose class contains `extra`. The part is matched
 * because CSS modules may add to the name.
 */
const isOptional = (element: Element) => element.closest('[class*=extra]') !== null

it('the server’s settings say what has to be filled, and whose lock can be switched', async () => {
  await show(AccountType.Private)
  const [name, title] = [input('forms.labels.first_name_label'), input('forms.labels.title')]
  // `first_name` is set as required and `title` as optional, hence false and true.
  expect([isOptional(name), isOptional(title)]).toEqual([false, true])
  expect(screen.getByLabelText('forms.labels.first_name_label *')).toBe(name)
  // The lock is the button beside the input. It is disabled for the name, which has `editable`
  // false, and free for the title.
  const locks = [name, title].map(field => field.parentElement!.querySelector('button')!.disabled)
  expect(locks).toEqual([true, false])
  // The password is asked for although the settings above do not mention it.
  expect(screen.queryByLabelText(/forms\.labels\.password/)).not.toBeNull()

  // An optional field may stay empty, but what is typed into it has to be valid: one letter is too
  // short for a title and holds back the sending.
  fireEvent.change(title, { target: { value: 'x' } })
  fireEvent.click(screen.getByText('buttons.create_account'))
  await waitFor(() => expect(screen.getByText('forms.errors.title_short')).toBeTruthy())
  expect(store.sendForm).not.toHaveBeenCalled()
})

it.each([
  [
    'come once it can: no company could be registered without',
    [{ id: 1, key: 'healthcare', level: 1 as const, parent_sector_id: null }],
  ],
  ['are asked for until it has answered, also that there are none', []],
])('industries that the back end could not name %s', async (_name, data) => {
  // The spy outlives a single row of the table, so its calls are cleared before they are counted.
  // The first request fails, and those after it succeed with the row's data.
  const fetched = vi
    .spyOn(RestApi, 'getEconomicSectors')
    .mockClear()
    .mockResolvedValueOnce({ success: false, errors: [] })
    .mockResolvedValue({ success: true, code: 200, data, errors: [] })
  // Intervals alone are faked: the repeated request waits for one, while other timers and promises
  // go on as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  // Takes away the industries that `show` has set, since the form is to start without a list.
  await show(AccountType.Company, () => store.economicSectorsStore.setList([]))
  // Lets the answer to the first request arrive, which comes through promises and not through the
  // faked clock.
  await act(async () => undefined)
  // One request has been made on opening. Its failure leaves the list empty.
  expect([fetched.mock.calls.length, store.economicSectorsStore.list]).toEqual([1, []])
  await act(async () => vi.advanceTimersByTime(60_000))
  expect(store.economicSectorsStore.list).toEqual(data)
  // After a successful answer a further minute brings no third request. In the second row the
  // answer is an empty list, so being empty must not be taken for not having been answered.
  await act(async () => vi.advanceTimersByTime(60_000))
  expect(fetched).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})

it('without settings for a type there is nothing to fill', async () => {
  // Replaces the whole object, so that no entry is left for the type shown.
  fields = {}
  await show(AccountType.Private)
  expect(document.querySelectorAll('[data-field]')).toHaveLength(0)
})

it('whoever comes back from the code finds all that was typed, but for the password', async () => {
  await show(AccountType.Private, () => {
    // Both values are handed to the store, yet the password field has to come up empty.
    store.submitFormValues({ firstName: 'Nora', password: 'Quiet-Harbour-77' })
    store.setSubmitted(true)
  })
  expect(['first_name_label', 'password'].map(label => input(`forms.labels.${label}`).value)).toEqual(['Nora', ''])
})

it('another type empties the form, but for what a link has brought', async () => {
  // `fn` is the link's name for the first name. The link is set before `show`, so it already
  // counts for the start values.
  link = { oValues: { fn: 'Nora' }, cHaveEntityInfo: false }
  await show(AccountType.Private)
  expect(input('forms.labels.first_name_label').value).toBe('Nora')
  fireEvent.change(input('forms.labels.title'), { target: { value: 'Dr' } })
  // Going to another type and back resets the form twice. The name returns because the link still
  // provides it, while the title was only typed and is gone.
  choose('forms.labels.account_type', 'forms.options.account_type_company')
  choose('forms.labels.account_type', 'forms.options.account_type_private')
  expect([input('forms.labels.first_name_label').value, input('forms.labels.title').value]).toEqual(['Nora', ''])
})

it('a link that comes while somebody types fills what is empty, and has others ask before they write', async () => {
  await show(AccountType.Private)
  fireEvent.change(input('forms.labels.first_name_label'), { target: { value: 'Nora' } })
  // Looks the switch up at each call, so that its state after the link has come is read from the
  // current document.
  const asks = () => screen.getByRole<HTMLInputElement>('switch', { name: /communication_with_consent/ }).checked
  expect(asks()).toBe(false)
  const oValues = { fn: 'Eleonora', ln: 'Lund', em: 'nora@example.org' }
  act(() => {
    // A new object is assigned, as the link's own properties are not observed.
    runInAction(() => (links.oUrlAuthParserStore = { oValues, cHaveEntityInfo: true }))
  })
  const [name, email] = ['first_name_label', 'private_email'].map(label => input(`forms.labels.${label}`).value)
  // The typed `Nora` wins over the link's `Eleonora`, the empty address is filled, and
  // `cHaveEntityInfo` has turned the consent switch on.
  expect([name, email, asks()]).toEqual(['Nora', 'nora@example.org', true])
})

it('another industry leaves nothing below it, and one lock is that of all levels', async () => {
  await show(AccountType.Company)
  const levels = () => [1, 2, 3].map(level => input(`forms.labels.economy_sector_${level}`))
  // A level can be used once the one above it has a value, so at first level 1 alone is open.
  expect(levels().map(({ disabled }) => disabled)).toEqual([false, true, true])
  choose('forms.labels.economy_sector_1', 'economy_sectors.healthcare')
  await waitFor(() => expect(levels()[1].disabled).toBe(false))
  choose('forms.labels.economy_sector_2', 'economy_sectors.pharmacy')
  expect(levels()[1].value).toBe('economy_sectors.pharmacy')
  choose('forms.labels.economy_sector_1', 'economy_sectors.industry')
  // Pharmacy has healthcare, id 1, as its parent and does not belong under industry, id 2. Level 2
  // is therefore emptied, not kept with a value that its list lacks.
  await waitFor(() => expect(levels()[1].value).toBe(''))

  // One click on the lock in the first level's line makes all three levels private together.
  fireEvent.click(levels()[0].closest('[class*=line]')!.querySelector('button')!)
  expect(store.privateFields).toEqual(['economySector1', 'economySector2', 'economySector3'])
})

const CLINIC = { id: '1000000000000014', updatedAt: 0, accountType: AccountType.Company, name: 'Clinic' }

/** The company as its profile tells it: the street stays private. */
function chooseCompany() {
  // Two cases are needed: a value that can be shown, and a private street whose value is null. The
  // form names the street `streetNumber`.
  const attributes = {
    city: { value: 'Hamburg', private: false },
    street: { value: null, private: true },
    country: { value: 'DE', private: false },
    keywords: { value: 'ct,mrt', private: false },
  }
  // The request is replaced and the profile is set by hand below, so the moment at which the
  // company's values arrive is the test's to choose.
  vi.spyOn(store.companyProfile, 'openProfile').mockResolvedValue()
  store.submitFormValues({ company: [CLINIC] })
  const profile = { id: CLINIC.id, type: AccountType.Company, attributes }
  store.companyProfile.setData({ failed: false, profile, contact: CLINIC } as never)
}

it('the company’s address takes the place of the own one, which comes back as it was typed', async () => {
  fields[AccountType.BusinessUser] = { city: access(true), street: access(false), company_id: access(true) }
  await show(AccountType.BusinessUser, chooseCompany)
  const city = () => input('forms.labels.city_label')
  // Chosen before rendering, the company's address applies from the start: the required city moves
  // among the optional fields, shows Hamburg and cannot be edited.
  expect([isOptional(city()), city().value, city().disabled]).toEqual([true, 'Hamburg', true])
  expect(input('forms.labels.street_number').value).toBe('content.labels.private_field')
  expect([store.isHiddenByCompany('streetNumber'), store.isHiddenByCompany('city')]).toEqual([true, false])

  // Each press switches between the two addresses: the own one, still empty, then Hamburg again,
  // then the own one with the typed Kiel.
  const press = () => fireEvent.click(screen.getByLabelText('headers.content.use_company_address'))
  press()
  expect([city().value, city().disabled]).toEqual(['', false])
  fireEvent.change(city(), { target: { value: 'Kiel' } })
  press()
  expect(city().value).toBe('Hamburg')
  press()
  expect([city().value, input('forms.labels.street_number').value]).toEqual(['Kiel', ''])
})

it('while the company’s values are on their way nobody types what they would hide', async () => {
  fields[AccountType.BusinessUser] = { city: access(true), company_id: access(true) }
  await show(AccountType.BusinessUser, () => {
    // The request resolves but no profile is set, which keeps the form in the state of waiting.
    vi.spyOn(store.companyProfile, 'openProfile').mockResolvedValue()
    store.submitFormValues({ company: [CLINIC] })
    store.addUseCompanyInfoSlug(UseCompanyInfoSlug.Address)
  })
  expect(input('forms.labels.city_label').disabled).toBe(true)
  // Without the company's address there is nothing to wait for, and the field opens at once.
  fireEvent.click(screen.getByLabelText('headers.content.use_company_address'))
  expect(input('forms.labels.city_label').disabled).toBe(false)
})

it('nothing of an address that a company’s has covered is left for the next registration', async () => {
  fields[AccountType.BusinessUser] = { city: access(true), company_id: access(true) }
  await show(AccountType.BusinessUser)
  fireEvent.change(input('forms.labels.city_label'), { target: { value: 'Kiel' } })
  // Here the company is chosen while the form is open, after Kiel was typed, so the typed city is
  // covered and not lost.
  act(chooseCompany)
  expect(input('forms.labels.city_label').value).toBe('Hamburg')
  // Reset and new type are separate `act` calls, so the form draws and runs its effects in
  // between, as it would between two actions of a user.
  act(() => store.reset())
  act(() => store.setAccountType(AccountType.BusinessUser))
  expect(store.formValues.city).toBe('')
})

it('an industry that is missing behind the fold opens it', async () => {
  const names = ['name', 'username', 'password', 'email', 'economy_sector_1', 'economy_sector_2']
  fields[AccountType.Department] = Object.fromEntries(names.map(name => [name, access(true)]))
  await show(AccountType.Department)
  // Level 2 is required but left empty. Submitting has to open the fold, or the user would not see
  // what is missing.
  choose('forms.labels.economy_sector_1', 'economy_sectors.healthcare')
  const fold = screen.getByText('buttons.advanced')
  expect(fold.getAttribute('aria-expanded')).toBe('false')
  fireEvent.click(screen.getByText('buttons.create_account'))
  await waitFor(() => expect(fold.getAttribute('aria-expanded')).toBe('true'))
})

it('who hides among colleagues is told what that means, each time anew', async () => {
  fields[AccountType.BusinessUser] = { privacy: access(true) }
  await show(AccountType.BusinessUser)
  const privacy = () => input('forms.labels.privacy').value
  fireEvent.mouseDown(input('forms.labels.privacy'))
  // The choice that speaks of a department is not offered in this set-up.
  expect(screen.queryByRole('option', { name: 'modal.only_for_users_in_my_department' })).toBeNull()
  fireEvent.click(screen.getByRole('option', { name: 'modal.for_all_compamy_users' }))
  // `getByText` throws if the warning is missing, so this line is a check without `expect`.
  screen.getByText('headers.dialogs.org_member_select_warn_member')
  fireEvent.click(screen.getByLabelText('buttons.cancel'))
  expect(privacy()).toBe('modal.public')
  choose('forms.labels.privacy', 'modal.for_all_compamy_users')
  fireEvent.click(screen.getByLabelText('buttons.ok'))
  expect([privacy(), screen.queryByRole('dialog')]).toEqual(['modal.for_all_compamy_users', null])

  // Having confirmed once does not count for later: going public and hiding again brings the
  // warning back, and cancelling it returns to public.
  choose('forms.labels.privacy', 'modal.public')
  choose('forms.labels.privacy', 'modal.for_all_compamy_users')
  screen.getByText('headers.dialogs.org_member_select_warn_member')
  fireEvent.click(screen.getByLabelText('buttons.cancel'))
  expect(privacy()).toBe('modal.public')
})

it('whoever registers here leaves nothing that the browser would offer to the next one', async () => {
  await show(AccountType.Private)
  const fields = document.querySelectorAll('input:is([type=text], [type=email], [type=tel])')
  // Makes sure that inputs were found at all, as the next check would also pass for an empty list.
  expect(fields.length).toBeGreaterThan(2)
  // An input without the attribute gives null, which differs from `off` and fails the check too.
  expect(Array.from(fields, field => field.getAttribute('autocomplete')).filter(value => value !== 'off')).toEqual([])
})

it('whoever reads a document over the whole window sees that somebody calls', async () => {
  fields[AccountType.Company] = { attachments: access(false) }
  const page = { id: 'page', src: 'data:,', width: 8, height: 8 }
  const certificate = { id: 'certificate', name: 'stored.pdf', size: 8, base64: 'data:,', previewImages: [page] }
  await show(AccountType.Company, () =>
    store.submitFormValues({ certificationDocuments: [{ ...certificate, type: UploadMimeType.ApplicationPdf }] }),
  )
  // The reader is a dialog named after the file, which tells it from other dialogs.
  const isRead = () => screen.queryByRole('dialog', { name: 'stored.pdf' }) !== null
  fireEvent.click(screen.getAllByRole('button', { name: /buttons.view/ })[0])
  expect(isRead()).toBe(true)
  // The call starts while the document is open, and the reader has to give way by itself, without
  // being closed by the user.
  act(() => runInAction(() => void (calls.cHasIncomingCall = true)))
  expect(isRead()).toBe(false)
})
