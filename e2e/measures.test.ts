/*
 * Draws on images in real browsers with the mouse and compares the sizes that appear in the page
 * with the expected ones. A test takes a page of one of the devices started in `beforeAll`, opens
 * images through the page's `drawing` object and gets back the offset that turns places in the
 * image into places of the mouse. The pages are shared between the tests, so a test that moves a
 * window has to put it back. Besides sizes, the tests look at hidden images, a second screen and a
 * crashed graphics process.
 */
import { setTimeout } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { ViewerMouseTool as Tool } from '../src/core/viewer/viewer-tools.ts'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import type { DicomElements } from '../src/imaging/files/test-dicom.ts'
import { DEVICE_NAMES, startDrawingDevices } from './drawing-devices.ts'
import type { Drawing } from './drawing-page.ts'
import { slice } from './sample-images.ts'
import { outcomeOf } from './waiting.ts'

declare const drawing: Drawing

let devices: Awaited<ReturnType<typeof startDrawingDevices>>

beforeAll(async () => {
  devices = await startDrawingDevices({ viewport: null }) // they are as large as their windows, which can be moved
})
afterAll(() => devices?.close())

/** Of the images and of the elements that show them: a pixel of the one is one of the other. */
const SIZE = 200
/**
 * It names no pixel spacing itself. The tests expect 50.0 mm for 100 of its pixels, so 0.5 mm for
 * each.
 */
const WIDE: DicomElements = {
  x00280010: ['US', [SIZE]],
  x00280011: ['US', [SIZE]],
  [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(SIZE * SIZE * 2)],
}
const X_RAY: DicomElements = {
  ...WIDE,
  [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.1.1'],
  [DICOM_TAGS.MODALITY]: ['CS', 'DX'],
  x00181164: ['DS', '0.2\\0.2'],
}
/**
 * An empty spacing, spread after the other elements, leaves an X-ray with only the 0.2 mm that a
 * pixel has on the detector.
 */
const onDetector = { x00280030: ['DS', ''] } satisfies DicomElements
/**
 * The size on the detector is divided by this factor: 0.2 mm / 1.25 = 0.16 mm, so 100 pixels are
 * 16.0 mm in the patient.
 */
const enlarged = (factor: string) => ({ x00181114: ['DS', factor] }) satisfies DicomElements
/**
 * Later spreads win, so class and modality replace those of the X-ray while its 0.2 mm stay. With
 * distances of 650 and 520 the factor is 650 / 520 = 1.25, the same as in the enlarged X-ray.
 */
const MAMMOGRAM: DicomElements = {
  ...X_RAY,
  ...onDetector,
  [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.1.2'],
  [DICOM_TAGS.MODALITY]: ['CS', 'MG'],
}
/** `size`: of a pixel, in centimetres. */
const ultrasound = (size: number): DicomElements => ({
  ...WIDE,
  ...onDetector,
  [DICOM_TAGS.MODALITY]: ['CS', 'US'],
  x00186011: [
    'SQ',
    [
      {
        x00186012: ['US', [1]],
        x00186014: ['US', [1]],
        x00186018: ['UL', [0]],
        x0018601a: ['UL', [0]],
        x0018601c: ['UL', [SIZE]],
        x0018601e: ['UL', [SIZE]],
        x00186024: ['US', [3]],
        x00186026: ['US', [3]],
        x0018602c: ['FD', [size]],
        x0018602e: ['FD', [size]],
      },
    ],
  ],
})

/** 100 of an image's pixels across, a square of 100 times 100, the way around it, and the circle inside. */
type Sizes = [length: string, square: string, perimeter: string, circle: string]

/** A series of images, of which the last one is measured. */
const KINDS: Readonly<Record<string, { images: DicomElements[]; sizes: Sizes; note?: string }>> = {
  CT: { images: [WIDE], sizes: ['50.0 mm', '2500 mm²', '200 mm', '1963 mm²'] },
  'an X-ray': {
    images: [{ ...X_RAY, ...onDetector }],
    sizes: ['20.0 mm', '400 mm²', '80.0 mm', '314 mm²'],
    note: ' (not calibrated)',
  },
  'an enlarged X-ray': {
    images: [{ ...X_RAY, ...onDetector, ...enlarged('1.25') }],
    sizes: ['16.0 mm', '256 mm²', '64.0 mm', '201 mm²'],
  },
  'an X-ray behind one that is enlarged otherwise': {
    images: [
      { ...X_RAY, ...onDetector, ...enlarged('2') },
      { ...X_RAY, ...onDetector, ...enlarged('1.25') },
    ],
    sizes: ['16.0 mm', '256 mm²', '64.0 mm', '201 mm²'],
  },
  'an X-ray on its detector behind an enlarged one': {
    images: [
      { ...X_RAY, ...onDetector, ...enlarged('2') },
      { ...X_RAY, ...onDetector },
    ],
    sizes: ['20.0 mm', '400 mm²', '80.0 mm', '314 mm²'],
    note: ' (not calibrated)',
  },
  'a mammogram from nearer to the source behind one on the detector': {
    images: [
      { ...MAMMOGRAM, ...enlarged('1') },
      { ...MAMMOGRAM, x00181110: ['DS', '650'], x00181111: ['DS', '520'] },
    ],
    sizes: ['16.0 mm', '256 mm²', '64.0 mm', '201 mm²'],
  },
  'an ultrasound behind one that looks less deep': {
    images: [ultrasound(0.01), ultrasound(0.02)],
    sizes: ['2.00 cm', '4.00 cm²', '8.00 cm', '3.14 cm²'],
  },
  'an image without a scale behind one of the same size': {
    images: [
      { ...WIDE, x00280030: ['DS', '1\\1'] },
      { ...WIDE, ...onDetector },
    ],
    sizes: ['100 px', '10000 px²', '400 px', '7854 px²'],
  },
  'an image without a scale': {
    images: [{ ...WIDE, ...onDetector }],
    sizes: ['100 px', '10000 px²', '400 px', '7854 px²'],
  },
}

/**
 * Sizes begin with a digit or with one of these two words. Other texts of the drawing are left out
 * of the comparison.
 */
const isSize = (line: string) => /^(Area|Perimeter|\d)/.test(line)

/**
 * The square has sides of 100 pixels and its corners are listed in order around it, so that the
 * outline can follow them and close at the first.
 */
const CORNERS = [
  [50, 50],
  [150, 50],
  [150, 150],
  [50, 150],
] as const

/**
 * From here to [150, 100] is a radius of 50 pixels: at 0.5 mm each, 25² × π = 1963 mm². The
 * ellipse ends at [150, 150] and so has both half axes of 50, hence the same area.
 */
const MIDDLE = [100, 100] as const

/** How a hand draws with each tool: from the first place on, or by a press at each. */
const TOOLS = {
  length: [Tool.AntnLength, CORNERS.slice(0, 2)],
  outline: [Tool.AntnFreehand, [...CORNERS, CORNERS[0]]],
  rectangle: [Tool.AntnRectangle, [CORNERS[0], CORNERS[2]]],
  circle: [Tool.AntnCircle, [MIDDLE, [150, 100]]],
  ellipse: [Tool.AntnEllipse, [MIDDLE, CORNERS[2]]],
  angle: [Tool.AntnAngle, [CORNERS[1], CORNERS[0]], CORNERS[2]],
} as const

/** A press that follows a click sooner is taken for its second half. */
const DOUBLE_CLICK_MS = 400
/**
 * It starts that far in the past so that the first press has no earlier click to wait for. It is
 * shared by all tests of the table, since the last tool of one is followed by the first tool of
 * the next.
 */
let clicked = -DOUBLE_CLICK_MS

/**
 * The function runs in the page and sees nothing of this module, so files, size and tool have to
 * be handed over as an argument.
 */
const ask = (page: Page, files: Uint8Array<ArrayBuffer>[], tool: Tool) =>
  page.evaluate(async ([files, size, tool]) => drawing.open(files, size, tool), [files, SIZE, tool] as const)

test.each(DEVICE_NAMES.flatMap(device => Object.keys(KINDS).map(kind => [device, kind] as const)))(
  'on %s, lengths and areas in %s are those in the patient, and say so where nobody knows them',
  async (device, kind) => {
    const { images, sizes, note = '' } = KINDS[kind]
    // The note belongs to lengths and areas alike. The angle below goes without it, as it needs no
    // scale.
    const [length, area, perimeter, circle] = sizes.map(size => size + note)
    const page = devices.getPage(device)
    const texts: Record<keyof typeof TOOLS, string[]> = {
      length: [length],
      outline: [`Area: ${area}`, `Perimeter: ${perimeter}`],
      rectangle: [`Area: ${area}`],
      circle: [`Area: ${circle}`],
      ellipse: [`Area: ${circle}`],
      angle: ['45.0 °'],
    }
    const files = images.map((elements, i) => slice(i, 0, elements))
    // Later places are counted from the image's own corner, and this offset is added to each of
    // them.
    const [left, top] = await outcomeOf(ask(page, files, Tool.AntnLength))
    for (const [name, [tool, [first, ...others], last]] of Object.entries(TOOLS)) {
      await page.evaluate(async tool => drawing.take(tool), tool)
      await page.mouse.move(left + first[0], top + first[1])
      // Waits until 450 ms after the last click. If that has passed already, the delay is negative
      // and the timer fires almost at once.
      await setTimeout(clicked + DOUBLE_CLICK_MS + 50 - performance.now())
      await page.mouse.down()
      for (const [x, y] of others) await page.mouse.move(left + x, top + y, { steps: 2 })
      await page.mouse.up()
      // Only the angle has a second step: its first line is dragged from [150, 50] to [50, 50],
      // then a click at [150, 150] sets the other leg. Between the two legs at [50, 50] lie 45°.
      if (last) {
        await page.mouse.click(left + last[0], top + last[1])
        clicked = performance.now()
      }
      const readSizes = async () => (await page.locator('svg text tspan').allTextContents()).filter(isSize)
      // The whole list has to match, so sizes left over from the tool before would fail it as
      // well.
      await expect.poll(readSizes, { message: name }).toEqual(texts[name as keyof typeof TOOLS])
    }
  },
)

// With two images there is another one to turn to. The line still has to measure 100 × 0.5 mm.
test('a line has its whole length also for who turns to another image as soon as it is drawn', async () => {
  const page = devices.getPage('a rented computer')
  const files = [1, 2].map(i => slice(i, 1000, WIDE))
  await outcomeOf(ask(page, files, Tool.AntnLength))
  expect(await outcomeOf(page.evaluate(async () => drawing.drawInPassing()))).toBe('50.0 mm')
})

test('a picture shows neither pixels nor marks of an image that another, damaged one has taken out of sight', async () => {
  const page = devices.getPage('a rented computer')
  const [left, top] = await outcomeOf(ask(page, [slice(1, 1000, WIDE)], Tool.AntnLength))
  await page.mouse.move(left + 50, top + 50)
  await page.mouse.down()
  await page.mouse.move(left + 150, top + 50, { steps: 2 })
  await page.mouse.up()
  // Without this wait the mark might not exist yet, and finding no trace of it later would prove
  // nothing.
  await page.locator('svg text tspan').first().waitFor()
  expect(await outcomeOf(page.evaluate(async () => drawing.findHiddenLight()))).toBeLessThan(10)
})

test.each(DEVICE_NAMES)('on %s, a line has its length also on the second screen', async device => {
  const page = devices.getPage(device)
  const [left, top] = await outcomeOf(ask(page, [slice(1, 1000, WIDE)], Tool.AntnLength))
  // Playwright has no call to move a window, so the browser is asked over its debugging protocol.
  const browser = await page.context().newCDPSession(page)
  const { windowId } = await browser.send('Browser.getWindowForTarget')
  const moveTo = async (left: number) => {
    await browser.send('Browser.setWindowBounds', { windowId, bounds: { left } })
  }
  // Registered before the window moves, so that it runs even if an expectation fails. The next
  // test on this device relies on the window being back where one CSS pixel is one of the screen.
  onTestFinished(async () => {
    await moveTo(0)
    await page.waitForFunction(() => devicePixelRatio === 1)
  })
  await moveTo(1300)
  const canvas = page.locator('canvas')
  // The second screen has 1.5 pixels for each CSS pixel, so the canvas grows from 200 to 300.
  // Drawing begins only after that. The offset still holds, because the mouse is placed relative
  // to the page and not to the screen.
  await expect.poll(() => canvas.evaluate(element => (element as HTMLCanvasElement).width)).toBe(SIZE * 1.5)
  await page.mouse.move(left + 50, top + 50)
  await page.mouse.down()
  await page.mouse.move(left + 150, top + 50, { steps: 2 })
  await page.mouse.up()
  await expect.poll(() => page.locator('svg text tspan').allTextContents()).toEqual(['50.0 mm'])
})

test('an image is there again once the graphics processor has broken down, also when it breaks down again', async () => {
  const page = devices.getPage('a phone')
  await outcomeOf(ask(page, [slice(1, 700)], Tool.AntnLength))
  const canvas = page.locator('canvas')
  // Reads the red, green, blue and alpha of the pixel at [100, 100].
  const readMiddle = () =>
    canvas.evaluate((element, at) => {
      const context = (element as HTMLCanvasElement).getContext('2d')!
      return Array.from(context.getImageData(at, at, 1, 1).data)
    }, SIZE / 2)
  // The value 700 appears as 179 and, further down, 300 as 77: that is 0.7 and 0.3 of 255, rounded
  // up.
  await expect.poll(readMiddle).toEqual([179, 179, 179, 255])
  // The crash is a command to the whole browser, so it needs a session of the browser instead of
  // one of the page.
  const browser = await page.context().browser()!.newBrowserCDPSession()
  // After the second time, browsers keep pages away from it.
  for (let time = 1; time <= 2; time++) {
    // It listens before anything breaks: the page hears of that by another way than this test.
    const loss = await canvas.evaluateHandle(element => {
      const isLost = new Promise(resolve => element.addEventListener('contextlost', resolve, { once: true }))
      // The promise is wrapped in an object, because a bare one would be awaited here and the
      // crash below would never be reached.
      return { isLost }
    })
    await browser.send('Browser.crashGpuProcess')
    await loss.evaluate(({ isLost }) => isLost.then(() => undefined))
    await expect.poll(readMiddle, { message: `${time}` }).toEqual([179, 179, 179, 255])
  }
  // A new image with another grey shows that drawing goes on, and that it is not just the old
  // picture that has stayed.
  await outcomeOf(ask(page, [slice(1, 300)], Tool.AntnLength))
  await expect.poll(readMiddle).toEqual([77, 77, 77, 255])
})
