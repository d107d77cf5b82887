import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import { Window } from 'happy-dom'
import { afterAll, beforeAll, beforeEach, vi } from 'vitest'
import { readTranslationsFile } from '../../scripts/translations-file'
import { describeDevice, startTestServer } from '../../server/test-client'
import { Environment } from 'src/core/environment/environment'
import { isGuestId } from 'src/core/accounts/user-id'
import { DatabaseService } from 'src/storage/database-service'
import type { SQLitePlugin } from 'src/storage/engine/plugin'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import { AppFiles } from 'src/storage/files-api'
import { FilesApiCommon } from 'src/storage/files-api-common'
import { createMemorySettings } from 'src/storage/memory-settings'
import { PublicSQL } from 'src/storage/public-sql'
import { RootStore } from './root-store'
import type { SessionStore } from './session/session-store'
import type { NewSession } from './sessions-store'
import { HaystackService } from './settings/haystack-service'
import { runOn } from './settings/test-settings'

async function findFreePort() {
  const server = createServer().listen(0)
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  await once(server, 'close')
  return port
}

/** Saved logins are enciphered as ever, but not made slow to guess. */
function deriveKeysQuickly() {
  const { subtle } = crypto
  const deriveKey = subtle.deriveKey.bind(subtle)
  vi.spyOn(subtle, 'deriveKey').mockImplementation((derivation, ...others) =>
    deriveKey({ ...(derivation as Pbkdf2Params), iterations: 1 }, ...others),
  )
}

/** Keeps the names of the databases that are open. */
function watchDatabases(sqlite: SQLitePlugin) {
  const names = new Set<string>()
  const watched: SQLitePlugin = {
    ...sqlite,
    open: async options => {
      await sqlite.open(options)
      names.add(options.database)
    },
    close: async options => {
      await sqlite.close(options)
      names.delete(options.database)
    },
    deleteDatabase: async options => {
      await sqlite.deleteDatabase(options)
      names.delete(options.database)
    },
  }
  return { watched, names }
}

/** What one process of the app is given: once it has ended, nothing answers it, not even with a failure. */
function serveUntilEnded(sqlite: SQLitePlugin) {
  const never = new Promise<never>(() => undefined)
  let hasEnded = false
  const served = new Proxy(sqlite, {
    get: (target, name, self) => {
      const work: unknown = Reflect.get(target, name, self)
      return typeof work === 'function' ? (...input: unknown[]) => (hasEnded ? never : work.apply(target, input)) : work
    },
  })
  return { served, end: () => void (hasEnded = true) }
}

/** The app's whole state on one device, with a back end of its own. Only the page around it is a stand-in. */
async function startTestDevice(device: 'browser' | 'shell') {
  const server = await startTestServer({ port: await findFreePort() })
  const page = new Window({ url: server.url })
  const { document, location, localStorage, sessionStorage, navigator } = page
  const addEventListener = page.addEventListener.bind(page)
  const globals = { window: page, document, location, localStorage, sessionStorage, navigator, addEventListener }
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value)
  vi.stubGlobal('Worker', EventTarget)
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (address: string, init?: RequestInit) => {
    if (address === '/localSettings/vtranslate.json') return Response.json(readTranslationsFile())
    if (address.startsWith('/localSettings/')) return new Response(await readFile(`public${address}`))
    if (address.startsWith('/src/')) return new Response(await readFile(address.slice(1)))
    return fetch(address.replace(/^http:\/\/localhost\//, `${server.url}/`), init)
  })
  runOn(device, { socketUrl: server.url })
  await Environment.setDeviceId(
    async () => null,
    async () => undefined,
  )
  deriveKeysQuickly()
  const guestsFolders = new Set<string>()
  vi.spyOn(AppFiles, 'createUserDir').mockImplementation(async userId => {
    if (isGuestId(userId)) guestsFolders.add(userId)
  })
  vi.spyOn(AppFiles, 'cleanOldGuests').mockImplementation(userId => void guestsFolders.delete(userId!))
  vi.spyOn(AppFiles, 'getDirContent').mockImplementation(async () =>
    Array.from(guestsFolders, name => ({ name, path: name, isDir: true })),
  )
  const deleteUserDir = vi.spyOn(FilesApiCommon.prototype, 'deleteUserDir').mockResolvedValue('')
  const engine = await TEST_ENGINES[device === 'browser' ? 0 : 1].start()
  const databases = watchDatabases(engine.sqlite)
  const publicDb = new PublicSQL(createMemorySettings('service'))
  // The first sign-in fetches it: on a busy machine that alone takes longer than a test may.
  await import('./session/session-store')
  let running: RootStore | undefined
  let endDatabases = () => {}

  /** The process ends without a farewell; only what is stored is left. */
  async function kill() {
    if (!running) return
    const { socketApi, sessionsStore, updatesStore, settingsStore } = running
    for (const store of [sessionsStore, updatesStore, settingsStore, socketApi]) store.destroy()
    for (const session of sessionsStore.oSessions.values()) session.destroyed = true // nothing is retried any more
    running.stopAskingBeforeUnload()
    if (socketApi.reconnectionInterval) clearInterval(socketApi.reconnectionInterval)
    socketApi.disconnect()
    running = undefined
    endDatabases()
    for (const database of databases.names) await databases.watched.close({ database })
  }

  /** Null once the user has signed out; undefined when nothing of the login is left. */
  async function readSavedToken(userId: string): Promise<string | null | undefined> {
    const logins = await publicDb.Setting.read.single('Haystacks')
    return logins?.[userId] && (await HaystackService.parseHaystack(logins[userId])).Token
  }

  return {
    server,
    publicDb,
    openDatabases: databases.names,
    /** Answers why it failed, or nothing. */
    deleteUserDir,
    readSavedToken,

    /** Sessions that are ending still hold their databases for a moment after they have left the screen. */
    async settle() {
      await vi.waitUntil(() => !running?.sessionsStore['queue'].keys.length, 10_000)
    },

    /** A new start of the app; what the device has stored is as the last one left it. */
    async start(): Promise<RootStore> {
      await kill()
      const { served, end } = serveUntilEnded(databases.watched)
      endDatabases = end
      await DatabaseService.connect(async () => served)
      const root = new RootStore(publicDb, false)
      root.socketApi.connect()
      root.rtcWarmUp = true
      running = root
      await root.initialize()
      await vi.waitUntil(() => root.socketApi.oIsConnected, 5000)
      return root
    },

    /** What the sign-in form hands over when the back end has let somebody in. */
    async logIn(username: string, changes: Partial<NewSession> = {}): Promise<NewSession> {
      const { body } = await server.logIn(username, { device: describeDevice({ device_id: Environment.deviceId }) })
      if (!body.data) throw new Error(`${username}: ${JSON.stringify(body)}`)
      const { id: userId, token } = body.data
      return { userId, token, username, password: 'typed-password', ...changes }
    },

    async signIn(root: RootStore, username: string, changes: Partial<NewSession> = {}): Promise<SessionStore> {
      const login = await this.logIn(username, changes)
      if (!(await root.sessionsStore.createSession(login))) throw new Error(`${username} is not signed in`)
      const session = root.sessionsStore.oSessions.get(login.userId)!
      if (!login.shouldRemoveDevice) await vi.waitUntil(() => session.oRegisteredToSocket, 5000)
      if (device === 'shell') await vi.waitUntil(() => readSavedToken(login.userId), 5000)
      return session
    },

    async signInGuest(root: RootStore, name: string): Promise<SessionStore> {
      root.openAuth()
      const { loginStore } = root.oAuthStore!
      await loginStore.openGuestCaptcha(name)
      await loginStore.confirmGuestCaptcha((await server.control('GET captcha')).answer)
      const session = root.sessionsStore.cActiveSession
      if (session?.guestData?.name !== name) throw new Error(`${name}: ${loginStore.firstError?.message}`)
      await vi.waitUntil(() => session.oRegisteredToSocket, 5000)
      return session
    },

    /** Breaks the connection and waits until it is back. */
    async dropConnection({ socketApi }: RootStore) {
      await server.control('POST drop-sockets', {})
      await vi.waitUntil(() => !socketApi.oIsConnected, 5000)
      socketApi.connect()
      await vi.waitUntil(() => socketApi.oIsConnected, 5000)
    },

    async countRequests(path: string): Promise<number> {
      const requests: { path: string }[] = await server.control('GET requests')
      return requests.filter(request => request.path === `/api/${path}`).length
    },

    /** Plays an answer instead of the real one. */
    answer: (path: string, status: number, times = 1) =>
      server.control('POST answer', { path: `/api/${path}`, status, times }),

    async stop() {
      await kill()
      await server.stop()
      await engine.end()
      vi.unstubAllGlobals()
      vi.restoreAllMocks()
    },
  }
}

export type TestDevice = Awaited<ReturnType<typeof startTestDevice>>

/** One device for a file or a group of tests; the app starts anew on it before each of them, with nobody signed in. */
export function startBeforeEach(kind: 'browser' | 'shell', take: (device: TestDevice, root: RootStore) => void) {
  let device: TestDevice
  beforeAll(async () => {
    device = await startTestDevice(kind)
  })
  afterAll(() => device.stop())
  beforeEach(async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    await device.settle()
    runOn(kind)
    await device.publicDb.Setting.createUpdate('Haystacks', {})
    await device.publicDb.Setting.createUpdate('PublicLastActiveUser', null)
    take(device, await device.start())
  })
}
