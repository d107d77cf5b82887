/*
 * Takes the sessions store through sign-in, sign-out, restart and the loss of an account, on a
 * test device with a server. `device.start()` gives a new root over what the one before has saved,
 * so tests that restart assign `root` anew, and the helpers read it when they are called. A result
 * is looked at from several sides: sessions in memory, saved logins, databases, and whether the
 * server still takes a token. For a saved login, null means that the user is signed out but
 * remembered, and undefined that nothing is left. What happens after a method has returned is
 * polled.
 */
import { describe, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { appDebug, DebugSection } from 'src/core/base/debug'
import { Environment } from 'src/core/environment/environment'
import { ErrorQueue } from 'src/core/failures/error-queues'
import { PanelId } from 'src/core/base/panel-id'
import { DatabaseService } from 'src/storage/database-service'
import { AppFiles } from 'src/storage/files-api'
import { MediaService } from 'src/storage/media-service'
import type { RootStore } from './root-store'
import { PublicSettingKey } from './settings/public-settings'
import { startBeforeEach, type TestDevice } from './test-device'
import { AppUpdateType } from './updates-store'

let device: TestDevice
let root: RootStore
startBeforeEach('shell', (...started) => ([device, root] = started))

/**
 * The ids come in the order in which the sessions were added, as a `Map` keeps it; tests that
 * don't care about the order sort them.
 */
const signedIn = () => [...root.sessionsStore.oSessions.values()].map(session => session.userId)
const told = () => [...root.notificationsStore.errors.values()].flat().map(({ message }) => message)
/** Why somebody was signed out. */
const reasons = () => told().filter(message => /account_deleted|session_ended/.test(message))
/**
 * Asks the server directly and not through the app, so a refused token sets off none of the app's
 * own reactions.
 */
const isAccepted = async (token: string) =>
  (await device.server.call('GET registered_accounts/me', { token })).status === 200

/** Opens their databases and tells whether anything of them was left. */
const isAnythingLeft = async (userId: string) => {
  // Work still going on could otherwise delete or write after the look. Opening makes empty
  // databases where there are none, so the setting written by `signInAndStore` is the evidence,
  // not the mere existence of a database. `destroy(false)` closes them and keeps the data, so
  // looking changes nothing.
  await device.settle()
  const db = await DatabaseService.openPrivateDb(userId)
  const settings = await db.Setting.read.all()
  await db.destroy(false)
  return settings.has('UserDarkTheme')
}
const signInAndStore = async (username: string) => {
  const session = await device.signIn(root, username)
  await session.db.Setting.createUpdate('UserDarkTheme', true)
  return session.userId
}
const deleteElsewhere = (account: string) => device.server.control('POST delete-account', { account })

describe('signing out', () => {
  it('makes the next latest login active; after the last one the sign-in form opens, and no menu covers it', async () => {
    const now = Date.now()
    // The login times differ from the order of signing in. clara signs in last and is active, but
    // after her comes ben, whose login is one second old, and then anna with three seconds.
    const anna = await device.signIn(root, 'anna', { loginTime: now - 3000 })
    const ben = await device.signIn(root, 'ben', { loginTime: now - 1000 })
    const clara = await device.signIn(root, 'clara', { loginTime: now - 2000 })
    expect([root.sessionsStore.cActiveSession, root.oAuthStore]).toEqual([clara, null])

    root.openMainMenu()
    const left = []
    // The row after each removal holds who is active then and whether the menu is still open. The
    // menu survives the first two changes and closes with the last session, where it would lie
    // over the sign-in form.
    for (const session of [clara, ben, anna]) {
      await root.sessionsStore.removeSession(session.userId)
      left.push([root.sessionsStore.cActiveSession, root.oMainMenu])
    }
    expect(left).toEqual([
      [ben, true],
      [anna, true],
      [null, false],
    ])
    expect(root.notificationsStore.firstError).toBeNull()
    expect(root.oAuthStore).toBeTruthy()
    expect([...device.openDatabases]).toEqual([])

    // `removeSession` does not wait for the server to hear of the logout, hence the polling.
    await expect.poll(() => isAccepted(anna.oToken)).toBe(false)
    // A new start must find no saved login to restore.
    root = await device.start()
    expect(signedIn()).toEqual([])
    expect(root.oAuthStore).toBeTruthy()
  })

  it('and in again at once leaves one session with working databases', async () => {
    const first = await device.signIn(root, 'anna')
    const login = await device.logIn('anna')
    const { createSession, removeSession, oSessions } = root.sessionsStore
    // Not awaited: the two sign-ins begin while the first session is still being taken down. They
    // have to wait for it, or the removal would close the databases which the new session has just
    // opened. Both calls bring the same login and both succeed, but one session comes of it.
    const removal = removeSession(first.userId)
    expect(await Promise.all([createSession(login), createSession(login), removal])).toEqual([true, true, undefined])
    // `oSessions` was taken out of the store before the removal and still holds the first session,
    // while the store has a new map by now. A reference to the map is therefore a snapshot and has
    // to be read again after a change.
    expect(oSessions.get(first.userId)).toBe(first)

    const second = root.sessionsStore.cActiveSession!
    expect(signedIn()).toEqual([first.userId])
    expect(second).not.toBe(first)
    await vi.waitUntil(() => second.oRegisteredToSocket, 5000)
    await second.db.Setting.createUpdate('DarkTheme', true)
    expect((await second.db.Setting.read.all()).get('DarkTheme')).toBe(true)
    // One session has two databases open. More would mean that those of the first had stayed open.
    expect(device.openDatabases.size).toBe(2)
    expect(await isAccepted(second.oToken)).toBe(true)
  })

  it('ends the invitation of who has left, not the one that somebody follows meanwhile, nor that of a colleague', async () => {
    const [ben, anna] = [await device.signIn(root, 'ben'), await device.signIn(root, 'anna')]
    const links = ['colleague', 'own', 'next'].map(() => ({ destroy: vi.fn<() => void>() }))
    // Puts an object with nothing but `destroy` where the store of the followed link is, so that
    // its calls can be counted.
    const follow = (link: object) => Object.assign(root.oUrlParserManagerStore, { oUrlComParserStore: link })
    follow(links[0])
    await root.sessionsStore.removeSession(ben.userId)
    follow(links[1])
    const closeDatabases = anna.db.destroy.bind(anna.db)
    // Swaps the link in the middle of the removal, as if somebody had followed a new one while the
    // databases were closing. The sign-out must by then have ended the old link, and must leave
    // the new one alone. The original `destroy` was bound beforehand, as calling it through
    // `anna.db` here would run into this spy again.
    vi.spyOn(anna.db, 'destroy').mockImplementation(async deleteData => {
      follow(links[2])
      await closeDatabases(deleteData)
    })
    await root.sessionsStore.removeSession(anna.userId)
    expect(links.map(({ destroy }) => destroy.mock.calls.length)).toEqual([0, 1, 0])
    follow(links[0]) // the real ones end with the app
  })

  it('goes to its end though a store fails', async () => {
    const session = await device.signIn(root, 'anna')
    const ended = vi.fn<() => void>()
    // `END_ORDER` has `contactsStore` in the first place and `chatStore` in the ninth, so the
    // failure comes before the store whose end is checked. The databases must be closed and the
    // saved login forgotten all the same.
    Object.assign(session, {
      contactsStore: { destroy: () => Promise.reject(new Error('contacts')) },
      chatStore: { destroy: ended, oUnreadMessages: [] },
    })
    await root.sessionsStore.removeSession(session.userId)
    expect(ended).toHaveBeenCalledOnce()
    expect([...device.openDatabases]).toEqual([])
    expect(await device.readSavedToken(session.userId)).toBeNull()
  })

  it('deletes what a guest has stored, and who has deleted the account; keeps what a user has', async () => {
    const sessions = [
      await device.signIn(root, 'anna'),
      await device.signInGuest(root, 'Max'),
      Object.assign(await device.signIn(root, 'ben'), { wasDeleted: true }),
    ]
    // An entry in `localStorage` for each of the three users, outside their databases, shows
    // whether the deletion reaches there too.
    const archives = Object.fromEntries(sessions.map(({ userId }) => [userId, []]))
    localStorage.setItem('PacsServers', JSON.stringify({ value: archives }))
    // The three removals run at the same time. Each result tells whether the setting and the
    // `localStorage` entry have survived: both for the user, neither for the guest and the deleted
    // account. `destroy(true)` then clears away what was opened for the look.
    const kept = sessions.map(async ({ userId, db }) => {
      await db.Setting.createUpdate('UserDarkTheme', true)
      await root.sessionsStore.removeSession(userId)
      const again = await DatabaseService.openPrivateDb(userId)
      const settings = await again.Setting.read.all()
      await again.destroy(true)
      return [settings.has('UserDarkTheme'), localStorage.getItem('PacsServers')!.includes(userId)]
    })
    expect(await Promise.all(kept)).toEqual([
      [true, true],
      [false, false],
      [false, false],
    ])
  })

  it('by the server deletes what was stored when the account was deleted on another device, and only then', async () => {
    const [dora, anna] = [await signInAndStore('dora.winter'), await signInAndStore('anna')]
    // Two ways of being signed out by the server side by side: this account is deleted, while anna
    // is merely logged out by the message below. Both lose their session, but the stored data go
    // in the first case alone.
    await deleteElsewhere('dora.winter')
    await device.server.control('POST emit', { type: 'c:li', payload: { userId: anna } })
    await expect.poll(signedIn).toEqual([])
    expect([await isAnythingLeft(dora), await isAnythingLeft(anna)]).toEqual([false, true])
    expect(await device.readSavedToken(dora)).toBeUndefined()
    expect(reasons().sort()).toEqual(['flash.errors.account_deleted', 'flash.errors.session_ended'])
  })

  it('leaves nothing for ever: an account deleted while the app was closed is forgotten at the next start', async () => {
    const [signedOut, signedInStill, anna] = [
      await signInAndStore('new.terms'),
      await signInAndStore('clinic'),
      await signInAndStore('anna'),
    ]
    await root.sessionsStore.removeSession(signedOut)
    await root.sessionsStore.removeSession(anna)
    // Without a socket the app can't hear of the deletions below, and has to find them out at the
    // next start.
    root.socketApi.disconnect()
    for (const account of ['new.terms', 'clinic']) await deleteElsewhere(account)
    root = await device.start()
    // The user had signed out before, so a null was left in the saved logins. That remainder is
    // what lets the next start ask about the account, and it goes once the account is known to be
    // deleted.
    await expect.poll(() => device.readSavedToken(signedOut)).toBeUndefined()
    expect(await Promise.all([signedOut, signedInStill, anna].map(isAnythingLeft))).toEqual([false, false, true])
    // One notice for two deleted accounts: who had signed out already is told nothing.
    expect(reasons()).toEqual(['flash.errors.account_deleted'])
  })

  it('finishes what was broken off: first the data go, then the saved login, then it is told', async () => {
    await device.server.control('POST approve', { account: 'emil.brandt' })
    const id = await signInAndStore('emil.brandt')
    const seen: unknown[] = []
    // Looks at the state in the moment of the deletion: nobody has been told yet, and the saved
    // login is null but still there. The returned text reports a failure, where an empty string
    // means success.
    device.deleteUserDir.mockImplementation(async () => {
      seen.push([reasons(), await device.readSavedToken(id)])
      return 'A file is in use'
    })
    await deleteElsewhere('emil.brandt')
    await expect.poll(reasons).toEqual(['flash.errors.account_deleted'])
    expect(seen).toEqual([[[], null]])
    // The null stays because the folder could not be deleted. It is the reminder by which the next
    // start takes the deletion up again; removed too early, the data would stay for ever.
    expect(await device.readSavedToken(id)).toBeNull()

    device.deleteUserDir.mockClear().mockResolvedValue('')
    root = await device.start()
    await expect.poll(() => device.readSavedToken(id)).toBeUndefined()
    expect(device.deleteUserDir).toHaveBeenCalledOnce()
  })

  it('of a guest is finished at the next start where a database could not be deleted', async () => {
    const { userId, db } = await device.signInGuest(root, 'Max')
    await db.Setting.createUpdate('UserDarkTheme', true)
    // The database itself refuses to be deleted, so after the sign-out the guest's data are still
    // there, and the next start has to clear them away.
    vi.spyOn(db.db, 'delete').mockRejectedValue(new Error('locked'))
    // On phones, the folder goes with what lies in it.
    device.deleteUserDir.mockImplementationOnce(async () => {
      AppFiles.cleanOldGuests(userId)
      return ''
    })
    await root.sessionsStore.removeSession(userId)
    root = await device.start()
    await expect.poll(() => AppFiles.getDirContent()).toEqual([])
    expect(await isAnythingLeft(userId)).toBe(false)
  })

  it('takes the files of a message that was being written', async () => {
    const session = await device.signIn(root, 'anna')
    await vi.waitUntil(() => session.communicationStore.oIsInitialized, 5000)
    // One file belongs to the unfinished message, and the sign-out must delete this one, once.
    vi.spyOn(session.db.files, 'getEditorFileNames').mockResolvedValue(['finding'])
    const deletion = vi.spyOn(session.db.files, 'deleteEditorFile').mockResolvedValue()
    await root.sessionsStore.removeSession(session.userId)
    expect(deletion).toHaveBeenCalledExactlyOnceWith('finding')
  })

  it('comes to its end before an update that waited for it ends the app', async () => {
    const guest = await device.signInGuest(root, 'Max')
    const left: number[] = []
    // Notes how many databases are open at the moment when the app would be ended. Zero shows that
    // the sign-out was complete by then.
    const quitAndInstall = async () => void left.push(device.openDatabases.size)
    Object.assign(root, { desktopApi: { ...root.desktopApi, quitAndInstall } })
    root.updatesStore.setUpdate({ type: AppUpdateType.Silent, version: '99.0.0' })
    root.updatesStore.handleDesktopUpdateDownloaded()
    // The way to the update loads code on demand. Without this wait the list below would be empty
    // merely because nothing had run yet, and not because the signed-in guest holds the update
    // back.
    await vi.dynamicImportSettled()
    expect(left).toEqual([])
    await root.sessionsStore.removeSession(guest.userId)
    await expect.poll(() => left).toEqual([0])
  })

  it('of everybody comes to its end before an update that waited for the first of them ends the app', async () => {
    await device.signIn(root, 'ben')
    await device.signInGuest(root, 'Max')
    const left: unknown[] = []
    // Records the sessions as well as the databases. An update let loose by the first removal
    // would find the other session still there, and the pair would not be [0, 0].
    const quitAndInstall = async () => void left.push([device.openDatabases.size, root.sessionsStore.oSessions.size])
    Object.assign(root, { desktopApi: { ...root.desktopApi, quitAndInstall } })
    root.updatesStore.setUpdate({ type: AppUpdateType.Silent, version: '99.0.0' })
    root.updatesStore.handleDesktopUpdateDownloaded()
    await vi.dynamicImportSettled()
    await root.sessionsStore.removeAllSessions()
    await expect.poll(() => left).toEqual([[0, 0]])
  })

  it('forgets at the next start what a guest has stored who simply closed the app', async () => {
    const { userId, db } = await device.signInGuest(root, 'Max')
    await db.Setting.createUpdate('UserDarkTheme', true)
    // Starting again without a sign-out is like closing the app: the guest's folder is still
    // there. It has to go, while that of the guest who enters right after the start must stay,
    // though both are cleaned up and created at about the same time.
    root = await device.start()
    const next = await device.signInGuest(root, 'Nora')
    await next.db.Setting.createUpdate('UserDarkTheme', true)
    await expect.poll(async () => (await AppFiles.getDirContent()).map(({ name }) => name)).toEqual([next.userId])
    expect(await isAnythingLeft(userId)).toBe(false)
    expect((await next.db.Setting.read.all()).has('UserDarkTheme')).toBe(true)
  })

  it('forgets the other guests of earlier runs, too, where the data of one cannot be deleted', async () => {
    const stuck = await device.signInGuest(root, 'Olga')
    await device.signInGuest(root, 'Paul')
    // The first deletion of the new start fails and the next ones work. So one folder is left, and
    // the failure must not keep the second guest's from being deleted.
    const deletion = vi.spyOn(DatabaseService, 'deletePrivateDb').mockRejectedValueOnce(new Error('A file is in use'))
    root = await device.start()
    await expect.poll(async () => (await AppFiles.getDirContent()).map(({ name }) => name)).toEqual([stuck.userId])
    deletion.mockRestore()
  })

  it('waits for the answer to the wish to delete the account, which the sign-out may overtake', async () => {
    const session = await device.signIn(root, 'anna')
    await session.db.Setting.createUpdate('UserDarkTheme', true)
    let answer!: () => void
    // The answer is held back until the test calls `answer`, and `wasDeleted` is set no sooner
    // than that. A sign-out that did not wait for `deletionAnswer` would see an account that still
    // exists and would keep its data.
    session.deletionAnswer = new Promise<void>(resolve => (answer = resolve)).then(() => (session.wasDeleted = true))
    const removal = root.sessionsStore.removeSession(session.userId)
    // A whole sign-in gives the removal ample time to end too early, if it were going to.
    await device.signIn(root, 'ben') // until then it could have ended
    answer()
    await removal
    const again = await DatabaseService.openPrivateDb(session.userId)
    const settings = await again.Setting.read.all()
    await again.destroy(true)
    expect(settings.has('UserDarkTheme')).toBe(false)
  })

  it('is done for a user whom the server logs out, who is told so; others stay', async () => {
    const anna = await device.signIn(root, 'anna')
    const ben = await device.signIn(root, 'ben')
    await device.server.control('POST emit', { type: 'c:li', payload: { userId: anna.userId } })
    await expect.poll(() => signedIn()).toEqual([ben.userId])
    // The name is part of the notice because somebody else is still signed in and has to know whom
    // it is about. The last one to leave gets the message without a name, as the next test shows.
    const notice = { message: 'flash.errors.other_session_ended', options: { name: 'Anna Lindner' } }
    await expect.poll(() => root.notificationsStore.errors.get(ErrorQueue.Modal)).toContainEqual(notice)
  })

  it('takes away what names people before the next one signs in; why it ended stays, without a name', async () => {
    const anna = await device.signIn(root, 'anna')
    const ben = await device.signIn(root, 'ben')
    const waits = { message: 'flash.errors.message_waits_for_room', options: { name: 'Weber, Hanna' } }
    // The same text goes out as an error and as a flash warning, so that more than one kind of
    // notice has to be emptied.
    BaseStore.emitError(waits)
    BaseStore.emitWarning({ ...waits, flash: true })
    await device.server.control('POST emit', { type: 'c:li', payload: { userId: anna.userId } })
    await expect.poll(told).toContain('flash.errors.other_session_ended')
    await device.server.control('POST emit', { type: 'c:li', payload: { userId: ben.userId } })
    await expect.poll(signedIn).toEqual([])
    await device.settle()
    // Gone are both notices with a patient's or colleague's name, and also the one that named anna
    // when she was logged out. What is left is the reason for the last sign-out, with empty
    // options.
    expect([...root.notificationsStore.errors.values()].flat()).toEqual([
      { message: 'flash.errors.session_ended', options: {} },
    ])
  })

  it('empties the debug views, also of what they are just reading', async () => {
    const session = await device.signIn(root, 'anna')
    root.toggleDebugger()
    // The debug store is not there at once after the switch, so it has to be waited for.
    const debug = await vi.waitUntil(() => root.debugStore)
    debug.toggleCollectedDataType(DebugSection.ApiRequests)
    await session.updateUserData()
    await debug.updatePrivateDatabaseState()
    // Makes sure that there is something to empty; without it the last check would pass on views
    // that had been empty from the start.
    expect([debug.apiRequests.length, Object.keys(debug.privateDatabaseState!).length]).not.toContain(0)
    // Still reading when the removal begins. Its late result must not fill the view again, and it
    // may fail because its database is closed meanwhile, which is why the rejection is swallowed
    // below.
    const reading = debug.updatePrivateDatabaseState()
    await root.sessionsStore.removeSession(session.userId)
    await reading.catch(() => undefined)
    expect([debug.apiRequests, debug.privateDatabaseState ?? {}]).toEqual([[], {}])
  })
})

describe('a new login', () => {
  it('ends when the databases can not be opened', async () => {
    const login = await device.logIn('anna')
    vi.spyOn(DatabaseService, 'openPrivateDb').mockRejectedValueOnce(new Error('disk full'))
    // The error reaches the caller, but the server has already given out a token for this login.
    // That one has to be ended there, since nothing in the app holds it any more.
    await expect(root.sessionsStore.createSession(login)).rejects.toThrow('disk full')
    await expect.poll(() => isAccepted(login.token)).toBe(false)
  })

  it('of somebody who is signed in replaces the old one', async () => {
    const session = await device.signIn(root, 'anna')
    const { oToken: old } = session
    const login = await device.logIn('anna')
    expect(await root.sessionsStore.createSession(login)).toBe(true)
    await expect.poll(() => isAccepted(old)).toBe(false)
    // The session object is the same as before and has merely changed its token. That differs from
    // signing out and in again, where a new session is made.
    expect([root.sessionsStore.cActiveSession, session.oToken]).toEqual([session, login.token])
    expect(await session.updateUserData()).toBe(true)
    await expect.poll(() => device.readSavedToken(session.userId)).toBe(login.token)
  })

  it.each([
    ['before its session starts', 0],
    ['while its session starts', 1],
  ])('that nobody waits for any more %s ends, and opens nothing', async (_, questions) => {
    const login = await device.logIn('anna')
    let asked = 0
    // Says yes as often as `questions` tells, then no. With 0 the first question is refused,
    // before the session starts; with 1 the first passes and the second, asked while it starts, is
    // refused.
    const isWanted = () => asked++ < questions
    expect(await root.sessionsStore.createSession({ ...login, isWanted })).toBe(false)
    expect([signedIn(), [...device.openDatabases], !!root.oAuthStore]).toEqual([[], [], true])
    await expect.poll(() => isAccepted(login.token)).toBe(false)
  })

  it('stays when an older saved one turns out to be refused', async () => {
    const { userId, oToken: token } = await device.signIn(root, 'anna')
    // `true` ends the sessions here but keeps the saved logins, as before a restart, so the old
    // token can be restored below.
    await root.sessionsStore.removeAllSessions(true)
    const login = await device.logIn('anna')
    await device.answer('registered_accounts/me', 401)
    const { createSession } = root.sessionsStore
    const restored = createSession({ userId, token, restoration: true })
    // The restoration is called first and gets the prepared 401; the new login follows and
    // succeeds. What the refusal sets off must not hit the newer session or its saved token.
    expect(await Promise.all([restored, createSession(login)])).toEqual([false, true])
    await root.sessionsStore.removeSession(userId, false, {}) // after all that was to be done for this user
    expect(signedIn()).toEqual([userId])
    await expect.poll(() => device.readSavedToken(userId)).toBe(login.token)
  })
})

describe('the form beside somebody’s window', () => {
  const follow = async (params: object) => {
    const { token } = await device.server.control('POST invitation', params)
    root.oUrlParserManagerStore.restart(`quorl-prod://?params=${token}`)
    // A function instead of the store itself, so that the caller reads whichever one the root has
    // at that time.
    return () => root.oUrlParserManagerStore
  }

  it('closes with the change to somebody else', async () => {
    const anna = await device.signIn(root, 'anna')
    await device.signIn(root, 'ben')
    root.openAuth()
    const form = root.oAuthStore
    // Choosing who is already active is no change, so the form stays. The choice of anna below is
    // one, and closes it.
    root.sessionsStore.setActiveSessionId(root.sessionsStore.oActiveSessionId)
    expect(root.oAuthStore).toBe(form)
    root.sessionsStore.setActiveSessionId(anna.userId)
    expect(root.oAuthStore).toBeNull()
  })

  it('waits in the header when a page has opened a link to the registration; who presses one sees the form', async () => {
    const { panelsStore, openExternalUrl } = await device.signIn(root, 'anna')
    // Counts panels that are visible and those whose showing has been requested, so that the check
    // does not depend on the layout having caught up.
    const isShown = () =>
      [...panelsStore.oVisiblePanels, ...(panelsStore.oRecalculateRequest?.panels ?? [])].includes(PanelId.Auth)
    const signUp = { t: 'au', a: 'register' }
    await follow(signUp)
    await expect.poll(() => root.oAuthStore?.oAuthMode).toBe('Register')
    expect([panelsStore.cAvailablePanels.includes(PanelId.Auth), isShown()]).toEqual([true, false])

    root.leaveAuth()
    const { token } = await device.server.control('POST invitation', signUp)
    // The same link as before, but opened from inside a session. This way counts as a wish to see
    // the form, whereas the page above merely makes it available.
    await openExternalUrl(`${Environment.webAppUrl}/?params=${token}`)
    await expect.poll(() => root.oAuthStore?.oAuthMode).toBe('Register')
    expect(isShown()).toBe(true)
  })

  it('stays closed after a link to the registration, once somebody has logged in or closed it', async () => {
    const signUp = { t: 'au', a: 'register' }
    await device.signIn(root, 'anna')
    await follow(signUp)
    await expect.poll(() => root.oAuthStore?.oAuthMode).toBe('Register')
    await device.signIn(root, 'ben')
    expect(root.oAuthStore).toBeNull()

    await follow(signUp)
    await expect.poll(() => root.oAuthStore?.oAuthMode).toBe('Register')
    root.leaveAuth()
    expect(root.oAuthStore).toBeNull()
  })

  it('asks nobody who has just signed out to enter as a guest by the link that they came by', async () => {
    const getLinks = await follow({ t: 'co', v: '0', a: '0', c: '1', i: device.server.idOf('anna') })
    await expect.poll(() => getLinks().oUrlComParserStore?.oValues).toBeTruthy()
    const ben = await device.signIn(root, 'ben')
    await root.sessionsStore.removeSession(ben.userId)
    const { cBusy, oGuestCaptcha } = root.oAuthStore!.loginStore
    // With the form back and the link still known, a guest entry begun by itself would show as a
    // busy form or a captcha.
    expect([cBusy, oGuestCaptcha]).toEqual([false, null])
  })
})

describe('a restart', () => {
  it('after an update brings everybody back, the same one active', async () => {
    const anna = await device.signIn(root, 'anna')
    const ben = await device.signIn(root, 'ben')
    const clara = await device.signIn(root, 'clara')
    // ben is neither the first nor the last to sign in, so if he is active after the restart, that
    // has been remembered and not come about by the order.
    root.sessionsStore.setActiveSessionId(ben.userId)
    root.updatesStore.setUpdateAccepted(true)
    await root.sessionsStore.removeAllSessions(true)
    expect([...device.openDatabases]).toEqual([])

    root = await device.start()
    expect(root.sessionsStore.oActiveSessionId).toBe(ben.userId)
    expect(root.oAuthStore).toBeNull()
    await expect.poll(() => signedIn().sort()).toEqual([anna, ben, clara].map(({ userId }) => userId).sort())
    // Checked again after the others have come back: those who arrive later must not take the
    // active place.
    expect(root.sessionsStore.oActiveSessionId).toBe(ben.userId)
    await vi.waitUntil(() => [...root.sessionsStore.oSessions.values()].every(session => session.oRegisteredToSocket))
  })

  it('leaves out a damaged saved login', async () => {
    const anna = await device.signIn(root, 'anna')
    const ben = await device.signIn(root, 'ben')
    const damage = async (...users: string[]) => {
      const logins = await device.publicDb.Setting.read.single('Haystacks')
      const damaged = Object.fromEntries(users.map(userId => [userId, 'damaged']))
      // Overwrites the entries of the given users and leaves those of the others as they are, so
      // that one damaged login can lie beside a good one.
      await device.publicDb.Setting.createUpdate('Haystacks', { ...logins, ...damaged })
    }
    await damage(ben.userId)
    root = await device.start()
    expect(signedIn()).toEqual([anna.userId])
    // ben was active before the restart but can't be restored, so the place goes to anna.
    expect(root.sessionsStore.oActiveSessionId).toBe(anna.userId)

    await damage(anna.userId, ben.userId)
    root = await device.start()
    expect(signedIn()).toEqual([])
    expect(root.oAuthStore).toBeTruthy()
  })

  it('without a connection asks to sign in, tells the reason once and forgets nobody', async () => {
    const anna = await device.signIn(root, 'anna')
    const ben = await device.signIn(root, 'ben')
    await device.answer('registered_accounts/me', 503, 4)
    // Kept from before the spy, which would otherwise call itself.
    const { setTimeout: wait } = globalThis
    const hurry = vi.spyOn(globalThis, 'setTimeout')
    // Shortens the pause of 5000 ms between two tries to 100 ms and leaves other timers as they
    // are. The test thus depends on the length of that pause.
    hurry.mockImplementation(((work: () => void, ms = 0) => wait(work, ms === 5000 ? 100 : ms)) as never)
    root = await device.start()
    expect(root.oAuthStore).toBeTruthy()
    // Two users fail for the same reason, and it is told once. Emptying the notices afterwards
    // lets the check below show that the later return of both brings no new one.
    expect(told().filter(message => message === 'flash.errors.server_error')).toHaveLength(1)
    root.notificationsStore.setErrors(new Map())

    // The server is back: so are they, without another start.
    await expect.poll(() => signedIn().sort(), { timeout: 20_000 }).toEqual([anna.userId, ben.userId].sort())
    expect(told()).toEqual([])
    hurry.mockRestore()
    expect(root.oAuthStore).toBeNull()
  })

  it('whoever is not back yet is logged out with all others', async () => {
    const anna = await device.signIn(root, 'anna')
    const ben = await device.signIn(root, 'ben')
    // The one failing answer meets ben, who was active and is restored first. anna comes back, and
    // ben has a saved login but no session when everybody is logged out.
    await device.answer('registered_accounts/me', 503)
    root = await device.start()
    expect(signedIn()).toEqual([anna.userId])
    await root.sessionsStore.removeAllSessions()
    expect(await device.readSavedToken(ben.userId)).toBeNull()
    await expect.poll(() => isAccepted(ben.oToken)).toBe(false)
  })

  it.each([
    ['is away', 503],
    ['has no time', 429],
  ])('whoever logs out while the server %s is logged out there by the next start, once', async (_, status) => {
    const anna = await device.signIn(root, 'anna')
    const ben = await device.signIn(root, 'ben')
    const countRequests = () => device.countRequests('registered_accounts/logout')
    const before = await countRequests()
    await device.answer('registered_accounts/logout', status, 2)
    await root.sessionsStore.removeAllSessions()
    // One request for each of the two. The next try would come after `PAUSE_MS`, half a minute
    // later, so the restart below happens while both ends are still waiting.
    await expect.poll(countRequests).toBe(before + 2)
    expect(await Promise.all([anna, ben].map(({ oToken }) => isAccepted(oToken)))).toEqual([true, true])
    root = await device.start()
    await expect.poll(() => Promise.all([anna, ben].map(({ oToken }) => isAccepted(oToken)))).toEqual([false, false])
    // An end that has been told is struck off the list, so a further start would not tell it
    // again.
    await expect.poll(() => device.publicDb.Setting.read.single(PublicSettingKey.WaitingEnds)).toEqual({})
  })

  it('whoever logs out and closes the app at once is logged out at the server by the next start', async () => {
    const { userId, oToken, editorStore } = await device.signIn(root, 'anna')
    // A promise that is not resolved keeps the removal from finishing, as if the app had been
    // closed in the middle of it. By the time the saved login is null, the end must already be
    // noted for the next start.
    vi.spyOn(editorStore._editorFilesStore, 'clearTrash').mockReturnValue(new Promise(() => undefined))
    void root.sessionsStore.removeSession(userId)
    await expect.poll(() => device.readSavedToken(userId)).toBeNull()
    root = await device.start()
    await expect.poll(() => isAccepted(oToken)).toBe(false)
  })

  it('nobody stays logged in for as long as the end of another one takes', async () => {
    const [anna, ben] = [await device.signIn(root, 'anna'), await device.signIn(root, 'ben')]
    let goOn = () => {}
    const deletion = new Promise<void>(resolve => (goOn = resolve))
    vi.spyOn(anna.editorStore._editorFilesStore, 'clearTrash').mockReturnValue(deletion)
    const end = root.sessionsStore.removeAllSessions()
    // anna's end hangs at her files until `goOn`. ben's saved login has to be gone before that,
    // and both must already be missing from the sessions, so the ends can't simply run one after
    // the other.
    await expect.poll(() => device.readSavedToken(ben.userId)).toBeNull()
    expect(signedIn()).toEqual([])
    goOn()
    await end
  })

  it('whoever is just coming back is logged out with all others, also when that fails', async () => {
    const ben = await device.signIn(root, 'ben')
    const anna = await device.signIn(root, 'anna')
    let goOn = () => {}
    const gate = new Promise<undefined>(resolve => (goOn = () => resolve(undefined)))
    // The first folder, that of anna, is made at once. The second waits at the gate, which holds
    // ben in the middle of his restoration while everybody is logged out.
    vi.mocked(AppFiles.createUserDir)
      .mockImplementationOnce(async () => undefined)
      .mockImplementationOnce(() => gate)
    root = await device.start()
    await vi.waitUntil(() => root.sessionsStore['queue'].keys.includes(ben.userId))
    expect(signedIn()).toEqual([anna.userId])
    // Once the gate opens, ben's restoration also fails with an error that normally keeps the
    // saved login for a later try. The logout has to win: his login must be null.
    await device.answer('registered_accounts/me', 503)
    const end = root.sessionsStore.removeAllSessions()
    goOn()
    await end
    expect(signedIn()).toEqual([])
    expect(await device.readSavedToken(ben.userId)).toBeNull()
  })

  it('somebody who comes back late does not close the form of who signs in beside, but an empty window', async () => {
    const anna = await device.signIn(root, 'anna')
    const ben = await device.signIn(root, 'ben')
    await device.server.control('POST answer', { path: '/api/registered_accounts/me', delayMs: 1 })
    root = await device.start()
    root.openAuth()
    const form = root.oAuthStore
    await expect.poll(() => signedIn()).toContain(anna.userId)
    // ben is active and the form was opened on purpose, so anna joins in the background. In the
    // second half nobody is signed in, and the same kind of return takes the window and closes the
    // form.
    expect([root.oAuthStore, root.sessionsStore.oActiveSessionId]).toEqual([form, ben.userId])

    await root.sessionsStore.removeAllSessions(true)
    const token = (await device.readSavedToken(anna.userId))!
    expect(await root.sessionsStore.createSession({ userId: anna.userId, token, restoration: true })).toBe(true)
    expect(root.sessionsStore.oActiveSessionId).toBe(anna.userId)
    expect(root.oAuthStore).toBeNull()
  })

  it('whoever is back while somebody signs in joins them afterwards, and takes nobody’s form away', async () => {
    const anna = await device.signIn(root, 'anna')
    await device.answer('registered_accounts/me', 503)
    const { setTimeout: wait } = globalThis
    const pauses: (() => void)[] = []
    const hold = vi.spyOn(globalThis, 'setTimeout')
    // Timers of 5000 ms are collected instead of started, so the test decides when the pause
    // between two tries is over. The others run as usual.
    hold.mockImplementation(((work: () => void, ms = 0) => (ms === 5000 ? pauses.push(work) : wait(work, ms))) as never)
    root = await device.start()
    await vi.waitUntil(() => root.socketApi.oIsConnected && pauses.length)
    const form = root.oAuthStore!
    form.loginStore.setBusy(true)
    // `splice(0)` empties the list before the work runs, so that a pause begun by that work is
    // kept for the next call.
    const pass = () => pauses.splice(0).forEach(work => work())
    pass()
    // A new pause means that the try has come to its end. It did so without a session, because the
    // form is busy with somebody's sign-in.
    await vi.waitUntil(() => pauses.length) // for another one
    expect([root.oAuthStore === form, signedIn()]).toEqual([true, []])

    form.loginStore.setBusy(false)
    // This time the form is free when the try begins and becomes busy halfway, when the user's
    // folder is made. The restoration has to notice that too and step back.
    vi.mocked(AppFiles.createUserDir).mockImplementationOnce(async () => form.loginStore.setBusy(true))
    pass()
    await vi.waitUntil(() => pauses.length)
    expect([root.oAuthStore === form, signedIn()]).toEqual([true, []])

    const ben = await device.signIn(root, 'ben')
    // Each poll first lets the waiting tries go on and then reads the sessions. anna comes second
    // in the list, and ben stays active.
    await expect.poll(() => (pass(), signedIn())).toEqual([ben.userId, anna.userId])
    expect(root.sessionsStore.oActiveSessionId).toBe(ben.userId)
    hold.mockRestore()
  })
})

describe('an account that', () => {
  const restart = async (status: number) => {
    const { userId } = await device.signIn(root, 'anna')
    // Meets the first profile request of the new start, which is the one that restores anna.
    await device.answer('registered_accounts/me', status)
    root = await device.start()
    expect(signedIn()).toEqual([])

    return userId
  }

  it('has lost its access at the start is no longer remembered', async () => {
    expect(await device.readSavedToken(await restart(401))).toBeNull()
  })

  it.each([401, 410])('meets status %s later is signed out, and keeps what it has stored', async status => {
    const userId = await signInAndStore('anna')
    await device.answer('registered_accounts/me', status)
    expect(await root.sessionsStore.oSessions.get(userId)!.updateUserData()).toBe(false)
    await expect.poll(() => signedIn()).toEqual([])
    expect(root.oAuthStore).toBeTruthy()
    await expect.poll(() => device.readSavedToken(userId)).toBeNull()
    // 410 is given here by a prepared answer, while the server still has the account. It ends the
    // session, but is not proof enough to delete what the user has stored.
    expect(await isAnythingLeft(userId)).toBe(true)
  })

  it('something else than the server calls deleted is there again at the next start', async () => {
    const userId = await signInAndStore('anna')
    await root.sessionsStore.removeAllSessions(true)
    await device.answer('registered_accounts/me', 410)
    root = await device.start()
    // Unlike 401, which has the saved login forgotten, this answer leaves it in place at the
    // start. The second start gets a real answer and brings the same user back.
    expect(signedIn()).toEqual([])
    root = await device.start()
    expect(signedIn()).toEqual([userId])
    await root.sessionsStore.removeAllSessions()
    expect(await isAnythingLeft(userId)).toBe(true)
  })

  it('was deleted leaves nothing, also where the server has not signed it out', async () => {
    const userId = await signInAndStore('radiology')
    const session = root.sessionsStore.cActiveSession!
    // Keeps the news of the deletion from arriving over the socket, so that the profile request
    // has to find it out.
    root.socketApi.disconnect()
    await deleteElsewhere('radiology')
    expect(await session.updateUserData()).toBe(false)
    await expect.poll(() => device.readSavedToken(userId)).toBeUndefined()
    expect(await isAnythingLeft(userId)).toBe(false)
    expect(reasons()).toEqual(['flash.errors.account_deleted'])
  })

  it('gets no new token for an expired one is signed out, and told so', async () => {
    const session = await device.signIn(root, 'anna')
    await device.server.control('POST expire-session', { account: 'anna' })
    // Both ways are closed now: the token has expired and its renewal is refused. One without the
    // other would not end the session.
    await device.answer('en/sessions/refresh_token', 401)
    expect(await session.updateUserData()).toBe(false)
    await expect.poll(() => signedIn()).toEqual([])
    await expect.poll(() => root.notificationsStore.firstError).toEqual({ message: 'flash.errors.session_ended' })
    await expect.poll(() => device.readSavedToken(session.userId)).toBeNull()
  })

  it('is told how many messages went with it', async () => {
    const session = await device.signIn(root, 'anna')
    // Pretends that the editor is still sending something, which the sign-out will lose. That
    // turns the usual reason into the one with a count.
    vi.spyOn(session.editorStore, 'cHasLoadingTasks', 'get').mockReturnValue(true)
    await device.server.control('POST expire-session', { account: 'anna' })
    await device.answer('en/sessions/refresh_token', 401)
    await session.updateUserData()
    await expect.poll(() => signedIn()).toEqual([])
    const message = 'flash.errors.session_ended_lost'
    await expect.poll(() => root.notificationsStore.firstError).toEqual({ message, options: { count: 1 } })
  })

  it('can not be loaded at sign-in says why; its new login ends, the saved one stays', async () => {
    const old = await device.signIn(root, 'anna')
    const savedToken = old.oToken
    await root.sessionsStore.removeAllSessions(true)
    const login = await device.logIn('anna')
    await device.answer('registered_accounts/me', 500)
    expect(await root.sessionsStore.createSession(login)).toBe(false)
    expect(root.notificationsStore.firstError?.message).toBe('flash.errors.server_error')
    expect(root.oAuthStore).toBeTruthy()
    expect([...device.openDatabases]).toEqual([])
    await expect.poll(() => isAccepted(login.token)).toBe(false)
    // The failed sign-in got a token of its own, and that one alone is ended. The older login
    // stays saved and valid, so a later start can still restore it.
    expect([await device.readSavedToken(old.userId), await isAccepted(savedToken)]).toEqual([savedToken, true])
  })
})

it('no token and no password reaches the debug views', async () => {
  const records: unknown[] = []
  appDebug.DebugMessages = record => records.push(record)
  const session = await device.signIn(root, 'anna')
  await root.sessionsStore.removeSession(session.userId)
  delete appDebug.DebugMessages
  const text = JSON.stringify(records)
  // These two checks show that something was recorded at all. Without them the search for secrets
  // would also pass on an empty list.
  expect(text).toContain('createSession >')
  expect(text).toContain(session.userId)
  for (const secret of [session.oToken, 'typed-password']) expect(text).not.toContain(secret)
})

it('the shell gets each number of unread messages', async () => {
  // The picture stops changing at 10, so 12 and 11 share one icon. The shell must be told both
  // numbers all the same, which a comparison of icons would prevent.
  vi.spyOn(MediaService, 'createIconWithBadge').mockImplementation(async count => `icon ${Math.min(count, 10)}`)
  const show = vi.fn<(count: number, icon: string | null) => Promise<void>>()
  Object.assign(root, { desktopApi: { updateUnreadBadge: show } })
  const unread = vi.spyOn(root.sessionsStore, 'cUnreadMessagesCount', 'get')
  for (const count of [12, 11, 9]) {
    unread.mockReturnValue(count)
    await root.sessionsStore.handleUnreadCountChanged()
  }
  expect(show.mock.calls).toEqual([
    [12, 'icon 10'],
    [11, 'icon 10'],
    [9, 'icon 9'],
  ])
})
