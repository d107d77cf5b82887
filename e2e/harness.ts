import { mkdir } from 'node:fs/promises'
import type { BrowserContextOptions, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect } from 'vitest'
import type { SentMail } from '../server/mailbox.ts'
import { closePrompt, sendLogin, solveCaptcha } from '../scripts/sign-in.ts'
import { DEMO_PASSWORD, startTestApp, type TestApp } from '../scripts/test-app.ts'
import * as inside from './app-inside.ts'

type Device = { page: Page; problems: string[] }

/**
 * The built app for one test file. A test fails when a page reports an error that it didn't announce; the pages of a
 * failed test are kept as pictures in test-results.
 */
export function setUpApp() {
  let app: TestApp
  let devices: Device[] = []
  let expected: RegExp[] = []

  /** By its user name, or the part before the dot. */
  const findAccount = (user: string) =>
    app.server.demoAccounts.find(({ username }) => [username, username.split('.')[0]].includes(user))

  beforeAll(async () => {
    app = await startTestApp()
  })
  afterAll(() => app?.close())

  afterEach(async ({ task }) => {
    const opened = devices
    const unexpected = opened
      .flatMap(device => device.problems)
      .filter(problem => !expected.some(pattern => pattern.test(problem)))
    devices = []
    expected = []
    if (task.result?.state === 'fail' || unexpected.length) await takePictures(task.name, opened)
    await Promise.all(opened.map(({ page }) => page.context().close()))
    expect(unexpected, 'errors that the pages reported').toEqual([])
  })

  return {
    get url() {
      return app.server.url
    },

    get turnSecret() {
      return app.turnSecret
    },

    /** The id of a demo account. */
    idOf: (user: string) => findAccount(user)!.id,

    /** Opens the app on a new device: a browser with a storage of its own. */
    async open(path = '/', options: BrowserContextOptions = {}): Promise<Page> {
      const context = await app.browser.newContext({ baseURL: app.server.url, locale: 'en-US', ...options })
      // The browser would ask the system for an installed app, with a dialog that no test can answer.
      await context.addInitScript(() => {
        const { open } = window
        window.open = (url, ...rest) => (String(url).startsWith('quorl-') ? null : open.call(window, url, ...rest))
      })
      const page = await context.newPage()
      const problems: string[] = []
      devices.push({ page, problems })
      page.on('pageerror', error => problems.push(String(error.stack ?? error)))
      page.on('console', message => {
        if (message.type() === 'error') problems.push(`${message.text()} (${message.location().url})`)
      })
      // The app asks before a tab with a session is left; any other dialog is a surprise.
      page.on('dialog', dialog => {
        if (dialog.type() !== 'beforeunload') problems.push(`Dialog: ${dialog.message()}`)
        dialog.accept().catch(() => undefined)
      })
      await page.goto(path)
      return page
    },

    /** A device with so many bytes of room, before it stores anything: browsers remember for a while how much there was. */
    async openSmall(bytes: number) {
      const page = await this.open('about:blank')
      const devtools = await page.context().newCDPSession(page)
      const setRoom = (quotaSize?: number) =>
        devtools.send('Storage.overrideQuotaForOrigin', { origin: new URL(app.server.url).origin, quotaSize })
      await setRoom(bytes)
      await page.goto('/')
      return { page, setRoom }
    },

    restartServer: (meanwhile?: () => Promise<unknown>) => app.restartServer(meanwhile),

    /** Looks something up or brings it about in the back end: `control('GET captcha')`, `control('POST lock', { account })`. */
    async control<T = unknown>(request: string, body?: object): Promise<T> {
      const [method, path] = request.split(' ')
      const response = await fetch(`${app.server.url}/_control/${path}`, { method, body: body && JSON.stringify(body) })
      if (!response.ok) throw new Error(`${request}: ${await response.text()}`)
      return response.json() as Promise<T>
    },

    /** The degrees that the newest picture has to be turned by. */
    async readCaptcha(): Promise<number> {
      return (await this.control<{ answer: number }>('GET captcha')).answer
    },

    solveCaptcha: (page: Page) => solveCaptcha(page, app.server.url),

    /** Fills in the sign-in form and sends it. */
    sendLogin: (page: Page, user: string, password = DEMO_PASSWORD) =>
      sendLogin(page, findAccount(user)?.username ?? user, password),

    closePrompt,

    /** Signs a demo account in where the sign-in form is open, but without the work of filling it in. */
    async openSession(page: Page, user: string) {
      const { token } = await this.control<{ token: string }>('POST captcha-token', {})
      await inside.signIn(page, findAccount(user)!.username, DEMO_PASSWORD, token)
    },

    /** The same, and closes what greets everybody: `signIn(page, 'anna')`. */
    async signIn(page: Page, user: string) {
      await page.evaluate(() => localStorage.setItem('SkipIntro', '1'))
      await this.openSession(page, user)
      await this.closePrompt(page)
      await inside.showNotDiagnosticNotice(page, false)
    },

    /** The path that opens the app by a link with these parameters. */
    async createLink(params: object): Promise<string> {
      return `/?params=${(await this.control<{ token: string }>('POST invitation', params)).token}`
    },

    /** What the back end has mailed to an address, newest first. */
    async readMails(to: string): Promise<SentMail[]> {
      return (await this.control<SentMail[]>('GET mails')).filter(mail => mail.to === to)
    },

    /** Announces an error that pages of this test will report. */
    expectError(pattern: RegExp) {
      expected.push(pattern)
    },
  }
}

async function takePictures(test: string, devices: Device[]) {
  await mkdir('test-results', { recursive: true })
  const name = test.replace(/[^\p{L}\p{N}]+/gu, '-')
  await Promise.all(
    devices.map(({ page }, index) =>
      page.screenshot({ path: `test-results/${name}-${index + 1}.png` }).catch(() => undefined),
    ),
  )
}
