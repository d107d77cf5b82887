import { randomBytes, randomInt } from 'node:crypto'
import { statfsSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { serveBuiltApp } from '../server/app.ts'
import { startServer } from '../server/start.ts'
import { DIST } from './build.ts'
import { CHROMIUM_FLAGS, provideChromium } from './chromium.ts'

export type TestServer = {
  readonly url: string
  readonly demoAccounts: Awaited<ReturnType<typeof startServer>>['demoAccounts']
  /** For a relay that takes the credentials of this back end. */
  readonly turnSecret: string
  /** Stops the back end, and starts it again once `meanwhile` is over. */
  restart(meanwhile?: () => Promise<unknown>): Promise<void>
  /** It begins anew, at the same address, with nothing but its first accounts. */
  renew(): Promise<void>
  close(): Promise<void>
}

export type TestApp = { server: TestServer; browser: Browser; close(): Promise<void> }

/** Below those that the system gives to connections: one that is free now may be taken when the back end comes back. */
const pickPort = () => randomInt(20_000, 28_000)

const SHARED_MEMORY = 4 * 1024 ** 3

function hasSharedMemory(): boolean {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm')
    return bavail * bsize >= SHARED_MEMORY
  } catch {
    return false
  }
}

export const DEMO_PASSWORD = 'Correct-Horse-4711'

// For all that one process starts: each page would be read and compressed again.
let builtApp: ReturnType<typeof serveBuiltApp> | undefined

/** The built app with a back end and accounts of its own, on a free port; nothing of it stays behind. */
export async function startTestServer(): Promise<TestServer> {
  const createDataDir = () => mkdtemp(join(tmpdir(), 'quorl-test-'))
  let dataDir = await createDataDir()
  const app = await (builtApp ??= serveBuiltApp(DIST))
  const turnSecret = randomBytes(32).toString('hex')
  const start = (port: number) =>
    startServer({
      port,
      host: '127.0.0.1',
      dataDir,
      demoPassword: DEMO_PASSWORD,
      development: true,
      specialAccounts: true,
      turnSecret,
      handlers: [app],
    })
  const startAnywhere = (): ReturnType<typeof start> =>
    start(pickPort()).catch(error => {
      if (error.code !== 'EADDRINUSE') throw error
      return startAnywhere()
    })
  let server = await startAnywhere()
  const { url, port } = server
  const restart = async (meanwhile?: () => Promise<unknown>) => {
    await server.close()
    await meanwhile?.()
    server = await start(port)
  }
  return {
    url,
    get demoAccounts() {
      return server.demoAccounts
    },
    turnSecret,
    restart,
    renew: () =>
      restart(async () => {
        await rm(dataDir, { recursive: true, force: true })
        dataDir = await createDataDir()
      }),
    async close() {
      await server.close()
      await rm(dataDir, { recursive: true, force: true })
    },
  }
}

export const launchTestBrowser = (flags: string[] = [], executablePath = provideChromium()): Promise<Browser> =>
  chromium.launch({
    executablePath,
    // Shared memory in place of files on the disk, where a machine has enough of it.
    ignoreDefaultArgs: hasSharedMemory() ? ['--disable-dev-shm-usage'] : [],
    args: [...CHROMIUM_FLAGS, '--use-fake-device-for-media-stream=fps=10', '--use-fake-ui-for-media-stream', ...flags],
  })

/** Both, for a measurement. */
export async function startTestApp(): Promise<TestApp> {
  const [server, browser] = await Promise.all([startTestServer(), launchTestBrowser()])
  return {
    server,
    browser,
    async close() {
      await browser.close()
      await server.close()
    },
  }
}
