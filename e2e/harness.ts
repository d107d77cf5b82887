import type { Browser, BrowserContextOptions, Page, ViewportSize } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect } from 'vitest'
import type { SentMail } from '../server/mailbox.ts'
import { findWindowless } from '../scripts/chromium.ts'
import { closePrompt, sendLogin, solveCaptcha } from '../scripts/sign-in.ts'
import { DEMO_PASSWORD, launchTestBrowser, startTestServer, type TestServer } from '../scripts/test-app.ts'
import * as inside from './app-inside.ts'
import { rememberState } from './page-state.ts'
import { type Device, UsedPages } from './used-pages.ts'
import { outcomeOf } from './waiting.ts'

/** What a test does with requests may still be at work: it fails when the page goes, which says nothing. */
async function close({ page }: Device) {
  const context = page.context()
  const targets = [context, ...context.pages()]
  await Promise.all(targets.map(target => target.unrouteAll({ behavior: 'ignoreErrors' }))).catch(() => undefined) // the test may have closed it
  await context.close()
}

/** Each change costs a new layout of the page. */
async function resize(page: Page, size: ViewportSize) {
  const { width, height } = page.viewportSize()!
  if (width !== size.width || height !== size.height) await page.setViewportSize(size)
}

/** Half of what WebAssembly costs goes into making it faster, which pays only for a page that stays open for long. */
const QUICK_START = '--js-flags=--liftoff-only'

/** What records a test looks into frames that let nobody in. */
const RECORDING_REFUSED = /^Blocked script execution in 'about:srcdoc'/

const VIEWPORT = { width: 1280, height: 720 }

/** A browser and a back end, with pages that tests have left as new. */
type Stage = { browser: Browser; server: TestServer; usedPages: UsedPages; isUsed: boolean }

async function openStage(flags: string[]): Promise<Stage> {
  const [browser, server] = await Promise.all([launchTestBrowser(flags, findWindowless()), startTestServer()])
  return { browser, server, usedPages: new UsedPages(), isUsed: false }
}

async function closeStage({ browser, server }: Stage) {
  await browser.close()
  await server.close()
}

/** What the files without flags of their own use one after the other. */
let shared: Promise<Stage> | undefined

function takeShared(): Promise<Stage> {
  globalThis.endShared ??= async () => shared && closeStage(await shared)
  // A browser that didn't start once is tried again by the next file.
  return (shared ??= openStage([QUICK_START]).catch(error => {
    shared = undefined
    throw error
  }))
}

/** Nothing of the tests before is left: the back end begins anew, and pages only stay where they are proven to be as new. */
async function renewStage(stage: Stage) {
  if (stage.isUsed) await stage.server.renew()
  stage.isUsed = true
}

/**
 * The built app for one test file. No test can feel another one: each finds a new back end, and devices that are new or
 * proven to be as new. A test fails when a page reports an error that it didn't announce. `flags`: of the browser.
 */
export function setUpApp(...flags: string[]) {
  let stage: Stage
  let devices: Device[]
  let expected: RegExp[]
  let reported: string[]

  /** By its user name, or the part before the dot. */
  const findAccount = (user: string) =>
    stage.server.demoAccounts.find(({ username }) => [username, username.split('.')[0]].includes(user))

  beforeAll(async () => {
    stage = await outcomeOf(flags.length ? openStage(flags) : takeShared())
  })
  afterAll(() => (flags.length ? stage && closeStage(stage) : stage?.usedPages.shorten()))

  beforeEach(async ({ onTestFinished }) => {
    devices = []
    expected = []
    await renewStage(stage)
    // After all that the file itself ends, even where that fails; the last of these is the first to run.
    onTestFinished(async ({ task }) => {
      const end = async (device: Device) => {
        if (task.result?.state !== 'pass' || !(await stage.usedPages.giveBack(device))) await close(device)
      }
      await Promise.all(devices.map(end))
    })
    onTestFinished(() => {
      const unexpected = reported.filter(problem => !expected.some(pattern => pattern.test(problem)))
      expect(unexpected, 'errors that the pages reported').toEqual([])
    })
  })
  // Before the test ends what its pages may still ask for, such as an archive.
  afterEach(() => {
    reported = devices.flatMap(({ problems }) => problems)
  })

  return {
    get url() {
      return stage.server.url
    },

    get turnSecret() {
      return stage.server.turnSecret
    },

    /** The id of a demo account. */
    idOf: (user: string) => findAccount(user)!.id,

    /** Opens the app on a new device: a browser with a storage of its own. */
    async open(path = '/', options: BrowserContextOptions = {}): Promise<Page> {
      const used = await stage.usedPages.take(options, false)
      if (used) return this.reuse(used, options, path)
      const context = await stage.browser.newContext({ baseURL: stage.server.url, locale: 'en-US', ...options })
      // The browser would ask the system for an installed app, with a dialog that no test can answer.
      await context.addInitScript(() => {
        const { open } = window
        window.open = (url, ...rest) => (String(url).startsWith('quorl-') ? null : open.call(window, url, ...rest))
        // Each page has the focus here, and a blinking caret is most of what one costs that waits.
        const still = new CSSStyleSheet()
        still.replaceSync(':root { caret-animation: manual }')
        document.adoptedStyleSheets.push(still)
      })
      const page = await context.newPage()
      const problems: string[] = []
      const device = { page, problems }
      devices.push(device)
      page.on('pageerror', error => problems.push(String(error.stack ?? error)))
      page.on('console', message => {
        if (message.type() === 'error' && !RECORDING_REFUSED.test(message.text()))
          problems.push(`${message.text()} (${message.location().url})`)
      })
      // The app asks before a tab with a session is left; any other dialog is a surprise.
      page.on('dialog', dialog => {
        if (dialog.type() !== 'beforeunload') problems.push(`Dialog: ${dialog.message()}`)
        dialog.accept().catch(() => undefined)
      })
      stage.usedPages.watch(device, options, options.baseURL ?? stage.server.url)
      await page.goto(path)
      return page
    },

    async reuse(device: Device, options: BrowserContextOptions, path?: string) {
      devices.push(device)
      device.problems.length = 0
      await resize(device.page, options.viewport ?? VIEWPORT)
      if (path) await device.page.goto(path)
      return device.page
    },

    /** A device with so many bytes of room, before it stores anything: browsers remember for a while how much there was. */
    async openSmall(bytes: number) {
      const page = await this.open('about:blank')
      const devtools = await page.context().newCDPSession(page)
      const setRoom = (quotaSize?: number) =>
        devtools.send('Storage.overrideQuotaForOrigin', { origin: new URL(stage.server.url).origin, quotaSize })
      await setRoom(bytes)
      await page.goto('/')
      return { page, setRoom }
    },

    restartServer: (meanwhile?: () => Promise<unknown>) => stage.server.restart(meanwhile),

    /** Looks something up or brings it about in the back end: `control('GET captcha')`, `control('POST lock', { account })`. */
    async control<T = unknown>(request: string, body?: object): Promise<T> {
      const [method, path] = request.split(' ')
      const response = await fetch(`${stage.server.url}/_control/${path}`, {
        method,
        body: body && JSON.stringify(body),
      })
      if (!response.ok) throw new Error(`${request}: ${await response.text()}`)
      return response.json() as Promise<T>
    },

    /** The degrees that the newest picture has to be turned by. */
    async readCaptcha(): Promise<number> {
      return (await this.control<{ answer: number }>('GET captcha')).answer
    },

    solveCaptcha: (page: Page) => solveCaptcha(page, stage.server.url),

    /** Fills in the sign-in form and sends it. */
    sendLogin: (page: Page, user: string, password = DEMO_PASSWORD) =>
      sendLogin(page, findAccount(user)?.username ?? user, password),

    closePrompt,

    /** The desktop app offers it at the first sign-in. It comes by itself: only its buttons answer, once they can. */
    closeIntroduction: (page: Page) =>
      page.getByRole('dialog', { name: 'Watch the introduction?' }).getByRole('button', { name: 'Cancel' }).click(),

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

    /** A device with somebody signed in: `enter('anna')`. It is as new, though an earlier test may have used its page. */
    async enter(user: string, options: BrowserContextOptions = {}): Promise<Page> {
      const page = await this.openForm(options)
      await this.signIn(page, user)
      return page
    },

    /** The sign-in form, for a test in which the start of the app has no part. */
    async openForm(options: BrowserContextOptions = {}): Promise<Page> {
      const used = await stage.usedPages.take(options, true)
      if (used) return this.reuse(used, options)
      const page = await this.open('/', options)
      await page.getByLabel('Username').waitFor()
      await page.waitForFunction(() => globalThis.root?.oAuthStore)
      await rememberState(page)
      return page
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
