import { mkdir } from 'node:fs/promises'
import { setTimeout } from 'node:timers/promises'
import type { BrowserContext, BrowserContextOptions, CDPSession, Page, ViewportSize } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect } from 'vitest'
import type { SentMail } from '../server/mailbox.ts'
import { findWindowless } from '../scripts/chromium.ts'
import { closePrompt, sendLogin, solveCaptcha } from '../scripts/sign-in.ts'
import { DEMO_PASSWORD, startTestApp, type TestApp } from '../scripts/test-app.ts'
import * as inside from './app-inside.ts'

type Device = {
  page: Page
  problems: string[]
  /** Set where somebody was signed in by `enter`: what must be as before once everybody has signed out. */
  before?: { key: string; size: ViewportSize; traces: string }
  /** A test has changed the page in a way that can't be taken back. */
  isChanged?: boolean
  /** Of the browser's tools, whose settings end with them. */
  tools: CDPSession[]
}

const LASTING = {
  page: ['addInitScript', 'emulateMedia', 'exposeFunction', 'on', 'workers'],
  context: ['addInitScript', 'exposeBinding', 'grantPermissions', 'newPage', 'setOffline'],
}

/** As the settings of the back end have it. */
const RECONNECTION_MS = 60_000

const VIEWPORT = { width: 1280, height: 720 }

/** Each change costs a new layout of the page. */
async function resize(page: Page, size: ViewportSize) {
  const { width, height } = page.viewportSize()!
  if (width !== size.width || height !== size.height) await page.setViewportSize(size)
}

/** Pages with one key can stand for one another. What is a phone has its size for good. */
const keyOf = ({ viewport, ...options }: BrowserContextOptions) =>
  JSON.stringify(options.isMobile ? { viewport, ...options } : options)

/** So many pages wait for the next file. */
const MOST_SPARE = 3

function noteLastingChanges(device: Device) {
  const note = (target: object, names: string[]) => {
    for (const name of names) {
      const call = Reflect.get(target, name) as (...options: unknown[]) => unknown
      const noted = (...options: unknown[]) => {
        device.isChanged = true
        return call.apply(target, options)
      }
      Object.assign(target, { [name]: noted })
    }
  }
  const context = device.page.context()
  note(device.page, LASTING.page)
  note(context, LASTING.context)
  const openTools = context.newCDPSession.bind(context)
  context.newCDPSession = async page => {
    const tools = await openTools(page)
    device.tools.push(tools)
    return tools
  }
}

/** What a test does with requests may still be at work: it fails when the page goes, which says nothing. */
const unroute = (context: BrowserContext) =>
  Promise.all([context, ...context.pages()].map(target => target.unrouteAll({ behavior: 'ignoreErrors' })))

async function close(context: BrowserContext) {
  await unroute(context).catch(() => undefined) // the test may have closed it
  await context.close()
}

/**
 * Signs everybody out, so that no call of theirs still rings in the next test, and answers whether the next one finds the
 * page as if nobody had been there.
 */
async function clear({ page, before, isChanged, tools }: Device): Promise<boolean> {
  if (!before) return false
  const work = async () => {
    // An open dialog or menu is no part of a session.
    for (let i = 0; i < 2; i++) await page.keyboard.press('Escape')
    await inside.signOutAll(page)
    if (isChanged) return false
    await unroute(page.context())
    await Promise.all(tools.splice(0).map(one => one.detach().catch(() => undefined))) // the test may have ended it
    await inside.setReconnectionTime(page, RECONNECTION_MS)
    await resize(page, before.size)
    await page.mouse.move(0, 0)
    // What closes or fades out takes a moment.
    for (let attempt = 0; attempt < 10; attempt++) {
      if ((await inside.clearTraces(page)) === before.traces) return true
      await setTimeout(100)
    }
    return false
  }
  // A page that is closed, stuck or not the app's is no longer of use.
  return Promise.race([work().catch(() => false), setTimeout(10_000, false, { ref: false })])
}

/** Half of what WebAssembly costs goes into making it faster, which pays only for a page that stays open for long. */
const QUICK_START = '--js-flags=--liftoff-only'

/** What the files without flags of their own use one after the other. */
let shared: { app: TestApp; spare: Device[] } | undefined

/** Each file finds the back end as new, and may find pages that have known the one before. */
async function takeShared() {
  if (!shared) {
    const taken = { app: await startTestApp([QUICK_START], findWindowless()), spare: [] }
    globalThis.endShared = () => taken.app.close()
    return (shared = taken)
  }
  const { app, spare } = shared
  const pages = spare.map(({ page }) => page)
  await Promise.all(pages.map(page => inside.keepOffline(page, true)))
  await app.renewServer()
  await Promise.all(pages.map(page => inside.keepOffline(page, false)))
  return shared
}

/**
 * The built app for one test file. A test fails when a page reports an error that it didn't announce; the pages of a
 * failed test are kept as pictures in test-results. `flags`: of the browser.
 */
export function setUpApp(...flags: string[]) {
  let app: TestApp
  let devices: Device[] = []
  let expected: RegExp[] = []
  /** Left by earlier tests, with the app loaded and nobody signed in. */
  let spare: Device[] = []

  /** By its user name, or the part before the dot. */
  const findAccount = (user: string) =>
    app.server.demoAccounts.find(({ username }) => [username, username.split('.')[0]].includes(user))

  beforeAll(async () => {
    if (flags.length) app = await startTestApp(flags, findWindowless())
    else ({ app, spare } = await takeShared())
  })
  afterAll(async () => {
    if (flags.length) return app?.close()
    await Promise.all(spare.splice(MOST_SPARE).map(({ page }) => page.context().close()))
  })

  afterEach(async ({ task }) => {
    const opened = devices
    const unexpected = opened
      .flatMap(device => device.problems)
      .filter(problem => !expected.some(pattern => pattern.test(problem)))
    devices = []
    expected = []
    if (task.result?.state === 'fail' || unexpected.length) await takePictures(task.name, opened)
    const isFine = task.result?.state !== 'fail' && !unexpected.length
    await Promise.all(
      opened.map(async device => {
        if ((await clear(device)) && isFine) spare.push(device)
        else await close(device.page.context())
      }),
    )
    expect(unexpected, 'errors that the pages reported').toEqual([])
  })

  const takeSpare = (options: BrowserContextOptions): Device | undefined => {
    const place = spare.findIndex(({ before }) => before!.key === keyOf(options))
    const [device] = place < 0 ? [] : spare.splice(place, 1)
    if (device) devices.push(device)
    return device
  }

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
      devices.push({ page, problems, tools: [] })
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

    /**
     * A device with somebody signed in: `enter('anna')`. Where an earlier test has left one that is as good as new, that
     * takes a fifth of the time. For a test that changes nothing of the page but what ends with the session.
     */
    async enter(user: string, options: BrowserContextOptions = {}): Promise<Page> {
      const page = await this.openUsed(options)
      await this.signIn(page, user)
      return page
    },

    /** The sign-in form where somebody may have been before, for a test in which the start of the app has no part. */
    async openUsed(options: BrowserContextOptions = {}): Promise<Page> {
      const { page, problems } = takeSpare(options) ?? (await this.openSpare(options))
      problems.length = 0
      await resize(page, options.viewport ?? VIEWPORT)
      await page.evaluate(() => localStorage.clear())
      return page
    },

    /** A device that other tests can use too. */
    async openSpare(options: BrowserContextOptions): Promise<Device> {
      const page = await this.open('/', options)
      const device = devices.find(device => device.page === page)!
      await page.getByLabel('Username').waitFor()
      await page.waitForFunction(() => globalThis.root?.oAuthStore)
      device.before = { key: keyOf(options), size: page.viewportSize()!, traces: await inside.clearTraces(page) }
      noteLastingChanges(device)
      return device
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
