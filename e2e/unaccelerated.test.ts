/*
 * Draws sample images in a Chromium that has no WebGL, and compares a few pixels with what the
 * images should hold. One server gives out both the drawing page and the images, and one page
 * serves all cases. The expected colours are computed from the place of a pixel, not read from a
 * stored picture.
 */
import { readFileSync } from 'node:fs'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CHROMIUM_FLAGS, provideChromium } from '../scripts/chromium.ts'
import type { Drawing } from './drawing-page.ts'
import { servePageModule } from './page-module.ts'

declare const drawing: Drawing

let site: Awaited<ReturnType<typeof servePageModule>>
let browser: Browser
let page: Page

beforeAll(async () => {
  site = await servePageModule('e2e/drawing-page.ts', ({ url }, response) => {
    // False leaves a request to the page server, true says that it has been answered here.
    if (!url?.startsWith('/images/')) return false
    response.end(readFileSync(`e2e${url}`))
    return true
  })
  // As on the remote desktops of hospitals.
  const args = [...CHROMIUM_FLAGS, '--disable-software-rasterizer']
  browser = await chromium.launch({ executablePath: provideChromium(), args })
  page = await browser.newPage()
  await page.goto(site.url)
  // The page may count as loaded before its module has set the global that the tests call.
  await page.waitForFunction('"drawing" in globalThis')
})
afterAll(async () => {
  await browser?.close()
  site?.close()
})

const PLACES = [
  [0, 0],
  [31, 0],
  [9, 20],
] as const
const colour = (x: number, y: number) => [8 * x, 8 * y, 255 - 8 * x]
/**
 * The stored value grows to 2976 at the place 31, 31. At 31, 0 it is 1984, two thirds of that,
 * which gives a grey of 170. What a window cuts off ends at 0 or 255.
 */
const grey = (find: (value: number) => number) => (x: number, y: number) =>
  Array(3).fill(Math.min(Math.max(find(64 * x + 32 * y), 0), 1) * 255) as number[]

test.each([
  ['rgb', colour, 0],
  ['rgb-planes', colour, 0],
  ['jpeg-baseline', colour, 6],
  ['shared-colours', colour, 12],
  ['explicit', grey(value => value / 2976), 2],
  ['falling', grey(value => 1 - value / 2976), 2],
  ['stray-bits', grey(value => value / 2976), 2],
  ['window', grey(value => (value - 500) / 1000), 2],
])('without a graphics processor, %s is drawn as it is', async (name, find, tolerance) => {
  // Without this check the test could pass on a machine that draws with WebGL after all.
  expect(await page.evaluate(() => document.createElement('canvas').getContext('webgl2'))).toBeNull()
  const colours = await page.evaluate(([url, places]) => drawing.draw(url, places), [
    `/images/${name}.dcm`,
    PLACES,
  ] as const)
  const expected = PLACES.map(([x, y]) => find(x, y))
  const distances = colours.flat().map((value, i) => Math.abs(value - expected.flat()[i]))
  expect(Math.max(...distances), JSON.stringify({ colours, expected })).toBeLessThanOrEqual(tolerance)
})
