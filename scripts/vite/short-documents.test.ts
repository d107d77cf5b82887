/*
 * Checks that PDF pages with too much in them are cut short or given up in time, and that heavy
 * but ordinary pages still come out whole. Before the first test, both halves of pdf.js go through
 * the transforms of the Vite plugins, are written to a temporary folder and imported from there. A
 * typical test builds a PDF in memory, opens it, reads its commands or draws it with drawUnseen,
 * and then looks at lacksPart, the error, the pixels or the canvases made. Reading and drawing
 * happen in this one process, so tests can watch both through globals such as structuredClone,
 * Date.now or Path2D, which have to be put back for the next test.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import type { Plugin } from 'vite'
import 'core-js/actual/array-buffer/transfer-to-fixed-length'
import 'core-js/actual/promise/with-resolvers'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { drawUnseen, lacksPart } from 'src/storage/media/pdf-file'
import { inlinePicture, nestedPdf, packedPage, packedPages, samplePdf, writePdf } from '../sample-pdf.ts'
import { mendedPage, mendedWorkers } from './mended-libraries.ts'

/**
 * Narrows the loosely typed document.canvasFactory to the one method needed here. Taking the
 * target canvas from it gives the tests the same kind of canvas that pdf.js makes for its own
 * layers.
 */
type CanvasFactory = { create(width: number, height: number): { canvas: HTMLCanvasElement } }

let folder: string
/**
 * Filled in by beforeAll with the function of the changed copy. Only the type comes from the
 * installed package, so a test that imported getDocument directly would check unchanged code.
 */
let getDocument: typeof import('pdfjs-dist').getDocument

/** Documents are read and drawn here by what does so in the app. */
beforeAll(async () => {
  // The transforms are taken in their object form, with a filter on the id and a handler. They are
  // called directly here, without Vite, so a handler gets the code alone and has to return a
  // string.
  type Change = { filter: { id: RegExp }; handler(code: string): string }
  const changes = [...mendedPage(), ...mendedWorkers()].map(({ transform }: Plugin) => transform as unknown as Change)
  folder = await mkdtemp(resolve('node_modules/.pdf-')) // there, nothing else changes it
  const load = async (name: string) => {
    const path = `node_modules/pdfjs-dist/legacy/build/${name}`
    // Only the changes whose filter matches this path apply, in the order of the list, and each
    // handler gets what the one before returned.
    const code = changes
      .filter(({ filter }) => filter.id.test(path))
      .reduce((code, { handler }) => handler(code), await readFile(path, 'utf8'))
    const file = join(folder, name)
    await writeFile(file, code)
    return import(/* @vite-ignore */ pathToFileURL(file).href)
  }
  // The worker goes first, as importing it leaves its message handler on globalThis. pdf.js finds
  // it there and reads documents in this thread, which is why spies and stubs on globals reach the
  // reading side too.
  await load('pdf.worker.mjs')
  getDocument = (await load('pdf.mjs')).getDocument
})
afterAll(() => rm(folder, { recursive: true }))

/**
 * Length is taken from the content before it is joined. For a string that counts characters, which
 * equals the bytes written only as long as the text is plain ASCII.
 */
const stream = (head: string, content: string | Buffer) =>
  Buffer.concat(
    [`<<${head}/Length ${content.length}>>stream\n`, content, '\nendstream '].map(part => Buffer.from(part)),
  )

test('lists grow as quickly as before', () => {
  expect(String(Array.prototype.push)).toContain('[native code]')
})

// Each row writes start once and then part count times. The uncut rows show what has to pass: 3e5
// short lines, or 200 open states followed by 6e4 pairs of q and Q. The cut rows go beyond one
// measure each: 5.1e5 times "q Q " is 1.02 million commands, while 5000 times "q " is few commands
// but 5000 states within one another. "long names" has six names of 4e6 letters, so together they
// hold 24 million though each is shorter than the single name above.
test.each<[name: string, isCut: boolean, start: string, part: string, count: number]>([
  ['a long report', false, 'BT /F 9 Tf ', '0 9 Td (No effusion) Tj ', 1e4],
  ['a large plan', false, '', '1 2 m 300 400 l S ', 3e5],
  ['states that are never left', false, 'q '.repeat(200), 'q Q ', 6e4],
  ['a list', true, '[', '0 ', 2.1e6],
  ['a dictionary', true, '<<', '/a 0 ', 2.1e6],
  ['a text', true, '(', 'a', 5.1e6],
  ['a text of digits', true, '<', 'a', 1.1e7],
  ['a name', true, '/', 'a', 5.1e6],
  ['long names', true, '123456'.replace(/./g, `/$&${'a'.repeat(4e6)} `), ' ', 1],
  ['references', true, `[${Array.from({ length: 1.2e6 }, (_, i) => `${i} 0 R `).join('')}]`, ' ', 1],
  ['names', true, `[${Array.from({ length: 1.5e6 }, (_, i) => `/${i}`).join('')}`, ' ', 1],
  ['what it unpacks to', true, '', ' ', 1.35e8],
  ['commands', true, '', 'q Q ', 5.1e5],
  ['commands within others', true, '', 'q ', 5000],
  ['a line', true, '', '0 0 9 9 re ', 2.4e5],
  ['lines', true, '', `${'0 0 9 9 re '.repeat(2e5)}f `, 4],
  ['a picture', true, '', inlinePicture(300, 'colour').replace('W 300/H 300', 'W 9000/H 9000'), 1],
  ['letters', true, 'BT /F 9 Tf ', `(${'a'.repeat(2.1e6)}) Tj `, 1],
])('a page says whether it is cut short as it has too much: %s', async (_, isCut, start, part, count) => {
  // pdf.js refuses a Node Buffer as data, so the bytes are copied into a plain Uint8Array.
  const task = getDocument({ data: new Uint8Array(packedPage(start, part, count)), verbosity: 0 })
  const page = await (await task.promise).getPage(1)
  // The whole page has to be read before lacksPart is asked, as the limits are met only while its
  // commands are being parsed.
  await page.getOperatorList()
  expect(lacksPart(page)).toBe(isCut)
  await task.destroy()
})

// No object is too large by itself here: each of the twelve holds 1.9e5 empty dictionaries, and
// only together do they come to 2.28 million. This fails if the count starts anew with each
// object.
test('a page says that it is cut short where many of its objects have much', async () => {
  // Objects are numbered by their place in the list, from 1. Four come before these, so the
  // graphics states are 5 to 16, and the page names them G5 to G16. An object added in front has
  // to shift this start.
  const numbers = Array.from({ length: 12 }, (_, i) => i + 5)
  const file = writePdf([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R/Resources<</ExtGState<<${numbers.map(n => `/G${n} ${n} 0 R`).join('')}>>>>>>`,
    `<</Length 99>>stream\n${numbers
      .map(n => `/G${n} gs`)
      .join(' ')
      .padEnd(99)}\nendstream `,
    ...numbers.map(() => `<</X[${'<<>>'.repeat(1.9e5)}]>>`),
  ])
  const task = getDocument({ data: new Uint8Array(file), verbosity: 0 })
  const page = await (await task.promise).getPage(1)
  await page.getOperatorList()
  expect(lacksPart(page)).toBe(true)
  await task.destroy()
})

// Both pages refer to one and the same mark again and again, so it is the length of the list that
// counts and not the number of different objects. With 3000 entries, 2000 annotations are handed
// out and the page says it is cut; with 1000, all are there.
test.each([
  [1000, false],
  [3000, true],
])('a page says that it is cut short where it has too many marks: %i', async (count, isCut) => {
  const mark = '<</Type/Annot/Subtype/Link/Rect[0 0 9 9]>>'
  const page = '<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots 5 0 R>>'
  const pages = ['<</Type/Catalog/Pages 2 0 R>>', '<</Type/Pages/Count 1/Kids[3 0 R]>>', page]
  const data = new Uint8Array(writePdf([...pages, mark, `[${'4 0 R\n'.repeat(count)}]`]))
  const task = getDocument({ data, verbosity: 0 })
  const read = await (await task.promise).getPage(1)
  await read.getOperatorList()
  expect(lacksPart(read)).toBe(isCut)
  expect((await read.getAnnotations()).length).toBe(Math.min(count, 2000))
  // Cleaning up drops the commands read so far, so the next call reads the page again. The answer
  // has to be the same the second time, neither lost nor left over from the first.
  read.cleanup()
  await read.getOperatorList()
  expect(lacksPart(read)).toBe(isCut)
  await task.destroy()
})

/** Its "a" is ten times another letter, which is ten times another, down to a triangle. */
const NESTED_FONT =
  'eNpt079qFFEUx/Fz77l/V0EQJRYpRLLpAgbUWKTII6SwELZYhqjZIksiWEQQq1jpI4hEsLG3tbPIE1imTXwAO2E897sYksEL+5s5Z+98ZnbnXnEikmVLvNzfmXcHclu+ieiJdR/s7r1+cXzv/R87fyPij2fPu2drP29+su+fWO/RzBr6rm/1F6tXZvNXh/6pnYl+sLizt7/T6VhPrd5s9bw7PJAluW71stV3xTH3SI/s7rL+cKnWeqmn1lvf2BiPJ5O+v+iuMsPSuZbet1RtGULLGFum1DLnlqVIElfrFcWjeBSP4lE8ikfxKB7Fo/iBoiiKoiiKoiiKoiiKoig6UAJKQAkoASWgBJSAElACShgoESWiRJSIElEiSkSJKBElDpSEklASSkJJKAkloSSUhJIGSkbJKBklo2SUjJJRMkpGyQOloBSUglJQCkpBKSgFpaCUgVJRKkpFqSgVpaJUlIpSUf6txWv2jl1vY7EyL8YId2T75bFM5K18lh9y5kZuzW0z0z7jl9Pl6Y3N37YmztslZ9Pz74vjr8uWshZtLPbOf4Zrv6X/eLUznIHS1uOt9sQcg+0xsQzUHf+KZf91cf1f0HZkdw=='

test('a page says that it is cut short where a letter of its font is made of others without end', async () => {
  const packed = Buffer.from(NESTED_FONT, 'base64')
  // Text mode 7 adds letters to the clipping path instead of painting them. For that pdf.js needs
  // their outlines, so the font's nested letter is really taken apart while the commands are read.
  const text = 'BT 7 Tr /F 9 Tf (a) Tj ET '
  const descriptor = '/Type/FontDescriptor/FontName/X/Flags 32/FontBBox[0 0 900 900]/FontFile2 7 0 R'
  const font = '/Type/Font/Subtype/TrueType/BaseFont/X/FirstChar 97/LastChar 97/Widths[600]/FontDescriptor 6 0 R'
  const file = writePdf([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
    `<</Length ${text.length}>>stream\n${text}\nendstream `,
    `<<${font}>>`,
    `<<${descriptor}>>`,
    Buffer.concat([
      Buffer.from(`<</Filter/FlateDecode/Length ${packed.length}>>stream\n`),
      packed,
      Buffer.from('\nendstream '),
    ]),
  ])
  const task = getDocument({ data: new Uint8Array(file), verbosity: 0 })
  const page = await (await task.promise).getPage(1)
  await page.getOperatorList()
  expect(lacksPart(page)).toBe(true)
  await task.destroy()
})

test('the drawings of marks are read and handed over one after the other', async () => {
  // Five hundred short lines make each drawing long, and the picture comes last in it. The
  // picture's object is therefore reached only after the commands of its own mark.
  const text = `${'0 0 m 9 9 l S '.repeat(500)}9 0 0 9 0 0 cm /P Do `
  // Each mark takes three objects in a row: the annotation, its drawing and the picture in that
  // drawing. The numbers thus run 5, 8, 11 up to 62, and the empty object 4 only fills the place
  // before them.
  const marks = Array.from({ length: 20 }, (_, i) => 5 + 3 * i)
  const file = writePdf([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[${marks.map(number => `${number} 0 R`).join(' ')}]>>`,
    '<<>>',
    ...marks.flatMap(number => [
      `<</Type/Annot/Subtype/Stamp/F 4/Rect[0 0 9 9]/AP<</N ${number + 1} 0 R>>>>`,
      stream(`/Type/XObject/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</P ${number + 2} 0 R>>>>`, text),
      stream('/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8', 'a'),
    ]),
  ])
  // Each picture comes by itself, once it is read.
  const copy = vi.spyOn(globalThis, 'structuredClone')
  // The spy has to be in place before this. With both sides in one thread, pdf.js passes its
  // messages through structuredClone, so the calls show what was sent and in which order.
  const task = getDocument({ data: new Uint8Array(file), verbosity: 0 })
  const page = await (await task.promise).getPage(1)
  await page.getOperatorList()
  // A message with a chunk that has an fnArray carries drawing commands. One with the action "obj"
  // and "Image" as the third entry of its data carries a decoded picture. Others become an empty
  // text but keep their place, so positions in the list still count messages.
  const sent = copy.mock.calls.map(([message]) => {
    const { action, data, chunk } = message as { action?: string; data?: unknown[]; chunk?: { fnArray?: unknown[] } }
    return chunk?.fnArray ? 'commands' : action === 'obj' && data?.[2] === 'Image' ? 'picture' : ''
  })
  copy.mockRestore()
  expect(sent.filter(what => what === 'picture')).toHaveLength(20)
  // If the first commands are message 5, the last picture has to be message 16 or later. Were all
  // marks read before anything was handed over, the pictures would come ahead of the commands and
  // the difference would be small or negative.
  expect(sent.lastIndexOf('picture') - sent.indexOf('commands')).toBeGreaterThan(10)
  await task.destroy()
})

// The first page is heavy but allowed, the second nests too many states. Reading them together
// would show a counter or a mark that is shared between pages instead of kept for each one.
test('a page that has too much says nothing of another that is read at the same time', async () => {
  const data = new Uint8Array(packedPages(['', '1 2 m 300 400 l S ', 3e5], ['', 'q ', 5000]))
  const task = getDocument({ data, verbosity: 0 })
  const document = await task.promise
  const pages = await Promise.all([document.getPage(1), document.getPage(2)])
  await Promise.all(pages.map(page => page.getOperatorList()))
  expect(pages.map(lacksPart)).toEqual([false, true])
  await task.destroy()
})

// There are two ways to fall short: drawUnseen resolves to false where a page was drawn with
// something lacking, as here, and rejects where drawing was given up, as in the tests further
// down.
test.each<[name: string, isWhole: boolean, file: Buffer]>([
  ['a letter', true, samplePdf({ pages: 1 })],
  ['a scan that can’t be decoded', false, samplePdf({ pages: 1, scanned: true })],
  ['too many commands', false, packedPage('', 'q ', 5000)],
])('whoever has a page drawn unseen learns whether it is whole: %s', async (_, isWhole, file) => {
  const task = getDocument({ data: new Uint8Array(file), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const { canvas } = (document.canvasFactory as CanvasFactory).create(99, 99)
  expect(await drawUnseen(page, canvas, page.getViewport({ scale: 0.1 }))).toBe(isWhole)
  await task.destroy()
})

const FILL = '/Pattern cs /P scn 0 0 9 9 re f '
const LETTER = 'BT /F 1 Tf (a) Tj ET '
const LINE = `BT /F 1 Tf (${'a'.repeat(100)}) Tj ET `
/**
 * Stretches the picture over a square of 9 by 9, goes back to plain units with Q, and fills the
 * same square. The middle thus ends up black whatever the picture holds.
 */
const drawPicture = (...picture: Parameters<typeof inlinePicture>) =>
  `q 9 0 0 9 0 0 cm ${inlinePicture(...picture)}Q 0 0 9 9 re f `

// The rows set honest repetition against growth by nesting. 20,000 letters on one level have to be
// drawn, while a single letter with seven levels below it has to be refused, though its file is
// tiny. The mask rows differ in size: 100 by 100 is 10,000 points for each letter, 2000 by 2000 is
// 4 million, and a line has a hundred letters.
test.each<[name: string, isCut: boolean, part: string, count: number, levels: number, area?: string]>([
  ['hatched areas', false, FILL, 2000, 1],
  ['letters of its own', false, LETTER, 20_000, 1],
  ['patterns within patterns', true, FILL, 1, 6],
  ['tiles within tiles', true, `${FILL}0 0 9 9 re f `, 1, 4],
  ['letters within letters', true, LETTER, 1, 7],
  ['letters of long lines', true, `${'0 0 9 9 re '.repeat(1e4)}f BT /F 1 Tf (aaaaaaaaaa) Tj ET `, 1, 2],
  ['letters as a scanner or a printer draws them', false, LINE, 20, 1, drawPicture(100, 'mask')],
  ['letters that are large masks', true, LINE, 1, 1, drawPicture(2000, 'mask')],
  ['letters that are large pictures', true, LINE, 1, 1, drawPicture(2000, 'black')],
  ['a letter of many pictures', true, LETTER, 1, 1, drawPicture(2000, 'mask').repeat(100)],
])('a page that repeats what it holds once is drawn unless that takes for ever: %s', async (_, isCut, ...parts) => {
  const task = getDocument({ data: new Uint8Array(nestedPdf(...parts)), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const { canvas } = (document.canvasFactory as CanvasFactory).create(9, 9)
  let turns = 0
  // Without a delay the timer fires about every millisecond, but only when drawing lets go of the
  // thread. Its count therefore tells whether drawUnseen pauses on the way.
  const others = setInterval(() => turns++)
  const drawing = drawUnseen(page, canvas, page.getViewport({ scale: 1 }))
  // Turns both outcomes into a value, null or the message, so that one comparison covers pages
  // that are drawn and pages that are refused.
  const failure = await drawing.then(
    () => null,
    ({ message }) => message,
  )
  clearInterval(others)
  expect(failure).toBe(isCut ? 'Too much to draw' : null)
  // Only pages that are drawn to the end need to have paused, as a refused one may stop before its
  // first pause.
  expect(isCut || turns > 1, 'others have their turn').toBe(true)
  // Its middle
  expect([...canvas.getContext('2d')!.getImageData(4, 4, 1, 1).data]).toEqual([0, 0, 0, 255])
  await task.destroy()
})

test('a page of many hatched areas is whole on a device that draws them in no time', async () => {
  const task = getDocument({ data: new Uint8Array(nestedPdf(`${FILL}0 0 9 9 re f `, 2000, 1)), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const { canvas } = (document.canvasFactory as CanvasFactory).create(9, 9)
  // With the clock standing still, no drawing seems to take any time. The 2000 areas must then
  // pass, so the refusal may not rest on their number alone. The clock is put back in finally,
  // even if drawing fails.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(0)
  const drawing = drawUnseen(page, canvas, page.getViewport({ scale: 1 }))
  await expect(drawing.finally(() => clock.mockRestore())).resolves.toBe(true)
  await task.destroy()
})

test('a mask in many sizes fills no memory', async () => {
  // The matrix adds a slant of .001 each time and is never undone, so the 40 masks have 40
  // slightly different shapes, and no scaled copy fits the next one exactly.
  const part = `1 0 .001 1 0 0 cm ${inlinePicture(64, 'mask')}`
  const task = getDocument({ data: new Uint8Array(packedPage('1000 0 0 1000 0 0 cm ', part, 40)), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const create = vi.spyOn(document.canvasFactory as CanvasFactory, 'create')
  const { canvas } = (document.canvasFactory as CanvasFactory).create(9, 9)
  expect(await drawUnseen(page, canvas, page.getViewport({ scale: 1 }))).toBe(true)
  // A canvas that was given back is null in its record and counts nothing, so the sum covers what
  // is still held after drawing. One copy of about 1000 by 1000 for each of the 40 masks would
  // come to 4e7 points, nearly twice the limit.
  const canvases = create.mock.results.map(({ value }) => (value as { canvas: HTMLCanvasElement | null }).canvas)
  const points = canvases.reduce((sum, canvas) => sum + (canvas ? canvas.width * canvas.height : 0), 0)
  expect(points).toBeLessThan(2.1e7)
  await task.destroy()
})

test.each([1, 20])('a scanned letter that is much enlarged needs no canvas of its size: %i masks', async count => {
  const part = `q 9 0 0 9 0 0 cm ${inlinePicture(64, 'mask')}Q `
  const task = getDocument({ data: new Uint8Array(packedPage('', part, count)), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const factory = document.canvasFactory as CanvasFactory
  const { canvas } = factory.create(200, 200)
  // Spied on only now, so that the test's own canvas is left out of the sizes compared.
  const create = vi.spyOn(factory, 'create')
  // At this scale the mask is 9 × 640 = 5760 pixels wide. A canvas of that size would have over 33
  // million points, about twice the 2 ** 24 allowed below. The offsets move a part from its inside
  // into view.
  await drawUnseen(page, canvas, page.getViewport({ scale: 640, offsetX: -2000, offsetY: -2000 }))
  expect(Math.max(...create.mock.calls.map(([width, height]) => width * height))).toBeLessThan(2 ** 24)
  const context = canvas.getContext('2d')!
  const greyAt = (x: number, y: number) => context.getImageData(x, y, 1, 1).data[0]
  // One point of the mask covers 5760 / 64 = 90 pixels, just the step from 25 to 115. The four
  // places thus lie in four neighbouring points, which have to alternate between black and white
  // with no blur in their middles.
  expect([greyAt(25, 25), greyAt(115, 25), greyAt(25, 115), greyAt(115, 115)]).toEqual([0, 255, 255, 0])
  await task.destroy()
})

test.each(['mask', 'black'] as const)('a page draws large pictures one by one: %s', async kind => {
  const data = new Uint8Array(packedPage('', `q 9 0 0 9 0 0 cm ${inlinePicture(400, kind)}Q `, 20))
  const task = getDocument({ data, verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const { canvas } = (document.canvasFactory as CanvasFactory).create(9, 9)
  let time = 0
  // Each look at the clock finds 100 ms gone, so drawing believes its time is up whenever it
  // checks. The number of pauses then depends on how often it checks, not on the speed of the
  // machine.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => (time += 100))
  const drawing = page.render({ canvas, viewport: page.getViewport({ scale: 1 }), intent: 'print' })
  let turns = 0
  // pdf.js calls this at each pause and goes on only once proceed is called, so leaving that out
  // would hang the test.
  drawing.onContinue = (proceed: () => void) => {
    turns++
    proceed()
  }
  await drawing.promise.finally(() => clock.mockRestore())
  expect(turns).toBeGreaterThan(5)
  await task.destroy()
})

test('the pieces in which a picture is unpacked are given back at once', async () => {
  const free = vi.fn<(piece: ArrayBuffer) => void>()
  // Has to be in place before the document is opened, as pieces are given back while the picture
  // is being unpacked.
  vi.stubGlobal('freeMemory', free)
  const part = `9 0 0 9 0 0 cm ${inlinePicture(400, 'colour')}`
  const task = getDocument({ data: new Uint8Array(packedPage('', part, 1)), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const { canvas } = (document.canvasFactory as CanvasFactory).create(9, 9)
  expect(await drawUnseen(page, canvas, page.getViewport({ scale: 1 }))).toBe(true)
  vi.unstubAllGlobals()
  // The picture has 400 × 400 points with three bytes of colour each, 480,000 bytes in all. At
  // least that much has to come back, and the pixel below shows that nothing was given back before
  // it was used.
  expect(free.mock.calls.reduce((sum, [{ byteLength }]) => sum + byteLength, 0)).toBeGreaterThanOrEqual(3 * 400 * 400)
  expect([...canvas.getContext('2d')!.getImageData(4, 4, 1, 1).data]).toEqual([0, 0, 0, 255])
  await task.destroy()
})

test('the lines of a plan share one buffer of numbers, and are drawn from it', async () => {
  const part = '1 0 0 1 0 0 cm 0 4.5 m 9 4.5 l S '
  const task = getDocument({ data: new Uint8Array(packedPage('3 w ', part, 3000)), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const { argsArray } = await page.getOperatorList()
  // Commands without operands have null here, on which "in" would throw, hence the empty object in
  // its place.
  const lines = argsArray.filter(args => 'numbers' in (args ?? {})) as { numbers: Float32Array }[]
  expect(lines).toHaveLength(3000)
  // Each line has its own view, but the views lie on a few common buffers. The limit leaves room
  // for a new buffer when one is full, while one for each line would make 3000.
  expect(new Set(lines.map(({ numbers }) => numbers.buffer)).size).toBeLessThan(10)
  const { canvas } = (document.canvasFactory as CanvasFactory).create(9, 9)
  await drawUnseen(page, canvas, page.getViewport({ scale: 1 }))
  const context = canvas.getContext('2d')!
  // A line of width 3 at height 4.5 covers 3 to 6, so row 4 is black and rows 1 and 7 stay white.
  // Numbers read from a wrong place in the shared buffer would move it.
  expect([1, 4, 7].map(y => context.getImageData(4, y, 1, 1).data[0])).toEqual([255, 0, 255])
  await task.destroy()
})

test('a long text is drawn in parts', async () => {
  const data = new Uint8Array(packedPage('BT /F 9 Tf ', `(${'a'.repeat(25_000)}) Tj `, 1))
  const task = getDocument({ data, verbosity: 0 })
  const page = await (await task.promise).getPage(1)
  const { argsArray } = await page.getOperatorList()
  // A command that shows text has its list of letters as first operand, and its length is taken.
  // Commands of other kinds add nothing.
  const texts = argsArray.flatMap(args => (Array.isArray(args?.[0]) ? args[0].length : []))
  expect(texts).toEqual([10_000, 10_000, 5000])
  await task.destroy()
})

/**
 * Puts the content into a page of 9 by 9. The objects passed along are numbered from 5 in their
 * order, and the resources have to refer to them by these numbers.
 */
const drawing = (content: string, resources: string, ...objects: Buffer[]) =>
  new Uint8Array(
    writePdf([
      '<</Type/Catalog/Pages 2 0 R>>',
      '<</Type/Pages/Count 1/Kids[3 0 R]>>',
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R/Resources<<${resources}>>>>`,
      stream('', content),
      ...objects,
    ]),
  )

test.each([
  ['many small ones', null, 0, 20_000, 1],
  ['some large ones', null, 0, 50, 255],
  ['many large ones', 'Too much to draw', 0, 5000, 255],
])('a page of triangles is drawn unless that takes for ever: %s', async (_, expected, start, count, end) => {
  // Three corners of four bytes: a flag, x, y and a grey. Flag 0 in each corner means that a
  // triangle shares none with the one before. Decode maps 0 to 255 onto 0 to 9, so 255 reaches
  // across the page and 1 covers about two pixels of the 500. A large triangle thus fills some
  // 125,000 pixels: 50 make 6 million, 5000 make 625 million.
  const triangle = [0, start, start, 0, 0, end, start, 0, 0, start, end, 0]
  const corners = Buffer.alloc(12 * count, new Uint8Array(triangle))
  const numbers = '/BitsPerCoordinate 8/BitsPerComponent 8/BitsPerFlag 8/Decode[0 9 0 9 0 1]'
  const mesh = stream(`/ShadingType 4/ColorSpace/DeviceGray${numbers}`, corners)
  const task = getDocument({ data: drawing('/S sh ', '/Shading<</S 5 0 R>>', mesh), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const { canvas } = (document.canvasFactory as CanvasFactory).create(500, 500)
  const failure = await drawUnseen(page, canvas, page.getViewport({ scale: 500 / 9 })).then(
    () => null,
    ({ message }) => message,
  )
  expect(failure).toBe(expected)
  await task.destroy()
})

test('a hatch is drawn in small and large areas, and in any size', async () => {
  const tile = '/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 3 2]/XStep 3/YStep 2/Resources<<>>'
  // The first area, 1 by 1, is smaller than the tile of 3 by 2, and the second holds many tiles,
  // so both cases are met on one page.
  const hatch = stream(tile, '.6 w 0 1 m 3 1 l S ')
  const data = drawing('/Pattern cs /P scn 0 0 1 1 re f 0 0 9 9 re f ', '/Pattern<</P 5 0 R>>', hatch)
  const task = getDocument({ data, verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  // Neither scale gives a tile of whole pixels: it is 6.3 by 4.2 at first and 3.3 by 2.2 then. The
  // second round draws from the same page, with whatever the first one left in it.
  for (const scale of [2.1, 1.1]) {
    const { canvas } = (document.canvasFactory as CanvasFactory).create(20, 20)
    const drawing = page.render({ canvas, viewport: page.getViewport({ scale }) }) // keeps the page, as zooming does
    await expect(drawing.promise).resolves.toBeUndefined()
  }
  await task.destroy()
})

/** Lets through what lies left of this place. */
const maskUntil = (x: number, number: number) => [
  Buffer.from(`<</SMask<</S/Luminosity/G ${number + 1} 0 R>>>>`),
  stream(
    '/Type/XObject/Subtype/Form/BBox[0 0 9 9]/Group<</S/Transparency/CS/DeviceGray>>/Resources<<>>',
    `1 g 0 0 ${x} 9 re f `,
  ),
]

test('layers of a page are given back once nothing is drawn through them any more', async () => {
  const content = `q /A gs ${'q /B gs 0 0 9 9 re f Q '.repeat(30)}0 6 9 3 re f Q `
  // Each mask brings two objects, the state and the form it refers to, so A takes 5 and 6 and B
  // takes 7 and 8. A lets through x below 6, B below 3.
  const data = drawing(content, '/ExtGState<</A 5 0 R/B 7 0 R>>', ...maskUntil(6, 5), ...maskUntil(3, 7))
  const task = getDocument({ data, verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const factory = document.canvasFactory as CanvasFactory
  const { canvas } = factory.create(9, 9)
  const layers: { canvas: unknown }[] = []
  let most = 0
  const create = factory.create.bind(factory)
  factory.create = (width, height) => {
    const layer = create(width, height)
    layers.push(layer)
    // A layer that was given back has lost its canvas, so only those still in use are counted.
    // More than 30 are made in all, but fewer than 10 may exist at once.
    most = Math.max(most, layers.filter(({ canvas }) => canvas).length)
    return layer
  }
  await drawUnseen(page, canvas, page.getViewport({ scale: 1 }))
  expect(layers.length).toBeGreaterThan(30)
  expect(most).toBeLessThan(10)
  const context = canvas.getContext('2d')!
  const greyAt = (x: number, y: number) => context.getImageData(x, y, 1, 1).data[0]
  // The first mask holds after the second one is gone.
  expect([greyAt(1, 1), greyAt(4, 1), greyAt(7, 1), greyAt(1, 7), greyAt(4, 7)]).toEqual([0, 0, 255, 0, 255])
  await task.destroy()
})

test('layers of a page within one another fill no memory', async () => {
  const group = '/Type/XObject/Subtype/Form/BBox[0 0 9 9]/Group<</S/Transparency/I true/K true>>'
  // Object 5 + i draws object 6 + i, so the sixty groups run from 5 to 64, and the last of them
  // draws the plain group that follows as 65. Each has to stay open until those inside it are
  // done.
  const levels = Array.from({ length: 60 }, (_, i) =>
    stream(`${group}/Resources<</XObject<</X ${i + 6} 0 R>>>>`, '0 0 9 9 re f /X Do '),
  )
  const data = drawing('/X Do ', '/XObject<</X 5 0 R>>', ...levels, stream(group, '0 0 9 9 re f '))
  const task = getDocument({ data, verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const factory = document.canvasFactory as CanvasFactory & {
    _createCanvas(width: number, height: number): HTMLCanvasElement
  }
  const { canvas } = factory.create(1000, 1000)
  // Bound before the spy replaces it, or the replacement would call itself without end.
  const make = factory._createCanvas.bind(factory)
  // Only their sizes matter.
  const create = vi.spyOn(factory, '_createCanvas').mockImplementation((width, height) => {
    const sizes = { width: { value: width, writable: true }, height: { value: height, writable: true } }
    return Object.defineProperties(make(1, 1), sizes)
  })
  const drawn = drawUnseen(page, canvas, page.getViewport({ scale: 1000 / 9 }))
  await expect(drawn).rejects.toThrow('Too much to draw')
  // Giving up has to come on the way down, before a canvas exists for each of the sixty groups. At
  // 1000 by 1000 each would hold a million points.
  expect(create.mock.calls.length).toBeLessThan(50)
  await task.destroy()
})

// Drawing only the line or only the area has to do without Path2D. Doing both with B may make one
// path for each of the 3000 shapes, but these must not outlive their use.
test.each([
  ['S', 0],
  ['f', 0],
  ['B', 3000],
])('a page leaves no path of its own behind: %s', async (way, made) => {
  setFlagsFromString('--expose-gc')
  // The flag adds gc only to contexts made after it is set, so the function is fetched from a new
  // one. It still collects the heap that this test uses.
  const collectGarbage = runInNewContext('gc') as () => void
  const paths: WeakRef<object>[] = []
  const Path = globalThis.Path2D
  vi.stubGlobal(
    'Path2D',
    class extends Path {
      constructor(path?: Path2D) {
        super(path)
        // A weak reference lets the path be collected; a plain one in this list would keep all of
        // them alive.
        paths.push(new WeakRef(this))
      }
    },
  )
  const task = getDocument({ data: new Uint8Array(packedPage('', `1 2 m 300 400 l ${way} `, 3000)), verbosity: 0 })
  const document = await task.promise
  const page = await document.getPage(1)
  const { canvas } = (document.canvasFactory as CanvasFactory).create(9, 9)
  await page.render({ canvas, viewport: page.getViewport({ scale: 1 }), intent: 'print' }).promise
  vi.unstubAllGlobals()
  await new Promise(resolve => setTimeout(resolve)) // what was looked at in this turn stays until its end
  collectGarbage()
  expect(paths).toHaveLength(made)
  // A few may survive, as something can still refer to the latest ones. A path kept by each
  // command would leave all 3000.
  expect(paths.filter(path => path.deref()).length).toBeLessThan(10)
  await task.destroy()
})
