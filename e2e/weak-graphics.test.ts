/*
 * Draws sample images on several drawing devices in real pages and checks the colours, places and
 * sizes that come out. One set of devices is started before the tests and shared by them, so what
 * a test changes in a page has to be put back. Test data goes into the page as plain values, the
 * page draws through its global `drawing`, and numbers come back to be judged here. Single kinds
 * are compared with computed colours, while the last test compares the devices with each other.
 */
import { isDeepStrictEqual } from 'node:util'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import { DEVICE_NAMES, type DeviceName, startDrawingDevices } from './drawing-devices.ts'
import type { Drawing } from './drawing-page.ts'
import { lightSlice, slice } from './sample-images.ts'
import { outcomeOf } from './waiting.ts'

/**
 * Exists only in the page, so it may be used only inside a function given to `evaluate`.
 */
declare const drawing: Drawing

let devices: Awaited<ReturnType<typeof startDrawingDevices>>

beforeAll(async () => {
  devices = await startDrawingDevices()
})
// `devices` is still undefined if the start failed, hence the question mark.
afterAll(() => devices?.close())

const PLACES = [
  [0, 0],
  [31, 0],
  [9, 20],
] as const
/**
 * At [9, 20] this gives [72, 160, 183].
 */
const colour = (x: number, y: number) => [8 * x, 8 * y, 255 - 8 * x]
/**
 * `find` turns a stored value into a share of full brightness, which is cut to 0 to 1 and repeated
 * for red, green and blue. At [31, 0] the value is 1984: divided by 2976, the value at [31, 31],
 * it gives 170, while the window row gets 1.484 and so 255.
 */
const grey = (find: (value: number) => number) => (x: number, y: number) =>
  Array(3).fill(Math.min(Math.max(find(64 * x + 32 * y), 0), 1) * 255) as number[]

/**
 * The last entry of each row is how far a channel may be off, out of 255.
 */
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
  devices.getPage(device).evaluate(async () => {
    const copies: number[] = []
    const { prototype } = WebGL2RenderingContext
    const { readPixels } = prototype
    prototype.readPixels = function (...place: unknown[]) {
      // Noted before the real call; 0 means the framebuffer has no multisampling.
      copies.push(this.getParameter(this.SAMPLES) as number)
      Reflect.apply(readPixels, this, place)
    }
    await drawing.draw('/images/rgb.dcm', [])
    // The page serves later tests too, so the counting must not stay behind.
    prototype.readPixels = readPixels
    return copies
  })

test('only what a program has drawn in place of a graphics processor is read pixel by pixel, none with smooth edges', async () => {
  const copies = await outcomeOf(watchCopies('a rented computer'))
  expect(copies).toEqual(copies.map(() => 0))
  // An empty list would pass the line above, so this proves that something was read at all.
  expect(copies).not.toEqual([])
  expect(await outcomeOf(watchCopies('a phone'))).toEqual([])
})

test.each(DEVICE_NAMES.flatMap(device => KINDS.map(kind => [device, ...kind] as const)))(
  'on %s, %s is drawn as it is',
  async (device, name, find, tolerance) => {
    const options = [`/images/${name}.dcm`, PLACES] as const
    const colours = await devices.getPage(device).evaluate(async ([url, places]) => drawing.draw(url, places), options)
    // Computed here, because the functions in `KINDS` cannot be sent into the page.
    const expected = PLACES.flatMap(([x, y]) => find(x, y))
    const isNear = (value: number, i: number) => Math.abs(value - expected[i]) <= tolerance
    // Values near enough are replaced by the expected ones, so a failure shows only the channels
    // that are really off: with a tolerance of 6, 250 for 248 passes, and 240 stays visible.
    expect(colours.flat().map((value, i) => (isNear(value, i) ? expected[i] : value))).toEqual(expected)
  },
)

/** Until the test ends, a pixel of the page is so many of the screen. */
async function enlarge(page: Page, deviceScaleFactor: number) {
  const tools = await page.context().newCDPSession(page)
  const setFactor = async (deviceScaleFactor: number) => {
    const size = { ...page.viewportSize()!, mobile: false }
    await tools.send('Emulation.setDeviceMetricsOverride', { ...size, deviceScaleFactor })
    await page.waitForFunction(factor => devicePixelRatio === factor, deviceScaleFactor)
  }
  // Registered before the change, so the factor goes back to 1 even if the wait for 1.5 fails.
  onTestFinished(() => setFactor(1))
  await setFactor(deviceScaleFactor)
}

test.each(DEVICE_NAMES)('on %s, every part of an image stays where it belongs', async name => {
  const page = devices.getPage(name)
  await enlarge(page, 1.5) // as remote desktops often do with everything
  const wide = lightSlice({ columns: 80, rows: 60, x: 60, y: 20 })
  const tall = lightSlice({ columns: 60, rows: 120, x: 40, y: 20 })
  const places = await page.evaluate(async files => drawing.place(files), [[...wide], [...tall]])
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

test.each(DEVICE_NAMES)('on %s, an image fits its tile again also while a film runs', async name => {
  const square = [...lightSlice({ columns: 100, rows: 100, x: 50, y: 50 })]
  expect(await devices.getPage(name).evaluate(async file => drawing.reshape(file), square)).toBe(200)
})

/** Its values are as many as the device has counted. */
const PET = slice(1, 0, {
  [DICOM_TAGS.MODALITY]: ['CS', 'PT'],
  x00280010: ['US', [32]],
  x00280011: ['US', [32]],
  x00281052: ['DS', '0'],
  x00281053: ['DS', '2'],
  [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: [
    'OW',
    new Uint8Array(Int16Array.from({ length: 32 ** 2 }, (_, i) => i / 2).buffer),
  ],
})

/** Of each kind that is drawn in a way of its own, light and colours in turn. */
const NAMES = [
  'PET explicit rgb inverted palette-16 falling shared-colours signed rgb-planes window',
  'jpeg-baseline signed-bytes jpeg-2000 frames frame-groups rle stray-bits',
].flatMap(names => names.split(' '))
/** Each with the one after it, as if both were of one series. */
const PAIRS = NAMES.map((name, i) => [name, NAMES[(i + 1) % NAMES.length]] as const)
/**
 * For each channel, between the first device and another one.
 */
const TOLERANCE = 8

test('whatever is done to them, all kinds of images look alike on all devices', async () => {
  // The PET slice is made in this file, so it travels as a data address instead of a path.
  const pet = `data:application/dicom;base64,${Buffer.from(PET).toString('base64')}`
  const toUrl = (name: string) => (name === 'PET' ? pet : `/images/${name}.dcm`)
  const urls = PAIRS.map(([name, next]) => [toUrl(name), toUrl(next)] as const)
  // The first device is the yardstick for the rest.
  const [first, ...others] = await Promise.all(
    DEVICE_NAMES.map(name => devices.getPage(name).evaluate(async urls => drawing.follow(urls), urls)),
  )
  const isNear = (a: number[], b: number[]) => a.every((value, i) => Math.abs(value - b[i]) <= TOLERANCE)
  const differences = others.flatMap((other, device) =>
    Object.entries(first).flatMap(([step, tiles]) =>
      tiles.flatMap(({ colours, ...words }, i) => {
        // Colours may differ a little, but everything else about a tile must be equal.
        const { colours: otherColours, ...otherWords } = other[step][i]
        const pairs = colours.map((colour, place) => [colour, otherColours[place]] as const)
        const differing = pairs.filter(([a, b]) => !isNear(a, b)).map(pair => pair.join(' / '))
        const isSame = isDeepStrictEqual(otherWords, words) && !differing.length
        const images = PAIRS[i].join(', ')
        // `others` begins with the second device, hence the 1. A tile that agrees adds nothing, so
        // the final check lists all differences at once.
        return isSame ? [] : [{ device: DEVICE_NAMES[device + 1], images, step, words: [words, otherWords], differing }]
      }),
    ),
  )
  expect(differences).toEqual([])
})
