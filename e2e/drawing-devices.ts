import { readFileSync } from 'node:fs'
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { CHROMIUM_FLAGS, provideQuickest } from '../scripts/chromium.ts'
import { servePageModule } from './page-module.ts'

/** Has a graphics processor that draws only whole numbers of one byte smoothly, as most phones do. */
const weaken = () => {
  const { prototype } = WebGL2RenderingContext
  const getExtension: (name: string) => unknown = prototype.getExtension
  const getParameter: (name: number) => unknown = prototype.getParameter
  const UNMASKED_RENDERER = 0x9246
  const withoutLongNumbers = function (this: WebGL2RenderingContext, name: string) {
    return name === 'OES_texture_float_linear' ? null : getExtension.call(this, name)
  }
  const withProcessor = function (this: WebGL2RenderingContext, name: number) {
    return name === UNMASKED_RENDERER || name === this.RENDERER ? 'Adreno (TM) 640' : getParameter.call(this, name)
  }
  Object.assign(prototype, { getExtension: withoutLongNumbers, getParameter: withProcessor })
}

/** Remote desktops of hospitals have nothing that draws, rented computers a program in place of a graphics processor. */
const DEVICES = {
  'a remote desktop': { flags: ['--disable-software-rasterizer'], prepare: () => {} },
  'a rented computer': { flags: [], prepare: () => {} },
  'a phone': { flags: [], prepare: weaken },
}
export type DeviceName = keyof typeof DEVICES
export const DEVICE_NAMES = Object.keys(DEVICES) as DeviceName[]

/** Side by side. A window that is moved to the second one keeps the size of its page, on smaller pixels. */
const SCREENS = '--screen-info={1280x800}{1280x800 devicePixelRatio=1.5}'

/** Browsers that draw in different ways, each with a page that has the `drawing` of `drawing-page.ts`. */
export async function startDrawingDevices(options?: BrowserContextOptions) {
  const site = await servePageModule('e2e/drawing-page.ts', ({ url }, response) => {
    if (!url?.startsWith('/images/')) return false
    response.end(readFileSync(`e2e${url}`))
    return true
  })
  const browsers = new Map<DeviceName, Browser>()
  const pages = new Map<DeviceName, Page>()
  const open = async (name: DeviceName, options?: BrowserContextOptions): Promise<Page> => {
    const page = await browsers.get(name)!.newPage(options)
    await page.addInitScript(DEVICES[name].prepare)
    await page.goto(site.url)
    await page.waitForFunction('"drawing" in globalThis')
    return page
  }
  await Promise.all(
    DEVICE_NAMES.map(async name => {
      const args = [...CHROMIUM_FLAGS, SCREENS, ...DEVICES[name].flags]
      browsers.set(name, await chromium.launch({ executablePath: provideQuickest(), args }))
      pages.set(name, await open(name, options))
    }),
  )
  return {
    getPage: (name: DeviceName) => pages.get(name)!,
    async close() {
      await Promise.all([...browsers.values()].map(browser => browser.close()))
      site.close()
    },
  }
}
