/*
 * Drives the viewer through the app's own pages: files are stored as if Ben had sent them, pressed
 * in the chat, and then judged by what tiles, pictures and canvases show. The tests go through
 * `openChat`, which replaces the page's address functions before the viewer opens a file, so that
 * held addresses and opened links can be read afterwards. Some samples are built byte by byte,
 * because a test depends on where exactly a colour or a bright spot lies. What is expected to
 * change is polled; where nothing may happen, `still` reads until the value has come to rest.
 */
import { readFile } from 'node:fs/promises'
import { deflateSync } from 'node:zlib'
import type { Locator, Page, Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { samplePdf, writePdf } from '../scripts/sample-pdf.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { borrow } from './page-state.ts'
import { lightSlice } from './sample-images.ts'
import { readStillBox, still } from './waiting.ts'

const app = setUpApp()

/**
 * Written into the sample report and later expected in `opened`, so both ends have to use the same
 * value.
 */
const LINK = 'https://example.org/finding'

/** A sound of a second. */
function sampleSound(): Buffer {
  // 44 bytes of header, then 8000 samples of one byte. In 8-bit sound 128 is the middle, so this
  // is silence; the header's share of the filling is overwritten completely below.
  const sound = Buffer.alloc(44 + 8000, 128)
  sound.write('RIFF\0\0\0\0WAVEfmt ', 'latin1')
  // The size in a RIFF header leaves out the first 8 bytes: 44 + 8000 - 8 = 8036.
  sound.writeUInt32LE(8036, 4)
  // Five words from byte 16 to 35. Two of them hold a pair of 16-bit fields, low half first:
  // 0x10001 is PCM with one channel, 0x80001 is one byte per sample frame with 8 bits per sample.
  // 8000 samples and 8000 bytes per second make the data last one second.
  for (const [place, value] of [16, 0x10001, 8000, 8000, 0x80001].entries()) sound.writeUInt32LE(value, 16 + place * 4)
  sound.write('data', 36)
  sound.writeUInt32LE(8000, 40)
  return sound
}

/**
 * The handler and the script would both set `hacked` on the page around the drawing, and the
 * picture would cause a request to another host. The first test looks for either effect.
 */
const SVG = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 10" onload="parent.hacked=1"><script>parent.hacked=1</script>
  <image href="https://evil.example/a.png"/><circle cx="10" cy="5" r="4"/></svg>`

/** A million circles, sent as their own preview. */
const ENDLESS: inside.SampleFile = {
  ...{ name: 'endless.svg', type: 'image/svg+xml', kind: 'Svg', thumb: '2' },
  content: `<svg xmlns="http://www.w3.org/2000/svg"><circle id="p0" r="1"/>${[1, 2, 3, 4, 5, 6]
    .map(i => `<g id="p${i}">${`<use href="#p${i - 1}"/>`.repeat(10)}</g>`)
    .join('')}</svg>`,
}

const pdf = (name: string, content: Buffer | string): inside.SampleFile => ({
  ...{ name, content, type: 'application/pdf', kind: 'PDF' },
})
/**
 * The order matters: tests take files by index or slice, and several tiles are filled in this
 * order from the pressed file on. With six tiles the photo is in tile 1 and the damaged document
 * in tile 6.
 */
const FILES: inside.SampleFile[] = [
  { name: 'photo.png', type: 'image/png', kind: 'Image', content: await readFile('public/icon.png') },
  pdf(
    'report.pdf',
    samplePdf({ pages: 30, link: LINK, script: 'this.hacked=1;app.launchURL("https://evil.example/")' }),
  ),
  { name: 'drawing.svg', type: 'image/svg+xml', kind: 'Svg', content: SVG },
  { name: 'voice.wav', type: 'audio/wav', kind: 'Audio', content: sampleSound() },
  { name: 'list.txt', type: 'text/plain', kind: 'Text', content: `Ramipril   5 mg\n${'more\n'.repeat(100_000)}` },
  pdf('damaged.pdf', '%PDF-1.4'),
]

const getViewer = (page: Page) => page.getByRole('region', { name: 'Viewer' })
const getTile = (page: Page, number: number) => getViewer(page).locator(`[data-tile=Tile${number}]`)
/**
 * An attribute selector, because in `#photo.png` the dot would begin a class name.
 */
const press = (page: Page, file: string) => page.locator(`[id="${file}"] > span > button`).first().click()

/** In place of the browser's own ways: notes which links would be opened, and to which objects the page holds an address. */
const noteAddresses = (page: Page) =>
  borrow(page, () => {
    // Holds the addresses that were created and not yet revoked; its size is what `countAddresses`
    // reads.
    const addresses = new Set<string>()
    // Taken before the replacement, since the new functions still have to call the browser's own.
    const { createObjectURL, revokeObjectURL } = URL
    URL.createObjectURL = object => {
      const url = createObjectURL.call(URL, object)
      addresses.add(url)
      return url
    }
    URL.revokeObjectURL = url => {
      addresses.delete(url)
      revokeObjectURL.call(URL, url)
    }
    // `open` returns nothing and opens no tab. The address is only added to `opened`, where a test
    // can compare it.
    Object.assign(window, { addresses, opened: [], open: (url: string) => void (window as any).opened.push(url) })
  })

/** Anna's chat with Ben, who has sent these files. */
async function openChat(files: inside.SampleFile[], page?: Page): Promise<Page> {
  // A test that has prepared its own page passes it signed in; otherwise a page is entered as
  // Anna.
  page ??= await app.enter('anna')
  // Has to come before the viewer opens a file: an address created earlier would be missing from
  // the set, and the counts would be too low.
  await noteAddresses(page)
  await inside.openViewerBesideChat(page)
  await inside.storeFiles(page, app.idOf('ben'), files)
  await inside.openChat(page, app.idOf('ben'))
  await page.getByRole('article').first().waitFor()
  return page
}

/**
 * The menu opens when the pointer rests on its button. Names are matched exactly because a plain
 * 'Zoom' would also fit 'Zoom in' and 'Zoom out'. An entry may be a plain one or one of a choice,
 * so both roles are tried.
 */
async function choose(page: Page, menu: string, tool: string) {
  await getViewer(page).getByRole('button', { name: menu, exact: true }).hover()
  const name = { name: tool, exact: true }
  await page.getByRole('menuitem', name).or(page.getByRole('menuitemradio', name)).click()
}

const takeScreenshot = async (page: Page, of: string) => {
  await getViewer(page).getByRole('button', { name: 'Misc' }).click()
  await page.getByRole('menuitem', { name: `Screenshot of the ${of}` }).click()
}

/**
 * An image element can be visible while its picture is still loading or broken; its natural width
 * is 0 until there is something to draw.
 */
const isDrawn = (picture: Locator) => picture.evaluate((image: HTMLImageElement) => image.naturalWidth > 0)
const readGlobal = (page: Page, name: string) => page.evaluate(name => (window as any)[name] as unknown, name)
const countAddresses = (page: Page) => page.evaluate(() => (window as any).addresses.size as number)

test('a pressed attachment opens beside the chat, six stand side by side, and nothing is left after closing', async () => {
  const page = await openChat(FILES)
  const asked: string[] = []
  // Kept in a constant so that the same function can be taken off the context again at the end.
  const note = (request: Request) => void asked.push(request.url())
  page.context().on('request', note)
  await press(page, 'photo.png')
  await getTile(page, 1).locator('[data-shown]').waitFor()
  await getViewer(page).getByRole('button', { name: 'Close' }).click()
  await getViewer(page).waitFor({ state: 'detached' })
  // The first round of opening and closing gives the count to compare with, so that addresses
  // which outlive the viewer by intent are not taken for leftovers.
  const before = await still(page, () => countAddresses(page)) // the tools' pointers stay for the next time
  await press(page, 'photo.png')
  await expect.poll(() => isDrawn(getTile(page, 1).getByRole('img', { name: 'photo.png' }))).toBe(true)
  // The viewer must not cover the chat.
  await expect.poll(() => page.getByRole('article').first().isVisible()).toBe(true)

  await choose(page, 'Layout', 'Six tiles')
  await getTile(page, 2).getByText('Page 1', { exact: true }).waitFor()
  await expect.poll(() => isDrawn(getTile(page, 3).getByRole('img', { name: 'drawing.svg' }))).toBe(true)
  await getTile(page, 4).getByRole('button', { name: 'Play' }).click()
  // The button changes its name once the sound plays, which shows that the header of the sample
  // was understood.
  await getTile(page, 4).getByRole('button', { name: 'Pause' }).waitFor()
  await getTile(page, 5).getByText('Ramipril   5 mg').waitFor()
  // The file has more than 500,000 characters. Only a beginning of it may reach the page.
  await expect.poll(async () => (await getTile(page, 5).locator('pre').innerText()).length).toBeLessThan(20_000)
  await getTile(page, 5).getByText('Only the beginning of the file is shown').waitFor()
  await getTile(page, 6).getByText('No preview possible').waitFor()
  // The waiting starts before the press; a download that began in between would be missed.
  const download = page.waitForEvent('download')
  await getTile(page, 6).getByRole('button', { name: 'Save' }).click()
  expect((await download).suggestedFilename()).toBe('damaged.pdf')

  // A poll for `undefined` would succeed at the first look, before a script had time to run.
  // `still` wants the same value over several drawn frames.
  expect(await still(page, () => readGlobal(page, 'hacked'))).toBeUndefined()
  // Addresses with `blob:` and `data:` stay inside the browser, so what remains has to be the
  // app's own.
  expect(asked.filter(url => !/^(blob:|data:)/.test(url) && !url.startsWith(app.url))).toEqual([])
  page.context().off('request', note)
  await getViewer(page).getByRole('button', { name: 'Close' }).click()
  await getViewer(page).waitFor({ state: 'detached' })
  const saved = 1 // the download still reads from it
  await expect.poll(() => countAddresses(page)).toBe(before + saved)
})

/**
 * Each fails in another way: a drawing that multiplies itself, a locked document, a video type
 * around bytes that hold just sound, contents that are no picture or sound, and a kind that is
 * unknown although its content is text. Where no `reason` is given, the test expects the general
 * one.
 */
const UNSEEN: (inside.SampleFile & { reason?: string })[] = [
  { ...ENDLESS, reason: 'This drawing repeats its parts so often' },
  pdf('locked.pdf', samplePdf({ pages: 1, locked: true })),
  { name: 'sound-only.mp4', type: 'video/mp4', kind: 'Video', content: sampleSound() },
  { name: 'broken.png', type: 'image/png', kind: 'Image', content: 'no picture' },
  { name: 'broken.mp3', type: 'audio/mpeg', kind: 'Audio', content: 'no sound' },
  { name: 'model.stl', type: 'model/stl', kind: 'Unknown', content: 'a text all the same' },
]

test('what can’t be shown can be saved; the tile beside it is not touched', async () => {
  const page = await openChat([FILES[0], ...UNSEEN])
  await press(page, 'photo.png')
  await choose(page, 'Layout', 'Two tiles')
  const tile = getTile(page, 2)
  for (const { name, reason = 'its kind can’t be shown' } of UNSEEN) {
    await getViewer(page).getByRole('button', { name }).dragTo(tile)
    // Most of these files get the same message, so the name is awaited first. Without it, the text
    // left by the file before could pass for the new one.
    await tile.getByText(name).first().waitFor()
    await tile.getByText('No preview possible').waitFor()
    await tile.getByText(reason).waitFor()
    await expect.poll(() => tile.getByRole('button', { name: 'Save' }).isVisible()).toBe(true)
    await expect.poll(() => isDrawn(getTile(page, 1).getByRole('img'))).toBe(true)
  }
})

test('a scanned report says on which pages its picture is missing', async () => {
  const page = await openChat([FILES[1], pdf('scan.pdf', samplePdf({ pages: 2, scanned: true }))])
  const notices = getTile(page, 1).getByText('Part of this page can’t be shown.')
  await press(page, 'scan.pdf')
  await expect.poll(() => notices.count()).toBe(2)
  await press(page, 'report.pdf')
  // The report must have replaced the scan before notices are counted, and `still` then leaves
  // time for one to appear late.
  await getTile(page, 1).getByText('Page 1', { exact: true }).waitFor()
  expect(await still(page, () => notices.count())).toBe(0)
})

/**
 * The light lies 28 columns right of the middle and 20 rows above it. As the two distances differ
 * and neither is 0, each turn or mirroring used below puts it in a different place: (28, -20)
 * becomes (20, 28) when turned and (-20, 28) when then mirrored.
 */
const LIGHT = { columns: 96, rows: 64, x: 76, y: 12 }

test('before somebody signs in, nothing of the viewer is fetched; without a graphics processor photos can be seen, and every part of an image is where it belongs', async () => {
  // An empty page first, because the script below takes effect only in documents that are loaded
  // after it was added.
  const page = await app.open('about:blank')
  await page.addInitScript(() => {
    for (const { prototype } of [HTMLCanvasElement, OffscreenCanvas] as { prototype: any }[]) {
      const { getContext } = prototype
      // A plain function, not an arrow, since `this` has to be the canvas that was asked. `null`
      // is what a browser answers for a kind of context it can't provide; other kinds still work.
      prototype.getContext = function (type: string, ...options: unknown[]) {
        return type.includes('webgl') ? null : getContext.call(this, type, ...options)
      }
    }
  })
  const asked: string[] = []
  page.on('request', request => asked.push(request.url()))
  await page.goto('/')
  await page.locator('input[name=name]').fill('anna')
  // Once the network is quiet, a missing request is really missing and not just late.
  await page.waitForLoadState('networkidle')
  const ofViewer = () => asked.filter(url => /\/assets\/(panels|Viewer|viewer-board|pdf-|PdfView)/.test(url))
  expect(ofViewer()).toEqual([])
  await app.signIn(page, 'anna')
  // Also shows that the pattern fits the names of the built files. If it fitted none, the empty
  // list above would prove nothing.
  await expect.poll(() => ofViewer().length).toBeGreaterThan(0)

  const head = {
    name: 'head.dcm',
    type: 'application/dicom',
    kind: 'MedicalImage' as const,
    content: lightSlice(LIGHT),
  }
  await openChat([FILES[0], head], page)
  await press(page, 'photo.png')
  await getViewer(page).getByRole('button', { name: 'Zoom in' }).click()
  await expect.poll(() => isDrawn(getTile(page, 1).getByRole('img', { name: 'photo.png' }))).toBe(true)

  await press(page, 'head.dcm')
  const image = getTile(page, 1).locator('[data-shown]')
  await image.waitFor()
  /** `move`: from where it lies, in pixels from the middle, while the whole image fits into the tile. */
  const expectLight = async (state: string, move: (x: number, y: number) => [x: number, y: number]) => {
    const { columns, rows, x, y } = LIGHT
    const findMistake = async () => {
      // The box is read anew at each look because the window changes its size during the test.
      // With a box of 480 by 640 the scale is min(480 / 96, 640 / 64) = 5, which puts the light at
      // (140, -100) from the middle.
      const { width, height } = (await image.boundingBox())!
      const scale = Math.min(width / columns, height / rows)
      const [left, top] = move((x - columns / 2) * scale, (y - rows / 2) * scale)
      const light = await inside.findLight(page)
      return Math.hypot(light.x - left, light.y - top)
    }
    await expect.poll(findMistake, { message: state }).toBeLessThan(3)
  }
  await expectLight('opened', (x, y) => [x, y])
  const { width } = await readStillBox(image)
  await page.setViewportSize({ width: 1000, height: 560 })
  // The light would also be in its right place in the old layout, so the test waits until the
  // image has really become narrower.
  await expect.poll(async () => (await image.boundingBox())!.width).toBeLessThan(width)
  await expectLight('in a smaller window', (x, y) => [x, y])

  await choose(page, 'Move', 'Move the image')
  const small = await readStillBox(image)
  await page.mouse.move(small.x + 80, small.y + 80)
  await page.mouse.down()
  // From (80, 80) to (60, 110) is 20 to the left and 30 down, the shift expected next. The steps
  // give the page movements between press and release.
  await page.mouse.move(small.x + 60, small.y + 110, { steps: 3 })
  await page.mouse.up()
  await expectLight('moved', (x, y) => [x - 20, y + 30])
  await page.keyboard.press('-')
  // The size changes around the middle of the tile, so the shift shrinks with the image: a light
  // moved to (120, -70) goes to about (109, -64).
  await expectLight('made smaller', (x, y) => [(x - 20) / 1.1, (y + 30) / 1.1])
  await page.keyboard.press('=')
  await page.setViewportSize({ width: 1280, height: 720 })
  // Neither the smaller size nor the shift may be left here.
  await expectLight('fitting', (x, y) => [x, y])
  await page.keyboard.press('r')
  // A quarter turn clockwise, with y pointing down. The scale stays the one from before the turn
  // until the image is fitted again.
  await expectLight('turned', (x, y) => [-y, x])
  await page.keyboard.press('h')
  // Left and right are exchanged on the screen, after the turn. Mirroring the image before turning
  // it would give (-y, -x) instead.
  await expectLight('mirrored as it lies', (x, y) => [y, x])
  await choose(page, 'Zoom', 'Fit to the tile')
  const { width: wide, height: high } = await readStillBox(image)
  // Turned, the 64 rows lie along the width and the 96 columns along the height, while
  // `expectLight` still reckons with the upright scale. In a box of 960 by 640 that is 10, the new
  // one is min(15, 6.67), and the ratio is about 0.67.
  const ratio = Math.min(wide / LIGHT.rows, high / LIGHT.columns) / Math.min(wide / LIGHT.columns, high / LIGHT.rows)
  await expectLight('fitting as it lies', (x, y) => [y * ratio, x * ratio])
})

test('a source is dragged from the strip to a tile, and from tile to tile', async () => {
  const page = await openChat(FILES.slice(0, 5))
  await press(page, 'photo.png')
  await choose(page, 'Layout', 'Two tiles')
  const names = () =>
    Promise.all([1, 2].map(number => getTile(page, number).locator('[aria-label]').first().getAttribute('aria-label')))
  await expect.poll(names).toEqual(['photo.png', 'report.pdf'])
  await getViewer(page).getByRole('button', { name: 'list.txt' }).dragTo(getTile(page, 2))
  await expect.poll(names).toEqual(['photo.png', 'list.txt'])
  await getTile(page, 1).hover()
  await getTile(page, 1).getByText('photo.png').dragTo(getTile(page, 2))
  // Between tiles the two sources change places, whereas one from the strip replaces what was
  // there.
  await expect.poll(names).toEqual(['list.txt', 'photo.png'])
})

test('arrow keys go through the files, and what is on the screen is saved as a picture', async () => {
  const page = await openChat(FILES.slice(0, 3))
  await press(page, 'photo.png')
  await getTile(page, 1).getByRole('group', { name: 'photo.png' }).focus()
  await page.keyboard.press('ArrowRight')
  await getTile(page, 1).getByText('Page 1', { exact: true }).waitFor()
  // `waitForEvent` stands first in the list, so it listens before the menu is opened.
  const [download] = await Promise.all([page.waitForEvent('download'), takeScreenshot(page, 'active tile')])
  expect(download.suggestedFilename()).toMatch(/^QUORL-\w{6}\.jpg$/)
  const { width, height } = await readStillBox(getTile(page, 1))
  // The file is read outside the browser and goes into the page as base64, as only plain values
  // can be handed over. There the browser decodes it and tells its size.
  const picture = (await readFile(await download.path())).toString('base64')
  const shot = await page.evaluate(async source => {
    const image = new Image()
    image.src = `data:image/jpeg;base64,${source}`
    await image.decode()
    return [image.naturalWidth, image.naturalHeight]
  }, picture)
  expect(shot[0]).toBeGreaterThan(width - 20) // without the bar that scrolls
  expect(shot[1]).toBe(Math.round(height))
  await getTile(page, 1).focus()
  await page.keyboard.press('ArrowRight')
  await getTile(page, 1).getByRole('img', { name: 'drawing.svg' }).waitFor()
})

test('a document is enlarged, follows its own links and opens others outside', async () => {
  const page = await openChat(FILES.slice(1, 2))
  await press(page, 'report.pdf')
  const tile = getTile(page, 1)
  const first = tile.locator('[data-page="1"]')
  await first.getByText('Page 1', { exact: true }).waitFor()
  const { width } = await readStillBox(first)
  await getViewer(page).getByRole('button', { name: 'Zoom in' }).click()
  await expect.poll(async () => (await first.boundingBox())!.width).toBeGreaterThan(width * 1.1)
  await getViewer(page).getByRole('button', { name: 'Zoom out' }).click()
  // Wheel events go to whatever lies under the pointer, so it is put on the page of the document
  // first.
  await first.hover()
  await page.keyboard.down('Control')
  for (let i = 0; i < 3; i++) await page.mouse.wheel(0, -80) // they add up
  // Too large for one drawing, it is still as sharp as the screen where somebody reads.
  const readSharpness = () =>
    first
      .locator('canvas')
      .evaluateAll(drawings =>
        drawings.map(drawing => (drawing as HTMLCanvasElement).width / drawing.getBoundingClientRect().width),
      )
  // The second canvas has one pixel for each pixel of the layout, while the first is coarser than
  // that. After the wheel has gone back by the same 240, one canvas is enough again.
  await expect.poll(async () => (await readSharpness())[1]).toBeCloseTo(1, 2)
  await expect.poll(async () => (await readSharpness())[0]).toBeLessThan(0.9)
  await page.mouse.wheel(0, 240)
  await page.keyboard.up('Control')
  await expect.poll(async () => (await readSharpness()).length).toBe(1)

  // The first link leads outside and ends in the replaced `open`; the last one stays within the
  // document and goes to page 30.
  await first.getByRole('link').first().click()
  await expect.poll(() => readGlobal(page, 'opened')).toEqual([LINK])
  await first.getByRole('link').last().click()
  await tile.getByText('Page 30', { exact: true }).waitFor()
  await tile.getByText('30 / 30').waitFor()
})

/** In each of them the first quarter is another one than the rest, or all are. */
function drawScans(pictures: readonly [facts: string, quarters: readonly string[]][]): Buffer {
  const [width, height] = [70_000, 40] // no browser draws on anything as wide
  const scans = pictures.map(([facts, quarters]) => {
    // Two hex digits are a byte of eight one-bit pixels, six are one pixel of three bytes. Half a
    // row is therefore 70,000 / 8 / 2 = 4375 bytes or 70,000 * 3 / 2 = 105,000 bytes, both whole
    // numbers, so that the quarters meet exactly in the middle.
    const rows = [quarters.slice(0, 2), quarters.slice(2)].map(row =>
      Buffer.concat(row.map(bytes => Buffer.alloc((width * (bytes.length === 6 ? 3 : 1 / 8)) / 2, bytes, 'hex'))),
    )
    // The upper row is repeated 20 times, then the lower one 20 times. The lowest level of
    // compression is quick and enough for such even data.
    const bytes = deflateSync(Buffer.concat(rows.flatMap(row => Array<Buffer>(height / 2).fill(row))), { level: 1 })
    const head = `<</Type/XObject/Subtype/Image/Width ${width}/Height ${height}${facts}/Filter/FlateDecode/Length ${bytes.length}>>`
    // Joined as buffers, because compressed bytes would not survive being put into a string.
    return Buffer.concat([Buffer.from(`${head}stream\n`), bytes, Buffer.from('\nendstream ')])
  })
  // Each scan is squeezed into a square of 9 by 9 units, side by side: the third one starts at 18.
  // Five of them make a page of 45 by 9.
  const text = scans.map((_, i) => `q 9 0 0 9 ${9 * i} 0 cm /S${i} Do Q `).join('')
  // The first four objects are the catalog, the page list, the page and its contents, so scan `i`
  // is object `i + 5`. Another object put before the scans would shift these numbers.
  const names = scans.map((_, i) => `/S${i} ${i + 5} 0 R`).join('')
  return writePdf([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${9 * scans.length} 9]/Contents 4 0 R/Resources<</XObject<<${names}>>>>>>`,
    `<</Length ${text.length}>>stream\n${text}\nendstream `,
    ...scans,
  ])
}

test('scans that are made smaller keep their colours, each in its place', async () => {
  const [black, white] = ['00', 'ff']
  const grey = '/ColorSpace/DeviceGray/BitsPerComponent 1'
  const first = [black, white, white, white]
  // In a mask a 0 is painted, here in the default black, and a 1 leaves the white page as it is.
  // That looks like the grey scan with the same bits, and `Decode[1 0]` reverses both.
  const document = drawScans([
    ['/ImageMask true', first],
    ['/ImageMask true/Decode[1 0]', first],
    [grey, first],
    [`${grey}/Decode[1 0]`, first],
    ['/ColorSpace/DeviceRGB/BitsPerComponent 8', ['ff0000', '00ff00', '0000ff', 'ffff00']],
  ])
  const page = await openChat([pdf('scans.pdf', document)])
  await press(page, 'scans.pdf')
  const canvas = getTile(page, 1).locator('[data-page="1"] canvas')
  const readColours = () =>
    canvas.evaluate((canvas: HTMLCanvasElement) => {
      const context = canvas.getContext('2d')!
      // Places are given in heights of the canvas, since each scan is a square as high as the
      // page: `x` from 2 to 3 is the third scan.
      const readAt = (x: number, y: number) =>
        [...context.getImageData(x * canvas.height, y * canvas.height, 1, 1).data.slice(0, 3)]
          .map(value => value.toString(16).padStart(2, '0'))
          .join('')
      // Four points close to the middle of each scan, in the order of its quarters: upper left,
      // upper right, lower left, lower right. At 0.45 and 0.55, a border that is off by more than
      // a twentieth of the scan gives a wrong colour.
      return [0, 1, 2, 3, 4].map(i => [0.45, 0.55].flatMap(y => [0.45, 0.55].map(x => readAt(i + x, y))).join(' '))
    })
  const [usual, inverted] = ['000000 ffffff ffffff ffffff', 'ffffff 000000 000000 000000']
  await expect.poll(readColours).toEqual([usual, inverted, usual, inverted, 'ff0000 00ff00 0000ff ffff00'])
})

test('a document in the message being written shows its first page, opens, and goes with its tile', async () => {
  const page = await openChat([])
  const field = getField(page)
  const document = { name: 'report.pdf', mimeType: 'application/pdf', buffer: samplePdf({ pages: 2 }) }
  await page.locator('input[type=file]').setInputFiles(document)
  const picture = field.locator('[data-url] img')
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(300)
  await picture.click()
  await getTile(page, 1).getByText('Page 1', { exact: true }).waitFor()
  await takeScreenshot(page, 'active tile')
  // Here the screenshot joins the document in the message.
  await expect.poll(() => field.locator('[data-url]').count()).toBe(2)
  // Part of the screenshot's name differs each time, so its beginning has to do; role names are
  // matched by a part unless `exact` is set.
  for (const name of ['report.pdf', 'QUORL-']) {
    await field.getByRole('button', { name: `Actions: ${name}` }).click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
  }
  // With both attachments deleted the viewer has to go too, without its Close button being
  // pressed.
  await getViewer(page).waitFor({ state: 'detached' })
})
