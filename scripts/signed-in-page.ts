import type { Page } from 'playwright-core'
import { buildApp } from './build.ts'
import { closePrompt, sendLogin, solveCaptcha } from './sign-in.ts'
import { DEMO_PASSWORD, startTestApp } from './test-app.ts'

declare global {
  /** The milliseconds that the next frame takes, from when it is due until it is drawn. */
  var measureFrame: () => Promise<number>
}

/** Runs in the page. The first task after a frame's callbacks runs when the frame is drawn. */
const FRAMES = `globalThis.measureFrame = () => new Promise(resolve => requestAnimationFrame(due => {
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => resolve(performance.now() - due)
  port2.postMessage(null)
}))`

/** The built app with somebody signed in who has nothing stored yet. */
export async function withSignedInPage<T>(
  work: (page: Page, userId: string) => Promise<T>,
  viewport = { width: 1440, height: 900 },
): Promise<T> {
  await buildApp()
  const { browser, server, close } = await startTestApp()
  try {
    const page = await browser.newPage({ baseURL: server.url, locale: 'en-US', viewport })
    await page.addInitScript(FRAMES)
    await page.goto('/')
    await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
    const [{ id, username }] = server.demoAccounts
    await sendLogin(page, username, DEMO_PASSWORD)
    await solveCaptcha(page, server.url)
    await closePrompt(page)
    return await work(page, id)
  } finally {
    await close()
  }
}
