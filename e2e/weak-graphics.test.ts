import { readFileSync } from 'node:fs'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CHROMIUM_FLAGS, provideChromium } from '../scripts/chromium.ts'
import type { Drawing } from './drawing-page.ts'
import { servePageModule } from './page-module.ts'
import { lightSlice } from './sample-images.ts'
import { outcomeOf } from './waiting.ts'

declare const drawing: Drawing

let site: Awaited<ReturnType<typeof servePageModule>>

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

async function open(browser: Browser, prepare: () => void, deviceScaleFactor = 1): Promise<Page> {
  const page = await browser.newPage({ deviceScaleFactor })
  await page.addInitScript(prepare)
  await page.goto(site.url)
  await page.waitForFunction('"drawing" in globalThis')
  return page
}

/** Remote desktops of hospitals have nothing that draws, rented computers a program in place of a graphics processor. */
const DEVICES = {
  'a remote desktop': { flags: ['--disable-software-rasterizer'], prepare: () => {} },
  'a rented computer': { flags: [], prepare: () => {} },
  'a phone': { flags: [], prepare: weaken },
}
type DeviceName = keyof typeof DEVICES
const NAMES = Object.keys(DEVICES) as DeviceName[]
const browsers = new Map<DeviceName, Browser>()
const pages = new Map<DeviceName, Page>()

beforeAll(async () => {
  site = await servePageModule('e2e/drawing-page.ts', ({ url }, response) => {
    if (!url?.startsWith('/images/')) return false
    response.end(readFileSync(`e2e${url}`))
    return true
  })
  const start = async (name: DeviceName) => {
    const { flags, prepare } = DEVICES[name]
    const browser = await chromium.launch({ executablePath: provideChromium(), args: [...CHROMIUM_FLAGS, ...flags] })
    browsers.set(name, browser)
    pages.set(name, await open(browser, prepare))
  }
  await Promise.all(NAMES.map(start))
})
afterAll(async () => {
  await Promise.all([...browsers.values()].map(browser => browser.close()))
  site?.close()
})

const PLACES = [
  [0, 0],
  [31, 0],
  [9, 20],
] as const
const colour = (x: number, y: number) => [8 * x, 8 * y, 255 - 8 * x]
const grey = (find: (value: number) => number) => (x: number, y: number) =>
  Array(3).fill(Math.min(Math.max(find(64 * x + 32 * y), 0), 1) * 255) as number[]

const KINDS = [
  ['rgb', colour, 0],
  ['rgb-planes', colour, 0],
  ['jpeg-baseline', colour, 6],
  ['shared-colours', colour, 12],
  ['explicit', grey(value => value / 2976), 2],
  ['inverted', grey(value => 1 - value / 2976), 2],
  ['falling', grey(value => 1 - value / 2976), 2],
  ['stray-bits', grey(value => value / 2976), 2],
  ['window', grey(value => (value - 500) / 1000), 2],
] as const

/** How often a colour picture is read from where it was drawn, and from how many samples for each of its pixels. */
const watchCopies = (device: DeviceName) =>
  pages.get(device)!.evaluate(async () => {
    const copies: number[] = []
    const { prototype } = WebGL2RenderingContext
    const { readPixels } = prototype
    prototype.readPixels = function (...place: unknown[]) {
      copies.push(this.getParameter(this.SAMPLES) as number)
      Reflect.apply(readPixels, this, place)
    }
    await drawing.draw('/images/rgb.dcm', [])
    prototype.readPixels = readPixels
    return copies
  })

test('only what a program has drawn in place of a graphics processor is read pixel by pixel, none with smooth edges', async () => {
  const copies = await outcomeOf(watchCopies('a rented computer'))
  expect(copies).toEqual(copies.map(() => 0))
  expect(copies).not.toEqual([])
  expect(await outcomeOf(watchCopies('a phone'))).toEqual([])
})

test.each(NAMES.flatMap(device => KINDS.map(kind => [device, ...kind] as const)))(
  'on %s, %s is drawn as it is',
  async (device, name, find, tolerance) => {
    const options = [`/images/${name}.dcm`, PLACES] as const
    const page = pages.get(device)!
    const colours = await page.evaluate(async ([url, places]) => drawing.draw(url, places), options)
    const expected = PLACES.flatMap(([x, y]) => find(x, y))
    const isNear = (value: number, i: number) => Math.abs(value - expected[i]) <= tolerance
    expect(colours.flat().map((value, i) => (isNear(value, i) ? expected[i] : value))).toEqual(expected)
  },
)

test.each(NAMES)('on %s, every part of an image stays where it belongs', async name => {
  const page = await open(browsers.get(name)!, DEVICES[name].prepare, 1.5) // remote desktops often enlarge everything
  const wide = lightSlice({ columns: 80, rows: 60, x: 60, y: 20 })
  const tall = lightSlice({ columns: 60, rows: 120, x: 40, y: 20 })
  const places = await page.evaluate(async files => drawing.follow(files), [[...wide], [...tall]])
  expect(places).toEqual({
    opened: [100, -50],
    moved: [130, -30],
    // Both turn the image around its own middle.
    mirrored: [-20, 120],
    restored: [-20, 120],
    enlarged: [-40, 240],
    next: [50, -200],
  })
})
