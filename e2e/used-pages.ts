import { setTimeout } from 'node:timers/promises'
import type { BrowserContext, BrowserContextOptions, CDPSession, Page, Route } from 'playwright-core'
import { onTestFinished } from 'vitest'
import * as inside from './app-inside.ts'
import { findReplaced, findTraces } from './page-state.ts'

/** A page that stays, and errors that it reports. */
export type Device = { page: Page; problems: string[] }
type Used = { device: Device; key: string; site: string; isChanged: boolean; isAsNew: boolean }

/** What tests do with pages and their contexts that ends with the session. All else may last longer. */
const PASSING = new Set([
  ...['$', '$$', '$eval', '$$eval', 'blur', 'bringToFront', 'browser', 'check', 'click', 'close', 'content', 'context'],
  ...['cookies', 'dblclick', 'dispatchEvent', 'dragAndDrop', 'evaluate', 'evaluateHandle', 'fill', 'focus', 'frame'],
  ...['frameLocator', 'frames', 'getAttribute', 'getByAltText', 'getByLabel', 'getByPlaceholder', 'getByRole'],
  ...[
    'getByTestId',
    'getByText',
    'getByTitle',
    'hover',
    'innerHTML',
    'innerText',
    'inputValue',
    'isClosed',
    'isVisible',
  ],
  // The app that is left so is never taken for a new one.
  ...['goBack', 'goForward', 'goto', 'reload', 'waitForNavigation'],
  ...['locator', 'mainFrame', 'opener', 'pages', 'press', 'screenshot', 'selectOption', 'setInputFiles'],
  ...[
    'setViewportSize',
    'storageState',
    'tap',
    'textContent',
    'title',
    'type',
    'uncheck',
    'url',
    'video',
    'viewportSize',
  ],
  ...['waitForEvent', 'waitForFunction', 'waitForLoadState', 'waitForRequest', 'waitForResponse', 'waitForSelector'],
  ...['waitForTimeout', 'waitForURL'],
  // What waiting for an event is made of.
  ...['addListener', 'emit', 'eventNames', 'getMaxListeners', 'listenerCount', 'listeners', 'off', 'rawListeners'],
  ...['removeAllListeners', 'removeListener', 'setMaxListeners'],
])

/** Calls `onChange` before anything is done to a page that may last. */
function watchChanges(page: Page, onChange: () => void) {
  for (const target of [page, page.context()] as object[]) {
    for (let type = Object.getPrototypeOf(target); type !== Object.prototype; type = Object.getPrototypeOf(type)) {
      for (const name of Object.getOwnPropertyNames(type)) {
        const call: unknown = Object.getOwnPropertyDescriptor(type, name)?.value
        if (typeof call !== 'function' || /^(_|constructor$)/.test(name) || PASSING.has(name)) continue
        if (Object.hasOwn(target, name)) continue
        const value = (...options: unknown[]) => {
          onChange()
          return Reflect.apply(call, target, options) as unknown
        }
        Object.defineProperty(target, name, { configurable: true, writable: true, value })
      }
    }
  }
  const { clock } = page
  Object.defineProperty(page, 'clock', { get: () => (onChange(), clock) })
}

/** What is a phone has its size for good. */
const keyOf = ({ viewport, ...options }: BrowserContextOptions) =>
  JSON.stringify(options.isMobile ? { viewport, ...options } : options)

/** So many wait for the next file. */
const MOST_SPARE = 4

/** What closes or fades out takes a moment. Each look costs as much as a press on a button. */
const WAITS_MS = [100, 200, 400, 800]

/** By the type's own method: what a test asks of the context itself ends the page. */
function openOwnTools(page: Page): Promise<CDPSession> {
  const context = page.context()
  const { newCDPSession } = Object.getPrototypeOf(context) as BrowserContext
  return newCDPSession.call(context, page)
}

/** The browser's tools, for what ends with them: a finger, files that are dropped, a network that is gone. */
export async function openTools(page: Page): Promise<CDPSession> {
  const tools = await openOwnTools(page)
  onTestFinished(() => tools.detach().catch(() => undefined)) // the page may be gone
  return tools
}

/** A second tab of the same device, until the test ends. */
export async function openTab(page: Page): Promise<Page> {
  const context = page.context()
  const { newPage } = Object.getPrototypeOf(context) as BrowserContext
  const tab = await newPage.call(context)
  onTestFinished(() => tab.close())
  return tab
}

/** Answers requests in the place of their server until the test ends. */
export async function answerRequests(page: Page, address: string, answer: (route: Route) => Promise<unknown>) {
  const { route, unrouteAll } = Object.getPrototypeOf(page) as Page
  await route.call(page, address, answer)
  onTestFinished(() => unrouteAll.call(page, { behavior: 'ignoreErrors' }).catch(() => undefined)) // the page may be gone
}

/** Nothing of the site runs any more, and nothing that it has stored or fetched is left: what starts next does so on a new device. */
async function empty({ device: { page }, site }: Used) {
  const sites = new Set([site, page.url()].map(url => new URL(url).origin))
  await page.evaluate(() => {
    sessionStorage.clear()
    window.name = ''
  })
  await page.goto(new URL('/favicon.svg', site).href, { timeout: 10_000 })
  const devtools = await openOwnTools(page)
  for (const origin of sites) await devtools.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' })
  await devtools.send('Network.clearBrowserCache')
  await devtools.detach()
}

/**
 * Pages for later tests, which cost a fifth of new ones. The app goes on in a page only when it is proven to be as it was
 * before anybody used it; elsewhere it starts again, with nothing stored. What a test has done to the browser itself ends
 * the page, unless it is known to pass.
 */
export class UsedPages {
  private readonly taken = new Map<Device, Used>()
  private readonly spare: Used[] = []

  /** From before anybody uses it. */
  watch(device: Device, options: BrowserContextOptions, site: string) {
    const used: Used = { device, key: keyOf(options), site, isChanged: false, isAsNew: false }
    watchChanges(device.page, () => (used.isChanged = true))
    this.taken.set(device, used)
  }

  /** With the app as it starts, where `isAsNew`, or else with nothing: a third of what a new page costs is saved. */
  async take(options: BrowserContextOptions, isAsNew: boolean): Promise<Device | undefined> {
    const alike = this.spare.filter(({ key }) => key === keyOf(options))
    const fitting = alike.filter(used => used.isAsNew === isAsNew)
    // One that is as new is worth more where the next test wants it so.
    const [used] = fitting.length || isAsNew ? fitting : alike.slice(1)
    if (!used) return
    this.spare.splice(this.spare.indexOf(used), 1)
    try {
      if (used.isAsNew) await inside.keepOffline(used.device.page, false)
      if (used.isAsNew && !isAsNew) await empty(used)
      this.taken.set(used.device, used)
      return used.device
    } catch {
      return await this.take(options, isAsNew) // it has crashed meanwhile, which is no other test's fault
    }
  }

  /** False for a page that has to be closed. */
  async giveBack(device: Device): Promise<boolean> {
    const used = this.taken.get(device)
    this.taken.delete(device)
    if (!used || used.isChanged) return false
    const { page } = device
    // A page that is closed, stuck or not the app's is no longer of use.
    const inTime = (work: Promise<boolean>) =>
      Promise.race([work.catch(() => false), setTimeout(15_000, false, { ref: false })])
    used.isAsNew = await inTime(this.clear(page))
    const isUseful = used.isAsNew || (await inTime(empty(used).then(() => page.context().pages().length === 1)))
    if (isUseful) this.spare.push(used)
    return isUseful
  }

  private async clear(page: Page): Promise<boolean> {
    for (let i = 0; i < 2; i++) await page.keyboard.press('Escape') // an open dialog or menu is no part of a session
    await inside.signOutAll(page)
    await inside.forgetLink(page)
    await page.mouse.move(0, 0)
    if ((await findReplaced(page)).length) return false
    for (const wait of WAITS_MS) {
      if (!(await findTraces(page)).length) {
        // What the back end announces to others meanwhile, such as a new version, is nothing for the next test.
        await inside.keepOffline(page, true)
        return true
      }
      await setTimeout(wait)
    }
    return false
  }

  async shorten() {
    await Promise.all(this.spare.splice(MOST_SPARE).map(({ device }) => device.page.context().close()))
  }
}
