/*
 * Opens DICOM files in the viewer beside a chat and checks what is shown: the values of the
 * pixels, how light they are drawn, the order of a series, and what happens to damaged or
 * oversized files. openChat stores the files in a chat and opens it, press shows one of them, and
 * inside.readImage gives the value and the drawn colour at chosen places. Files come from
 * e2e/images or are built by slice with elements that replace its usual ones; the faulty ones are
 * made by patching bytes. Loading and drawing take time, so pixels are polled until they fit.
 */
import { readFile } from 'node:fs/promises'
import { constants, deflateRawSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import { type DicomElements, SYNTAX, writeDicom } from '../src/imaging/files/test-dicom.ts'
import * as inside from './app-inside.ts'
import { setUpApp } from './harness.ts'
import { getField } from './message-field.ts'
import { packFrame, packSeries, SIZE, slice } from './sample-images.ts'
import { outcomeOf, still } from './waiting.ts'

const app = setUpApp()

const getViewer = (page: Page) => page.getByRole('region', { name: 'Viewer' })
/**
 * The attribute holds the index of the image within its file or series, counted from 0; no match
 * means that no image is shown.
 */
const getImage = (page: Page) => getViewer(page).locator('[data-shown]')

async function openChat(files: inside.SampleFile[]): Promise<Page> {
  const page = await app.enter('anna')
  await inside.openViewerBesideChat(page)
  await inside.storeFiles(page, app.idOf('ben'), files)
  await inside.openChat(page, app.idOf('ben'))
  return page
}
/**
 * The id is the file name, and its dot would start a class in a "#" selector, so the id is matched
 * as an attribute.
 */
const press = (page: Page, file: string) => page.locator(`[id="${file}"] > span > button`).first().click()

/**
 * Here x counts 64 and y counts 32, so swapped axes are noticed. At (9, 20) this gives 576 + 640 =
 * 1216, and scaled makes 2 · 1216 - 1000 = 1432 of it.
 */
const grey = (x: number, y: number) => [64 * x + 32 * y]
const byte = (x: number, y: number) => [4 * x + 2 * y]
/**
 * For x and y up to 31 this runs from -100 to 86, which fits into a signed byte.
 */
const signedByte = (x: number, y: number) => [4 * x + 2 * y - 100]
const scaled = (x: number, y: number) => [2 * grey(x, y)[0] - 1000]
/**
 * Three numbers instead of one are what marks a kind as coloured in the test below.
 */
const colour = (x: number, y: number) => [8 * x, 8 * y, 255 - 8 * x]
const palette = (x: number) => [8 * x, 255 - 8 * x, 4 * x]

type Kind = [
  find: (x: number, y: number) => number[],
  tolerance?: number,
  window?: readonly [black: number, white: number],
]

/** What is stored at a place, how far a lossy way may be off, and what the file wants to be black and white. */
const KINDS: Record<string, Kind> = {
  explicit: [scaled],
  implicit: [scaled],
  deflated: [scaled],
  'big-endian': [scaled],
  rle: [scaled],
  'jpeg-extended': [(x, y) => [grey(x, y)[0] + 511], 4], // moved by the program that packed it
  'jpeg-lossless': [scaled],
  'jpeg-lossless-first': [scaled],
  'jpeg-ls': [scaled],
  'jpeg-ls-near': [scaled, 4],
  'jpeg-2000': [scaled],
  'jpeg-2000-lossy': [scaled, 40],
  'high-throughput': [scaled], // JPEG 2000
  signed: [(x, y) => [grey(x, y)[0] - 1024]],
  'jpeg-2000-sign-lost': [(x, y) => [grey(x, y)[0] - 1024]],
  'jpeg-2000-sign-added': [grey],
  'signed-bytes': [signedByte],
  'jpeg-2000-signed-bytes': [signedByte],
  'jpeg-lossless-signed-bytes': [signedByte],
  'big-endian-bytes': [byte],
  'high-bits': [grey],
  'stray-bits': [grey],
  falling: [(x, y) => [100 - 2 * grey(x, y)[0]]],
  window: [grey, 0, [500, 1500]],
  'frame-groups': [scaled, 0, [-1000, 1000]],
  inverted: [grey],
  frames: [grey],
  rgb: [colour],
  'rgb-planes': [colour],
  'shared-colours': [colour, 12],
  'jpeg-baseline': [colour, 6],
  'jpeg-baseline-422': [colour, 12],
  'jpeg-unmarked': [colour, 6],
  'jpeg-extended-422': [colour, 12],
  'jpeg-ls-planes': [colour],
  'jpeg-2000-colours': [colour],
  'palette-8': [palette],
  'palette-16': [palette],
  'palette-parts': [x => [0, 255 - 8 * x, 4 * x]],
}
/**
 * Both lists are flattened and compared number by number, so places and channels must come in the
 * same order.
 */
const isNear = (found: number[][], expected: number[][], tolerance: number) =>
  found.flat().every((value, i) => Math.abs(value - expected.flat()[i]) <= tolerance)

const FILE = { type: 'application/dicom', kind: 'MedicalImage' } as const

/**
 * Three corners and one place inside. (31, 0) and (0, 31) have different values, which shows a
 * mirrored or turned image.
 */
const PLACES = [
  [0, 0],
  [31, 0],
  [0, 31],
  [9, 20],
] as const

test('every way of packing pixels gives the values that were stored, and they are drawn where and as light as they are', async () => {
  const files = await Promise.all(
    Object.keys(KINDS).map(async (name): Promise<inside.SampleFile> => {
      const content = await readFile(`e2e/images/${name}.dcm`)
      return { name: `${name}.dcm`, type: 'application/dicom', kind: 'MedicalImage', content }
    }),
  )
  const page = await openChat(files)
  for (const [name, [find, tolerance = 0, window]] of Object.entries(KINDS)) {
    await press(page, `${name}.dcm`)
    await getViewer(page)
      .getByRole('group', { name: `${name}.dcm` })
      .locator('[data-shown]')
      .waitFor()
    const isColoured = find(0, 0).length === 3
    const values = PLACES.map(([x, y]) => find(x, y))
    // Without a window of its own, a file is drawn from its lowest to its highest value, and the
    // formulas have these in two opposite corners. Sorting is needed for 'falling', which goes
    // from 100 down to -5852.
    const [black, white] = window ?? [find(0, 0)[0], find(31, 31)[0]].sort((a, b) => a - b)
    const lights = values.map(value => {
      if (isColoured) return value
      // For scaled, black is -1000 and white 4952, so (31, 0) with 2968 gives 3968 / 5952 · 255 =
      // 170. With the window from 500 to 1500, the 1984 at that place lies above white and is cut
      // to 255.
      const light = Math.min(Math.max((value[0] - black) / (white - black), 0), 1) * 255
      // An inverted file keeps its stored values; only the drawn light is reversed.
      return Array(3).fill(name === 'inverted' ? 255 - light : light) as number[]
    })
    // The values are there a moment before the page is drawn with them.
    await expect
      .poll(() => inside.readImage(page, PLACES), { message: name })
      .toSatisfy((images: Awaited<ReturnType<typeof inside.readImage>>) => {
        const [found, drawn] = [images.map(({ value }) => value), images.map(({ drawn }) => drawn)]
        // Drawn colours are whole numbers from 0 to 255, so they get 2 more than the values to
        // allow for rounding.
        return isNear(found, values, tolerance) && isNear(drawn, lights, tolerance + 2)
      })
  }
})

test('where no two pixels differ, each is as light as it is; images of single bits begin where the one before ends', async () => {
  // 30 × 30 pixels are 900 bits or 112.5 bytes, so the second image begins in the middle of a
  // byte.
  const size = 30 // no whole number of bytes
  // Both images take 225 bytes. Bytes 0 to 111 hold zeros for the first image, and those from 112
  // on hold ones for the second.
  const bits = Uint8Array.from({ length: (2 * size * size) / 8 }, (_, i) => (i * 8 < size * size - 8 ? 0 : 255))
  // Byte 112 is shared: counted from the lowest bit, its first four bits end the first image with
  // 0 and the other four begin the second with 1.
  bits[Math.floor((size * size) / 8)] = 0xf0
  const elements: DicomElements = {
    x00280010: ['US', [size]],
    x00280011: ['US', [size]],
    x00280100: ['US', [1]],
    x00280101: ['US', [1]],
    x00280102: ['US', [0]],
    x00280103: ['US', [0]],
    x00281050: ['DS', ''],
    x00281051: ['DS', ''],
    x00281052: ['DS', '0'],
    [DICOM_TAGS.NUMBER_OF_FRAMES]: ['IS', '2'],
    [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OB', bits],
  }
  const files = [SYNTAX.explicit, SYNTAX.bigEndian].map((syntax, i): inside.SampleFile => {
    return { name: `bits-${i}.dcm`, content: slice(1, 0, elements, syntax), ...FILE }
  })
  const page = await openChat(files)
  // The first and the last pixel are enough: an image that began at a whole byte would have a
  // wrong value at one of its ends.
  const readCorners = () =>
    inside.readImage(page, [
      [0, 0],
      [29, 29],
    ]) // prettier-ignore
  for (const { name } of files) {
    await press(page, name)
    const tile = getViewer(page).getByRole('group', { name })
    await tile.waitFor()
    await getViewer(page).locator('[data-position]').getByText('of 2').waitFor()
    // Index and value are the same here: the first image is all 0 and black, the second all 1 and
    // white.
    for (const [index, value] of [0, 1].entries()) {
      await tile.locator(`[data-shown="${index}"]`).waitFor()
      const light = 255 * value
      const pixel = { value: [value], drawn: [light, light, light] }
      await expect.poll(readCorners, { message: name }).toEqual([pixel, pixel])
      // The key goes to the focused element, so the tile needs the focus before it can move on to
      // the next image.
      await tile.focus()
      await page.keyboard.press('ArrowDown')
    }
  }
})

test('values between whole numbers are kept, also below 0 and where the lowest and the highest are whole ones', async () => {
  // The columns repeat the numbers 0 to 12, and all rows are alike.
  const stored = Int16Array.from({ length: SIZE * SIZE }, (_, i) => (i % SIZE) % 13)
  // 0 becomes -2 and 12 becomes 1, both whole, while 3 becomes -1.25. A check of the two ends
  // alone would take these for whole numbers.
  const values = Float32Array.from(stored, value => value / 4 - 2) // from -2 to 1
  // The same values in two ways: as whole numbers with a factor of 0.25 and an offset of -2, and
  // directly as 32-bit floats.
  const images: Record<string, DicomElements> = {
    scaled: {
      x00281052: ['DS', '-2'],
      x00281053: ['DS', '0.25'],
      [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(stored.buffer)],
    },
    float: {
      x00280100: ['US', [32]],
      x00280103: ['US', []],
      x00281052: ['DS', '0'],
      [DICOM_TAGS.FLOAT_PIXEL_DATA]: ['OF', new Uint8Array(values.buffer)],
    },
  }
  const own: DicomElements = { x00281050: ['DS', ''], x00281051: ['DS', ''] }
  const files = Object.entries(images).map(([name, elements]) => {
    return { name: `${name}.dcm`, content: slice(1, 0, { ...own, ...elements }), ...FILE }
  })
  const page = await openChat(files)
  for (const { name } of files) {
    await press(page, name)
    await getViewer(page).getByRole('group', { name }).locator('[data-shown]').waitFor()
    const places = [0, 3, 6, 12].map(x => [x, 0] as const)
    // The columns 0, 3, 6 and 12 hold -2, -1.25, -0.5 and 1. Over a range of 3 these are 0, a
    // quarter, a half and all of 255.
    const lights = [0, 64, 128, 255].map(light => [light, light, light])
    await expect
      .poll(() => inside.readImage(page, places), { message: name })
      .toSatisfy((images: Awaited<ReturnType<typeof inside.readImage>>) => {
        const isDrawn = isNear(
          images.map(({ drawn }) => drawn),
          lights,
          2,
        )
        // Quarters have an exact form as floats, so the values are compared without tolerance. The
        // places lie in the first row, where x is also the index into values.
        return isDrawn && images.every(({ value }, i) => value[0] === values[places[i][0]])
      })
  }
})

/** Gives the longest share of the time from now on in which the page could do nothing else. */
async function watchPage(page: Page) {
  // The handle keeps pointing to the object that the timer goes on changing in the page, so it can
  // be read later with its current numbers.
  const watch = await page.evaluateHandle(() => {
    const start = performance.now()
    const watch = { longest: 0, whole: 0 }
    let last = start
    // The timer is due every 10 ms. While the page is busy it can't run, so the gap since its last
    // run shows how long that took.
    setInterval(() => {
      const now = performance.now()
      watch.longest = Math.max(watch.longest, now - last)
      watch.whole = now - start
      last = now
    }, 10)
    return watch
  })
  return async () => {
    const { longest, whole } = await watch.jsonValue()
    // A gap of 300 ms within 1000 ms gives 0.3.
    return longest / whole
  }
}

/** A file that is packed as a whole, with so many MiB of empty pixels: packing all of them would take seconds. */
function packEmptyPixels(size: number): Buffer {
  // A full flush ends on a whole byte, forgets what came before and doesn't close the stream, so
  // packed pieces can be joined in a row and the same piece can be repeated.
  const pack = (bytes: Uint8Array) => deflateRawSync(bytes, { finishFlush: constants.Z_FULL_FLUSH })
  // Packing nothing gives just the last block, which closes a stream.
  const end = deflateRawSync(Buffer.of())
  // Without elements only this closing block follows the head, so cutting it off leaves the stream
  // open for the pieces.
  const head = writeDicom({}, SYNTAX.deflated).subarray(0, -end.length)
  const whole = Buffer.from(slice(1, 0, { [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(2)] }))
  // Takes the elements without the head of the file and without the two bytes of pixels, so that
  // they end with the length of the pixel data.
  const elements = whole.subarray(writeDicom({}).length, -2)
  // That length now announces the empty pixels that follow: 545,259,520 bytes for 520 MiB.
  elements.writeUInt32LE(size * 2 ** 20, elements.length - 4)
  // One MiB is packed once and its result repeated, which is why this is quick.
  return Buffer.concat([head, pack(elements), ...Array<Buffer>(size).fill(pack(new Uint8Array(2 ** 20))), end])
}

test('a small file that would unpack to more than an image can be is refused, and holds up neither the page nor another one', async () => {
  app.expectError(/can’t be read/)
  const page = await openChat([
    { name: 'large.dcm', content: packEmptyPixels(520), ...FILE },
    { name: 'usual.dcm', content: slice(2, 1000), ...FILE },
  ])
  // With an image already open, the count of 0 further down also shows that it doesn't stay behind
  // the message.
  await press(page, 'usual.dcm')
  await getImage(page).waitFor()
  // Measuring starts right before the large file is pressed, so loading the page and the first
  // image don't count.
  const readBlockedShare = await watchPage(page)
  await press(page, 'large.dcm')
  await getViewer(page).getByText('No preview possible').waitFor()
  expect(await outcomeOf(readBlockedShare())).toBeLessThan(0.5) // unpacked there, the file takes nearly all of it
  expect(await still(page, () => getImage(page).count())).toBe(0)
  await press(page, 'usual.dcm')
  await getImage(page).waitFor()
})

/** A lossless JPEG that says it is as large as one can be, behind two bytes that mean nothing. */
async function createLargeJpeg(): Promise<Buffer> {
  const file = await readFile('e2e/images/jpeg-lossless.dcm')
  // ffc3 marks the frame header of a lossless JPEG.
  const frame = file.indexOf(Buffer.from('ffc3', 'hex'))
  // Marker, length and precision take five bytes; height and width follow with two each, so both
  // become 65,535.
  file.fill(0xff, frame + 5, frame + 9)
  // The JPEG starts at the last ffd8 before the frame, and the four bytes before it are the length
  // of the DICOM item around it.
  const length = file.lastIndexOf(Buffer.from('ffd8', 'hex'), frame) - 4
  // Two bytes are inserted below, and without this the item would end two bytes too early.
  file.writeUInt32LE(file.readUInt32LE(length) + 2, length)
  return Buffer.concat([file.subarray(0, frame), Buffer.of(0xff, 0xff), file.subarray(frame)])
}

/** A JPEG 2000 that would take all memory. */
async function createLargeStream(): Promise<Buffer> {
  const file = await readFile('e2e/images/jpeg-2000.dcm')
  // The size header follows the start of the stream; its two markers, its length and its
  // capabilities take eight bytes, then come width and height.
  const size = file.indexOf(Buffer.from('ff4fff51', 'hex')) + 8
  file.writeUInt32BE(16_000, size)
  file.writeUInt32BE(16_000, size + 4)
  return file
}

test('pixels that would unpack to more than their file tells are refused, and hold up no other image', async () => {
  app.expectError(/can’t be read|decodeTask/)
  const large = {
    'deflated.dcm': packFrame(deflateRawSync(new Uint8Array(2 ** 26)), '1.2.840.10008.1.2.8.1'),
    'jpeg.dcm': await createLargeJpeg(),
    'jpeg-2000.dcm': await createLargeStream(),
  }
  const files = Object.entries({ ...large, 'usual.dcm': slice(1, 1000) })
  const page = await openChat(files.map(([name, content]) => ({ name, content, ...FILE })))
  for (const name of Object.keys(large)) {
    await press(page, name)
    await getViewer(page).getByText('No preview possible').waitFor()
    expect(await still(page, () => getImage(page).count())).toBe(0)
    // A usual image after each refusal shows that the one before has not blocked the unpacking.
    await press(page, 'usual.dcm')
    await getImage(page).waitFor()
  }
})

test('a file without any image that can be read can still be saved', async () => {
  app.expectError(/can’t be read/)
  const report = slice(1, 0, { [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array()] })
  const page = await openChat([
    { name: 'report.dcm', type: 'application/dicom', kind: 'MedicalImage', content: report },
  ])
  await press(page, 'report.dcm')
  await getViewer(page).getByText('No preview possible').waitFor()
  // Waiting begins before the click, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await getViewer(page).getByRole('button', { name: 'Save' }).last().click()
  expect((await download).suggestedFilename()).toBe('report.dcm')
})

test('of what can’t be unpacked, nobody sees the image before', async () => {
  app.expectError(/can’t be read|decodeTask/)
  const starts = { 'jpeg-2000': 'ff4fff51', 'jpeg-ls': 'ffd8ff', 'jpeg-baseline': 'ffd8ff' }
  const files = await Promise.all(
    Object.entries(starts).map(async ([kind, start]) => {
      const whole = await readFile(`e2e/images/${kind}.dcm`)
      const damaged = Buffer.from(whole)
      // Everything from the start of the packed image on becomes zero, while the elements before
      // it stay as they are. So the file still opens as DICOM and fails only at unpacking.
      damaged.fill(0, damaged.lastIndexOf(Buffer.from(start, 'hex')))
      return [
        { name: `${kind}.dcm`, content: whole, ...FILE },
        { name: `damaged-${kind}.dcm`, content: damaged, ...FILE },
      ]
    }),
  )
  const page = await openChat(files.flat())
  // The whole file is shown first, so that there is an image that could wrongly remain when the
  // damaged one fails.
  for (const [whole, damaged] of files) {
    await press(page, whole.name)
    await getViewer(page).getByRole('group', { name: whole.name }).locator('[data-shown]').waitFor()
    await press(page, damaged.name)
    await getViewer(page).getByText('No preview possible').waitFor()
    expect(await still(page, () => getImage(page).count())).toBe(0)
  }
})

/** How light the shown image is, in tenths. */
const readShade = async (page: Page) =>
  `${Math.round(((await inside.readImage(page, [[30, 30]]))[0].drawn[0] / 255) * 10)}`

/** The whole series, from its first image to its last: the shade of each, or that it is damaged. */
async function expectStack(page: Page, images: string[]) {
  // Waits until the viewer knows the whole series, since only then can the keys reach its last
  // image.
  await expect.poll(() => getViewer(page).getByRole('slider').getAttribute('aria-valuemax')).toBe(`${images.length}`)
  for (const [index, image] of images.entries()) {
    const broken = getViewer(page).getByText(`Image ${index + 1} is damaged`)
    // Gives false as long as neither the message nor the image with this index is visible, so
    // polling goes on and the shade of the image before is not taken for this one.
    const read = async () => {
      if (await broken.isVisible()) return 'damaged'
      return (await getViewer(page).locator(`[data-shown="${index}"]`).isVisible()) && readShade(page)
    }
    await expect.poll(read, { message: `Image ${index + 1}` }).toBe(image)
    // Callers must have given the tile the focus, or the key wouldn't change the image.
    await page.keyboard.press('ArrowDown')
  }
}

test('a received series comes in its order; what is damaged is named where it is, and all others can be read', async () => {
  app.expectError(/decodeTask|can’t be read/)
  // The second argument is the grey value: 400 is drawn with the shade '4', so a shade tells which
  // image is shown.
  const whole = [1, 2, 4, 5, 7, 9].map(number => slice(number, number * 100))
  const cut = slice(3, 300).slice(0, -5000)
  const noRows = slice(6, 600, { x00280010: ['US', [0]] })
  // The pixels are as usual, but the file names another transfer syntax, so unpacking them fails.
  const packed = slice(8, 800, {}, '1.2.840.10008.1.2.4.90')
  const noColours = slice(10, 1000, { [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'PALETTE COLOR'] })
  const [first, ...others] = whole
  // The first of these isn't DICOM at all; the others lack their end, their rows, their palette or
  // a fitting syntax.
  const damaged = [Buffer.from('no image'), cut, noRows, noColours, packed]
  // The first image goes to the end of the archive and the damaged ones stand together, so the
  // right order can't come from the archive.
  const page = await openChat([await packSeries([...others, ...damaged, first])])
  await press(page, 'series.zip')
  await getImage(page).waitFor()
  await getViewer(page).getByRole('group', { name: 'series.zip' }).focus()
  await expect.poll(() => readShade(page)).toBe('1') // the archive has it last
  // Images 3, 6, 8 and 10 are reported at their own places. The file that isn't DICOM has no
  // number and comes last, as the eleventh.
  const stack = ['1', '2', 'damaged', '4', '5', 'damaged', '7', 'damaged', '9', 'damaged', 'damaged']
  await expectStack(page, stack)
})

test('each image of a series is as light as its own file wants it, whatever stands before it', async () => {
  // All five have the value 300, so differences in shade come from these elements alone. The
  // second reverses the light and gives '7'; the fourth has a window from 100 to 500, where 300
  // lies in the middle and gives '5'. The last one must be back at '3'.
  const own: DicomElements[] = [
    {},
    { [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'MONOCHROME1'] },
    { [DICOM_TAGS.IMAGE_ORIENTATION]: ['DS', '0\\0\\0\\0\\0\\0'] },
    { x00281050: ['DS', '300'], x00281051: ['DS', '400'] },
    {},
  ]
  const [first, ...others] = own.map((elements, i) => slice(i + 1, 300, elements))
  const page = await openChat([await packSeries([...others, first])])
  await press(page, 'series.zip')
  await getImage(page).waitFor()
  await getViewer(page).getByRole('group', { name: 'series.zip' }).focus()
  await getViewer(page).locator('[data-position]').getByText('of 5').waitFor()
  await expect.poll(() => readShade(page)).toBe('3')
  await expectStack(page, ['3', '7', '3', '5', '3'])
})

test('over each image stands whose it is by its own file, and no time that nobody has written down', async () => {
  const other: DicomElements = {
    [DICOM_TAGS.PATIENT_NAME]: ['PN', 'Doe^John'],
    [DICOM_TAGS.SERIES_DATE]: ['DA', '20240102'],
  }
  const kind = { modality: 'CT', sopClassId: '1.2.840.10008.5.1.4.1.1.2', sopClassType: 'Default' as never }
  // This name is sent along with the message and differs from those in the files, so it must not
  // appear over an image.
  const series = { ...kind, studyId: '1.2', seriesId: '1.2.3', seriesLength: 2, patientName: 'Poe, Ann' }
  const page = await openChat([{ ...(await packSeries([slice(1, 0), slice(2, 0, other)])), series }])
  await press(page, 'series.zip')
  const viewer = getViewer(page)
  const head = viewer.getByRole('heading')
  await expect.poll(() => head.textContent()).toBe('Roe, Jane')
  await viewer.getByRole('group', { name: 'series.zip' }).focus()
  await page.keyboard.press('ArrowDown')
  await expect.poll(() => head.textContent()).toBe('Doe, John')
  // Once in the heading and once over the image.
  await expect.poll(() => viewer.getByText('Doe, John', { exact: true }).count()).toBe(2)
  await expect.poll(() => viewer.getByText(/Roe, Jane|Poe, Ann/).count()).toBe(0)
  // The file has a date but no time, so the text has to end with the date.
  await viewer.getByText(/02\.01\.2024$/).waitFor()
})

test('a series in the draft grows in the viewer too; the letters stay with the patient, however an image is turned and mirrored, and a preset is what it says', async () => {
  const pixels = Int16Array.from({ length: SIZE * SIZE }, (_, i) => {
    const [x, y] = [i % SIZE, Math.floor(i / SIZE)]
    return x < 16 && y >= 16 && y < 32 ? 1024 : 0 // far to the right of the patient, a little to the front
  })
  // The chat starts without files, since the images come in through the file input of the draft.
  const page = await openChat([])
  const add = (number: number) => {
    const buffer = slice(number, 0, { [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(pixels.buffer)] })
    const file = { name: `${number}.dcm`, mimeType: 'application/dicom', buffer: Buffer.from(buffer) }
    return page.locator('input[type=file]').setInputFiles(file)
  }
  await add(1)
  await getField(page).locator('[data-dicom]').click()
  await getImage(page).waitFor()
  await getViewer(page).getByText('Roe, Jane').first().waitFor()
  const choose = async (menu: string, action: string) => {
    await getViewer(page).getByRole('button', { name: menu, exact: true }).click()
    await page.getByRole('menuitem', { name: action }).click()
  }
  const readLetter = (side: string) => getViewer(page).locator(`[data-side=${side}]`).textContent()
  const places: string[] = []
  // The empty first entry checks the image before anything is moved; the later ones add up, each
  // starting from the state the last one left.
  for (const action of [
    '',
    'Turn 90° right',
    'Flip horizontally',
    'Turn 90° left',
    'Flip vertically',
    'Turn 90° right',
  ]) {
    if (action) await choose('Move', action)
    await expect
      .poll(
        async () => {
          // x and y say where the light patch lies, seen from the middle: below 0 is left or top.
          const { x, y } = await inside.findLight(page)
          const letters = [await readLetter(x < 0 ? 'left' : 'right'), await readLetter(y < 0 ? 'top' : 'bottom')]
          places.push(`${Math.sign(x)} ${Math.sign(y)}`)
          // The patch is farther to the patient's right than to the front, so the letter of the
          // longer distance comes first. Unturned, the patch is far left and slightly up, which
          // gives 'R' and 'A'. After a turn to the right it is far up, and reversing the letters
          // gives 'RA' again.
          return (Math.abs(x) > Math.abs(y) ? letters : letters.reverse()).join('')
        },
        { message: action },
      )
      .toBe('RA')
  }
  // The letters would also fit if no action did anything, so the patch must have been seen in at
  // least three different directions.
  expect(new Set(places).size).toBeGreaterThan(2)
  await choose('Contrast', 'Lung window')
  await getViewer(page).getByText('W: 1500').waitFor()
  await getViewer(page).getByText('C: -600').waitFor()

  // The viewer stays open while the second image is added; it has to count it and offer a slider
  // without being opened again.
  await add(2)
  await expect.poll(() => getViewer(page).locator('[data-position]').textContent()).toContain('of 2')
  await getViewer(page).getByRole('slider').waitFor()
})
