import { RestApi } from 'src/api/rest-api'
import type { RestData } from 'src/api/rest-core'
import { LocalCryptoService } from 'src/core/bytes/local-crypto-service'
import type { PublicSQL } from 'src/storage/public-sql'
import type { SessionsStore } from '../sessions-store'
import { PublicSettingKey, readPublicSetting } from '../settings/public-settings'
import { endLogin } from './end-login'
import { SOCKET_REGISTRATION_RETRY } from './socket-registration'

/** Logins that have ended here, enciphered like the saved ones, by ids of their own. */
type WaitingEnds = Record<string, string>

const PAUSE_MS = 30_000
/** No such login, or account. Anything else, such as a proxy's page in the server's place, says nothing of it. */
const OVER = [401, 410]

/** Logging everybody out comes to one login by two roads. */
const tokensInWork = new Set<string>()

let lastChange: Promise<unknown> = Promise.resolve()

/** One after another, so that none is lost. */
function change(publicDb: PublicSQL, apply: (ends: WaitingEnds) => unknown): Promise<void> {
  const result = lastChange.then(async () => {
    const ends = ((await readPublicSetting(publicDb, PublicSettingKey.WaitingEnds)) ?? {}) as WaitingEnds
    apply(ends)
    await publicDb.Setting.createUpdate(PublicSettingKey.WaitingEnds, ends)
  })
  lastChange = result.catch(() => undefined)
  return result
}

async function keep(store: SessionsStore, id: string, userId: string, token: string) {
  try {
    const text = await LocalCryptoService.encrypt(JSON.stringify([userId, token]))
    await change(store._root.publicDb, ends => (ends[id] = text))
  } catch (error) {
    console.error('The end of a login is told only now:', error)
  }
}

/**
 * Until the server hears of it, the account counts as logged in here, and whoever has copied the token gets in: without a
 * connection it is told later, if need be by the next start. Resolves once it can't be forgotten any more; the result tells
 * it.
 */
export async function noteEnd(store: SessionsStore, userId: string, token: string): Promise<() => void> {
  if (tokensInWork.has(token)) return () => undefined
  tokensInWork.add(token)
  const id = crypto.randomUUID()
  await keep(store, id, userId, token)
  return () => void tell(store, id, userId, token)
}

export async function endForSure(store: SessionsStore, userId: string, token: string): Promise<void> {
  const tellEnd = await noteEnd(store, userId, token)
  tellEnd()
}

/** Those that earlier runs could not tell. */
export async function tellWaitingEnds(store: SessionsStore): Promise<void> {
  const { publicDb } = store._root
  const ends = (await readPublicSetting(publicDb, PublicSettingKey.WaitingEnds)) as WaitingEnds | null
  for (const [id, text] of Object.entries(ends ?? {})) {
    try {
      const [userId, token] = JSON.parse(await LocalCryptoService.decrypt(text)) as [string, string]
      void tell(store, id, userId, token)
    } catch {
      await change(publicDb, left => delete left[id]) // nobody will ever read it
    }
  }
}

async function tell(store: SessionsStore, id: string, userId: string, token: string) {
  const retry = { ...SOCKET_REGISTRATION_RETRY, delayMs: PAUSE_MS, shouldContinue: () => !store.destroyed }
  const restData: RestData = { ...store._root.settingsStore.cPublicRestData, type: 'Private', access: { token }, retry }
  const getNewToken = async () => {
    const { success, data } = await RestApi.refreshToken(restData)
    if (!success) return token
    await keep(store, id, userId, data.token) // the next start could do nothing with the old one
    return data.token
  }
  const { success, code } = await endLogin(userId, { ...restData, access: { token, getNewToken } })
  tokensInWork.delete(token)
  // Where that fails, the next start tells it once more.
  if (success || OVER.includes(code!))
    await change(store._root.publicDb, ends => delete ends[id]).catch(() => undefined)
}
