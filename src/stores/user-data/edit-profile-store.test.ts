/*
 * Runs the account form, the guarded e-mail and password changes and the account deletion against
 * a real test server, so that a test judges a save by the record read back. One server is started
 * for the whole run, and the modules are loaded once its address is set. open() signs an account
 * in, builds a session out of plain objects, solves a captcha and returns a loaded store. Faults
 * are arranged through server.control and cleared before each test. The accounts themselves are
 * not reset by the hooks, so what one test saves or deletes is there for the next, and the order
 * of the tests counts.
 */
import { readFileSync } from 'node:fs'
import { AccountType } from 'src/core/accounts/account-types'
import type { RemoteUser } from 'src/core/records/remote-records'
import { getGeneralSettings, type GeneralSettingsDocument } from 'src/storage/adapters/general-settings'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { PASSWORD, startTestServer, type TestServer } from '../../../server/test-client'
import type { SessionStore } from '../session/session-store'

/**
 * The change lock reads lockPassEmailChanges from these settings, so an edit of that entry can
 * alter the outcome of the lock test.
 */
const settings = new URL('../../../public/localSettings/general_settings.json', import.meta.url)
/**
 * The encoded text has 8 bytes, which is the size that the document test states for its files.
 */
const PDF = `data:application/pdf;base64,${Buffer.from('%PDF-1.4').toString('base64')}`

let server: TestServer
/** They read where the server is as soon as they are imported. */
const importModules = async () => ({
  ...(await import('./edit-profile-store')),
  ...(await import('../auth/anon-rl-store')),
  ...(await import('./guarded-changes')),
  ...(await import('./account-deletion')),
})
/**
 * Filled in beforeAll, so it can be used inside a test body but not in an it.each table, which is
 * evaluated while this is still undefined.
 */
let modules: Awaited<ReturnType<typeof importModules>>
/**
 * Shared by the sessions that open() builds: a call to it means that the user was signed out.
 */
const removeSession = vi.fn<(id: string) => Promise<void>>()

beforeAll(async () => {
  server = await startTestServer()
  // The address exists only once the server runs, and has to be set before the import below.
  vi.stubEnv('VITE_API', `${server.url}/api/`)
  modules = await importModules()
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await server.stop()
})
beforeEach(async () => {
  // The reset drops the recorded calls and the implementation alike, so the resolved promise is
  // set again. Without it, calls of an earlier test would fail the checks that nobody was signed
  // out.
  removeSession.mockReset().mockResolvedValue()
  // Arranged faults often cover more requests than their test makes; what is left over would hit
  // the next test.
  await server.control('DELETE answers')
})

/**
 * Reads a record as the holder of the token sees it. The answer can differ by reader: a stranger
 * gets null for a department that isn't approved.
 */
const read = async (id: string, token: string): Promise<RemoteUser> =>
  (await server.call('GET registered_accounts/profile', { token, query: { quorl_id: id } })).body.data

/** The form of `edited`, as it is open where `actor` is signed in. */
async function open(actor: string, edited = actor) {
  const token = await server.getToken(actor)
  // Holds just what the stores touch here. The cast to SessionStore silences the compiler, so a
  // store that starts using another member fails only when the test runs.
  const root = {
    settingsStore: {
      cPublicRestData: { type: 'Public', locale: 'en' },
      cInterfaceLanguage: 'en',
      oGeneralSettings: getGeneralSettings(JSON.parse(readFileSync(settings, 'utf8')) as GeneralSettingsDocument),
    },
    sessionsStore: { cActiveSession: null, removeSession },
    oUrlParserManagerStore: { oUrlAuthParserStore: null },
    publicDb: { Setting: { read: { single: async () => ({}) }, createUpdate: async () => undefined } },
  }
  const session = {
    _root: root,
    userId: server.idOf(actor),
    oToken: token,
    cPrivateRestData: { type: 'Private', locale: 'en', access: { token } },
    contactsStore: {
      getShortContact: async (id: string) => ({ id, updatedAt: 0, accountType: 'company' }),
      getRemoteContact: async ({ id, type }: RemoteUser) => ({ id, updatedAt: 0, accountType: type }),
    },
  } as unknown as SessionStore
  const anonRlStore = new modules.AnonRlStore(session._root)
  // Without this token getRatedAccess() returns null, and sendForm() gives false before it has
  // asked the server for anything.
  anonRlStore.setRlToken(await server.solveCaptcha())
  const readRecord = () => read(server.idOf(edited), token)
  const store = new modules.EditProfileStore(session, anonRlStore, readRecord)
  // Sets the uuid and the initial state that sendForm() needs. A failure is not thrown but shows
  // in hasFailed, and the documents may still be loading afterwards.
  await store.load()
  return { store, token, anonRlStore, readRecord }
}

/**
 * toEqual treats undefined like an absent key, so push_available is left out on both sides while a
 * change to another attribute still fails the comparison.
 */
const withoutMember = (record: RemoteUser) => ({ ...record.attributes, push_available: undefined })

/**
 * The rows don't end alike: a refused captcha can bring a new picture instead of an error, so
 * tests that share them have to accept either.
 */
const FAULTS = [
  ['no answer', { cut: true }],
  ['a refused captcha', { status: 404, body: { errors: { message: 'forms.errors.solve_captcha' } } }],
  ['a failing server', { status: 500, body: {} }],
] as const

describe('the form of an account', () => {
  it.each(['anna', 'clinic', 'radiology', 'dora.winter'])(
    'of %s, saved three times without a change, leaves the account as it was',
    async user => {
      const { store, readRecord } = await open(user)
      // Gives the lists some content first, since empty ones would survive a faulty conversion
      // unnoticed.
      store.submitFormValues({ keywords: ['heart', 'lungs'], spokenLanguages: ['DE', 'EN'] })
      expect([await store.sendForm(), store.firstError]).toEqual([true, null])
      const before = await readRecord()
      // Each round fills the form from the record and sends it back, so a value that is altered on
      // the way in or out shows up as a difference.
      for (let round = 0; round < 3; round++) {
        await store.load()
        expect([await store.sendForm(), store.firstError]).toEqual([true, null])
      }
      expect(withoutMember(await readRecord())).toEqual(withoutMember(before))
      // createPayload() removes the password from what is sent; a save that touched it would lock
      // the user out here.
      expect((await server.logIn(user)).status).toBe(200)
    },
  )

  it('a document that can’t be loaded stays; a removed one goes, with the department that was taken back', async () => {
    const { store, readRecord } = await open('dora.winter')
    // The server has no document with such an id, so createPayload() sends the content, name and
    // size instead of a mere id and name.
    const add = (name: string) => ({ id: name, name, size: 8, type: 'application/pdf', base64: PDF, previewImages: [] })
    store.submitFormValues({ certificationDocuments: [add('a.pdf'), add('b.pdf')] as never })
    await store.sendForm()
    const readNames = async () =>
      (await readRecord()).attributes.attachments!.value!.map(({ original_filename }) => original_filename).sort()
    expect(await readNames()).toEqual(['a.pdf', 'b.pdf'])

    await store.load()
    const { certificationDocuments, department } = store.formValues
    // The form gets no content for stored documents. They are then sent as id and name, which
    // keeps them; sending the empty content would overwrite them.
    expect(certificationDocuments.map(({ base64 }) => base64)).toEqual(['', ''])
    const kept = certificationDocuments.filter(({ name }) => name === 'b.pdf')
    // Since a.pdf is in the record but no longer in the form, it is sent with _destroy. The empty
    // department becomes the value '', which the server stores as null.
    store.submitFormValues({ certificationDocuments: kept, department: [] })
    expect(await store.sendForm()).toBe(true)
    expect([await readNames(), (await readRecord()).attributes.department_id?.value]).toEqual([['b.pdf'], null])
    // A later test opens this same account again, so the department is put back.
    store.submitFormValues({ department })
    await store.sendForm()
  })

  it('opens also while the disk refuses the company', async () => {
    const { store } = await open('dora.winter')
    const refuse = vi.fn().mockRejectedValue(new Error('disk full'))
    // open() has already loaded once with the working contacts; the second load is the one that
    // meets the refusal.
    Object.assign(store._session.contactsStore, { getShortContact: refuse })
    await store.load()
    expect([store.hasFailed, store.formValues.company]).toMatchObject([false, [{ id: server.idOf('clinic') }]])
    // Without this the test would also pass if the load never asked for the contact.
    expect(refuse).toHaveBeenCalled()
  })

  it('whoever takes over the company’s address has changed something, until they take it back', async () => {
    const { store } = await open('dora.winter')
    const address = 'used_company_address' as never
    expect(store.hasNewSwitches).toBe(false)
    store.addUseCompanyInfoSlug(address)
    expect(store.hasNewSwitches).toBe(true)
    store.removeUseCompanyInfoSlug(address)
    // The switches are compared with the record as sorted lists, so adding and removing the same
    // one counts as no change.
    expect(store.hasNewSwitches).toBe(false)
  })

  it('new settings publish nothing of an account that exists', async () => {
    const { store } = await open('anna')
    store.setFieldPrivacy('city', true)
    const before = store.privateFields
    // The type goes to null and back; the field locked above must stay locked through both steps,
    // or the next save would send it as public.
    store.setAccountType(null)
    store.setAccountType('private_user' as never)
    expect([store.privateFields, store.hasNewSwitches]).toEqual([before, true])
  })

  it('a refused token brings a new picture, and what was typed stays', async () => {
    const { store, anonRlStore } = await open('ben')
    // The store still holds the token from open(), so the request does go out and the refusal
    // comes from the server.
    await server.control('POST expire-rate-limits', {})
    store.submitFormValues({ firstName: 'Benjamin' })
    expect(await store.sendForm()).toBe(false)
    // Polled, because the new picture may arrive after sendForm() has returned.
    await expect.poll(() => anonRlStore.oRlCaptcha).not.toBeNull()
    expect([store.formValues.firstName, store.processing]).toEqual(['Benjamin', false])
  })

  it('who has closed the picture gets another with the next check that needs it', async () => {
    const { store, anonRlStore } = await open('anna')
    const { validateEmailUniqueAndExists, validateUniqueMobilePhone } = store._userDataValidatorStore
    // The second pass shows that closing the picture once doesn't keep later checks from bringing
    // it back.
    for (const check of [validateEmailUniqueAndExists(), validateUniqueMobilePhone()]) {
      anonRlStore.setRlToken(null)
      store.cancelCaptcha()
      expect(await check.validate('new@example.org')).toBe('forms.errors.solve_captcha')
      await expect.poll(() => anonRlStore.oRlCaptcha).not.toBeNull()
    }
  })

  it.each(FAULTS)('is not saved with %s, and says so', async (_, fault) => {
    const { store, readRecord, anonRlStore } = await open('anna')
    // The fault lies on the update alone. sendForm() still gets the fresh record first, so it is
    // the save itself that fails.
    await server.control('POST answer', { path: `/api/private_users/${store.uuid}`, ...fault, times: 9 })
    store.submitFormValues({ characteristics: 'Never stored' })
    expect([await store.sendForm(), store.processing]).toEqual([false, false])
    // After a refused captcha sendForm() returns before it adds errors, so the new picture is then
    // the only sign; the other faults leave an error.
    await expect.poll(() => store.firstError ?? anonRlStore.oRlCaptcha).not.toBeNull()
    expect((await readRecord()).attributes.characteristics?.value).toBeNull()
  })

  it('saves what was changed in two places, and approves no department that came up meanwhile', async () => {
    await server.control('POST approve', { account: 'emil.brandt' })
    // All three forms are opened before the first save, so none of them has seen what the others
    // will send.
    const [first, second] = [await open('emil.brandt'), await open('emil.brandt')]
    const admin = await open('clinic', 'emil.brandt')
    const department = { id: server.idOf('radiology'), updatedAt: 0, accountType: AccountType.Department }
    first.store.submitFormValues({ phone: '494011111', cwc: true, department: [department] })
    first.store.setFieldPrivacy('phone', true)
    second.store.submitFormValues({ position: 'Head of surgery' })
    admin.store.submitFormValues({ title: 'Dr.' })
    // Saved one after another: the second and third form still show the old phone, but as it
    // equals their initial value, the one in the fresh record has to win.
    for (const { store } of [first, second, admin]) expect(await store.sendForm()).toBe(true)

    const { phone, position, title, communication_with_consent } = (await first.readRecord()).attributes
    expect(phone).toEqual({ value: '494011111', private: true })
    expect([position?.value, title?.value, communication_with_consent?.value]).toEqual(['Head of surgery', 'Dr.', true])

    const stranger = await server.getToken('ben')
    const readShown = async () => (await read(server.idOf('emil.brandt'), stranger)).attributes.department_id?.value
    // The administrator saved last, yet the department was neither in that form nor in the record
    // it was filled from, so createPayload() left department_id out and nothing was approved.
    expect(await readShown()).toBeNull()
    await admin.store.load()
    // After the reload the form shows the department, so the same save now sends its id and
    // thereby approves it.
    expect([await admin.store.sendForm(), await readShown()]).toEqual([true, department.id])
  })

  it('a save that can’t learn what others have saved changes nothing, and says so', async () => {
    const { store, readRecord } = await open('anna')
    // fetchRecord is private, hence the cast. It gives null when the record could not be had, and
    // false when the account is gone.
    const fetched = vi.spyOn(store as unknown as { fetchRecord: () => Promise<false | null> }, 'fetchRecord')
    store.submitFormValues({ characteristics: 'Never stored' })
    fetched.mockResolvedValue(null)
    const told = async () => [await store.sendForm(), store.firstError?.message, store.isGone]
    expect(await told()).toEqual([false, 'flash.errors.no_connection', false])
    // The session from open() lacks this flag and so counts as offline; once it is true, the same
    // null is told as a fault instead of a lost connection.
    Object.assign(store._session, { oRegisteredToSocket: true })
    expect(await told()).toEqual([false, 'flash.errors.something_went_wrong', false])
    fetched.mockResolvedValue(false)
    expect([await store.sendForm(), store.isGone]).toEqual([false, true])
    expect((await readRecord()).attributes.characteristics?.value).toBeNull()
  })

  it('says that somebody else has changed the account, and only then', async () => {
    const [first, second] = [await open('dora.winter', 'emil.brandt'), await open('clinic', 'emil.brandt')]
    await second.store.checkForChanges()
    // An unchanged record, fetched anew, must not raise the warning.
    expect(second.store.isOutdated).toBe(false)
    first.store.submitFormValues({ phone: '494012345' })
    await first.store.sendForm()
    await second.store.checkForChanges()
    expect(second.store.isOutdated).toBe(true)
  })
})

describe('what opens an account', () => {
  it.each(FAULTS)('stays as it is with %s', async (_, fault) => {
    const { store } = await open('ben')
    const { changes } = store
    const fail = (path: string) =>
      server.control('POST answer', { path: `/api/registered_accounts/${path}`, ...fault, times: 9 })
    // Arranged together up front, as the test goes through all three requests in turn.
    await Promise.all(['change_own_email', 'change_password', 'confirm_email_change'].map(fail))
    const { email } = store

    changes.open(modules.GuardedField.Email)
    await changes.editOwnEmail({ email: 'ben@new.example', password: PASSWORD })
    // A refusal leaves the dialog open with its reason, and no address waits for a code.
    expect([changes.oField, changes.unconfirmedEmail, changes.oRefusal]).toEqual(['email', null, expect.anything()])
    // Set by hand, because the refused request above never led to this stage.
    changes.setUnconfirmedEmail('ben@new.example')
    await changes.sendEmailConfirmation('123456')
    // The address goes on waiting, so the code can be entered again, and the old one still counts.
    expect([changes.unconfirmedEmail, changes.oRefusal, store.email]).toEqual([
      'ben@new.example',
      expect.anything(),
      email,
    ])

    changes.open(modules.GuardedField.Password)
    await changes.editPassword({ current_password: PASSWORD, password: 'Another-Harbour-1' })
    expect([changes.oField, changes.oRefusal]).toEqual(['password', expect.anything()])
  })

  it('a dialog that waits for its answer stays until that has come: else nobody hears of a refusal', async () => {
    const { store } = await open('anna')
    const { changes, deletion } = store
    changes.open(modules.GuardedField.Password)
    // Not awaited, so that close() below runs while the answer is still out.
    const changing = changes.editPassword({ current_password: 'wrong one', password: 'Another-Harbour-1' })
    changes.close()
    await changing
    expect([changes.oField, changes.oRefusal?.message]).toEqual(['password', 'forms.errors.wrong_password'])
    // With the answer there, the same call does close the dialog.
    changes.close()
    expect(changes.oField).toBeNull()

    await deletion.start()
    await deletion.confirm('')
    // The deletion keeps the same rule: cancel() has no effect until the answer has come.
    const deleting = deletion.enterPassword('wrong one')
    deletion.cancel()
    expect(deletion.oStep).toBe('Password')
    await deleting
    deletion.cancel()
    expect(deletion.oStep).toBeNull()
  })

  it('too many wrong passwords close the dialog; the record tells of the lock on the next visit', async () => {
    // The lock is stored with the account and outlasts this test, so it uses an account that no
    // other test here opens.
    const { store } = await open('clara')
    store.changes.open(modules.GuardedField.Password)
    for (let round = 0; round < 3; round++)
      await store.changes.editPassword({ current_password: 'wrong one', password: 'Another-Harbour-1' })
    // The dialog closes through the store's reaction to the lock, which spares it only while an
    // address waits to be confirmed.
    expect([store.lock.isLocked, store.changes.oField]).toEqual([true, null])
    store.destroy()
    // A new store knows nothing of the attempts; it learns of the lock from the date in the record
    // when the form is filled.
    const { store: later } = await open('clara')
    expect(later.lock.isLocked).toBe(true)
    later.destroy()
  })

  it('an administrator changes the address of the member, not the own one', async () => {
    const { store, token } = await open('clinic', 'radiology')
    await store.changes.editUserEmail({ email: 'xray@clinic.example', password: PASSWORD })
    const readEmail = async (user: string) => (await read(server.idOf(user), token)).attributes.email?.value
    // The last value is the administrator's own address, which would have changed if the request
    // had gone to whoever is signed in.
    expect([store.email, await readEmail('radiology'), await readEmail('clinic')]).toEqual([
      'xray@clinic.example',
      'xray@clinic.example',
      'clinic@example.org',
    ])
  })
})

describe('the end of an account', () => {
  // Who ends an own account is asked for the password; an administrator who ends a department is
  // asked about its members instead.
  it.each([
    ['anna', 'anna', ['Confirm', 'Password']],
    ['clinic', 'clinic', ['Confirm', 'Company', 'Password']],
    ['clinic', 'radiology', ['Confirm', 'Department']],
  ])('where %s deletes %s, these are the questions: %j', async (actor, edited, expected) => {
    const { deletion } = (await open(actor, edited)).store
    const steps = []
    await deletion.start()
    steps.push(deletion.oStep)
    await deletion.confirm('')
    steps.push(deletion.oStep)
    // Only the second row comes to this step, which needs goOn() to reach the password.
    if (deletion.oStep === 'Company') {
      await deletion.goOn()
      steps.push(deletion.oStep)
    }
    expect(steps).toEqual(expected)
    // Each row stops at its last question, so the accounts are still there for the tests below.
    expect(removeSession).not.toHaveBeenCalled()
  })

  it('a count that fails is no “nobody”: nothing is asked and nothing deleted', async () => {
    const { store, readRecord } = await open('clinic', 'radiology')
    const path = `/api/departments/${store.uuid}/assigned_users_count`
    await server.control('POST answer', { path, status: 500, body: {} })
    await store.deletion.start()
    // Taken for zero, the failed count would let a department with members be deleted without
    // asking about them.
    expect([store.deletion.oStep, store.deletion.oRefusal]).toEqual([null, expect.anything()])
    expect((await readRecord()).id).toBe(store.quorlId)
  })

  it.each(FAULTS.filter(([name]) => name !== 'a refused captcha'))('does not come with %s', async (_, fault) => {
    const { store } = await open('ben')
    await server.control('POST answer', { path: `/api/registered_accounts/${store.quorlId}/nullify`, ...fault })
    await store.deletion.start()
    await store.deletion.confirm('')
    await store.deletion.enterPassword(PASSWORD)
    // The step stays at the password, so the user can try again, and the session is kept because
    // the account still exists.
    expect([store.deletion.oStep, store.deletion.oRefusal]).toEqual(['Password', expect.anything()])
    expect(removeSession).not.toHaveBeenCalled()
  })

  // Ends two accounts that earlier tests open, so it has to run after them.
  it('an administrator says what becomes of the people, and stays signed in; the own end signs out', async () => {
    const { store } = await open('clinic', 'radiology')
    await store.deletion.start()
    await store.deletion.confirm('closed')
    await store.deletion.chooseForMembers(modules.DeletionAction.CompanyReassign)
    expect([store.deletion.oStep, removeSession.mock.calls]).toEqual(['Done', []])

    const own = (await open('ben')).store
    await own.deletion.start()
    await own.deletion.confirm('')
    await own.deletion.enterPassword('wrong password')
    expect([own.deletion.oStep, own.deletion.oRefusal?.message]).toEqual(['Password', 'forms.errors.wrong_password'])
    expect(own._session.deletionAnswer).toBeNull() // else nobody is told of a later sign-out
    await own.deletion.enterPassword(PASSWORD)
    // The administrator's part made no call, so the first one recorded belongs to the deletion of
    // the own account.
    expect(removeSession.mock.calls[0][0]).toBe(own._session.userId)
  })
})
