import { isSigningIn } from '../auth/is-signing-in'
import { type SavedLogins, HaystackService } from '../settings/haystack-service'
import type { SessionsStore } from '../sessions-store'
import { endForSure, tellWaitingEnds } from './waiting-ends'

const MIGRATED_KEY = 'HaystacksMigrated'
const PAUSE_MS = 5000
const MAX_PAUSES = 60

/** The last active user comes back first; the others follow in the background. */
export async function restoreSessions(store: SessionsStore, savedLogins: SavedLogins | null): Promise<void> {
  const { publicDb, settingsStore } = store._root
  tellWaitingEnds(store).catch(error => console.error('Ended logins:', error))
  let logins = savedLogins
  if (!localStorage.getItem(MIGRATED_KEY)) {
    try {
      if (logins) logins = await HaystackService.migrate(publicDb, logins)
      localStorage.setItem(MIGRATED_KEY, '1')
    } catch (error) {
      console.error('Saved logins:', error) // the next start tries again
    }
    globalThis.INIT_LOGGER?.log('HaystackService.migrate')
  }
  if (!logins) return
  const last = settingsStore.oPublicLastActiveUser
  const others = Object.entries(logins).filter(([userId]) => userId !== last)
  const restoreOthers = async () => {
    await Promise.all(others.map(([userId, text]) => store.restoreSessionFromHaystack(userId, text)))
    store.forgetDeletedAccounts(Object.keys(logins)).catch(error => console.error('Deleted accounts:', error))
  }
  if (last && logins[last]) {
    await store.restoreSessionFromHaystack(last, logins[last])
    if (store.oSessions.has(last)) {
      store.setActiveSessionId(last)
      void restoreOthers()
      return
    }
  }
  await restoreOthers()
  store.chooseActiveSession()
}

export async function restoreLogin(store: SessionsStore, userId: string, text: string): Promise<void> {
  if (!(await tryToRestore(store, userId, text))) void keepRestoring(store, userId)
}

/**
 * A saved login that can't be read is left out; it must not keep the others from coming back. False where another try may
 * succeed.
 */
async function tryToRestore(store: SessionsStore, userId: string, text: string, isRepeated = false): Promise<boolean> {
  try {
    const login = await HaystackService.parseHaystack(text, false)
    globalThis.INIT_LOGGER?.log(`USER-${userId}-parseHaystack`)
    if (!login.Token) return true
    const { Token: token, LoginTime: loginTime } = login
    // Somebody may begin to sign in while the databases are opened. A start has no form yet that could be in use.
    const isWanted = () => !isRepeated || !isTaken(store)
    return await store.createSession({ userId, token, loginTime, restoration: true, isRepeated, isWanted })
  } catch (error) {
    console.error(`The saved login of ${userId} could not be restored:`, error)
    return true
  }
}

/** The window belongs to somebody who is just signing in. */
const isTaken = ({ cActiveSession, _root }: SessionsStore) => !cActiveSession && isSigningIn(_root)

/**
 * Who is missing because the server was away at the start can't be called until they are back. They take the place of an idle
 * form, but not of somebody who is just signing in.
 */
async function keepRestoring(store: SessionsStore, userId: string): Promise<void> {
  const { missing, _root } = store
  if (missing.has(userId)) return
  missing.add(userId)
  const hasToWait = () => !_root.socketApi.oIsConnected || isTaken(store)
  for (let pauses = 1; ; pauses = Math.min(pauses * 2, MAX_PAUSES)) {
    for (let pause = 0; pause < pauses || hasToWait(); pause++) {
      await new Promise(resolve => setTimeout(resolve, PAUSE_MS))
      if (store.destroyed || !missing.has(userId)) return
    }
    // Whoever has lost the access meanwhile has no saved login any more.
    const login = store.oSessions.has(userId) ? null : (await _root.readSavedLogins())?.[userId]
    if (!login || (await tryToRestore(store, userId, login, true))) break
  }
  missing.delete(userId)
}

/** Who isn't here, because the server was away or has just refused, would be back later or at the next start. */
export async function forgetSavedLogins(store: SessionsStore): Promise<void> {
  const { _root } = store
  for (const [id, text] of Object.entries((await _root.readSavedLogins()) ?? {})) {
    if (store.oSessions.has(id)) continue // also whoever has signed in meanwhile
    try {
      const { Token } = await HaystackService.parseHaystack(text)
      if (Token) await endForSure(store, id, Token)
      await HaystackService.update(_root.publicDb, id, null, { Token: null })
    } catch (error) {
      console.error(`The saved login of ${id} stays:`, error) // one that can't be read lets nobody in
    }
  }
}
