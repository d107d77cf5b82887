import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { serveBuiltApp } from '../server/app.ts'
import { startServer } from '../server/start.ts'
import { DIST } from './build.ts'
import { CHROMIUM_FLAGS, provideChromium } from './chromium.ts'

export type TestApp = { server: Awaited<ReturnType<typeof startServer>>; browser: Browser; close(): Promise<void> }

export const DEMO_PASSWORD = 'Correct-Horse-4711'

/** The built app with a back end, accounts and a browser of its own, on a free port; nothing of it stays behind. */
export async function startTestApp(): Promise<TestApp> {
  const dataDir = await mkdtemp(join(tmpdir(), 'quorl-test-'))
  const [server, browser] = await Promise.all([
    serveBuiltApp(DIST).then(app =>
      startServer({
        port: 0,
        host: '127.0.0.1',
        dataDir,
        demoPassword: DEMO_PASSWORD,
        development: true,
        handlers: [app],
      }),
    ),
    chromium.launch({
      executablePath: provideChromium(),
      args: [
        ...CHROMIUM_FLAGS,
        // Two contexts are two devices: they must find each other on a machine without a network.
        '--disable-features=WebRtcHideLocalIpsWithMdns',
        '--use-fake-device-for-media-stream',
        '--use-fake-ui-for-media-stream',
      ],
    }),
  ])
  return {
    server,
    browser,
    async close() {
      await browser.close()
      await server.close()
      await rm(dataDir, { recursive: true, force: true })
    },
  }
}
