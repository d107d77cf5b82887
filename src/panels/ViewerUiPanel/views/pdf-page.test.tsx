/*
 * Checks that a PDF page stays small and honest when its file is hostile to memory: endless links
 * or text, a drawing that fails, pictures that are missing. `makePage` fakes the page of PDF.js
 * and `show` puts it into a real PdfPage, whose element is then searched for links, spans and the
 * note in a `p`. A test replaces only the parts of the page it is about.
 */
import { expect, test, vi } from 'vitest'
import type { PdfFile } from 'src/storage/media/pdf-file'
import { PdfPage } from './pdf-page'

/**
 * Everything is queued at once and then closed, so a reader gets the parts in order and comes to
 * an end.
 */
const stream = (parts: readonly object[]) =>
  new ReadableStream({
    start(controller) {
      for (const part of parts) controller.enqueue(part)
      controller.close()
    },
  })

/** The parts of a page of PDF.js that are read. */
const makePage = (parts: object) => ({
  ...{
    objs: [] as [string, unknown][],
    commonObjs: [],
    cleanup() {},
    getAnnotations: async () => [],
    streamTextContent: () => stream([]),
  },
  ...{ getViewport: () => ({ width: 100, height: 100, convertToViewportPoint: () => [0, 0] }) },
  ...parts,
})

type Text = ReadableStream<{ items: unknown[] }>

/**
 * The fake text layer makes one span for each item that reaches it. Counting spans thus tells how
 * much text PdfPage let through.
 */
function show(page: object) {
  class TextLayer {
    constructor(private readonly given: { textContentSource: Text; container: Element }) {}
    async render() {
      for await (const { items } of this.given.textContentSource as unknown as AsyncIterable<{ items: unknown[] }>)
        this.given.container.append(...items.map(() => document.createElement('span')))
    }
  }
  const library = { AnnotationMode: {}, TextLayer }
  const file = { document: { getPage: async () => page }, library } as unknown as PdfFile
  const shown = new PdfPage(file, 1, { width: 100, height: 100 }, () => {})
  const { element } = shown
  const draw = (width: number, sight = new DOMRect()) => {
    // Without layout an element has no width in the tests, so it is given one; configurable, as a
    // later draw sets another.
    Object.defineProperty(element, 'clientWidth', { value: width, configurable: true })
    return shown.draw(sight)
  }
  return { element, draw }
}

test('a page that names one link without end gets no element for each', async () => {
  const links = Array(100_000).fill({ subtype: 'Link', rect: [0, 0, 9, 9], url: 'https://clinic.example/' })
  const render = () => ({ promise: Promise.resolve(), cancel() {} })
  const { element, draw } = show(makePage({ render, getAnnotations: async () => links }))
  await draw(100)
  // Of 100,000 links only the first 5000 become elements.
  expect(element.querySelectorAll('a')).toHaveLength(5000)
})

// The first row offers 200 × 100 = 20,000 short pieces and 5000 get through. The second offers
// three pieces of 200,000 letters each, and only one does: the length of the text is limited as
// well as the number of pieces.
test.each([
  ['pieces', 200, 100, 1, 5000],
  ['letters', 3, 1, 200_000, 1],
])('a page of endless text keeps what can be selected short: %s', async (_, chunks, items, letters, selectable) => {
  const content = { items: Array(items).fill({ str: 'a'.repeat(letters) }) }
  const render = () => ({ promise: Promise.resolve(), cancel() {} })
  const streamTextContent = () => stream(Array(chunks).fill(content))
  const { element, draw } = show(makePage({ render, streamTextContent }))
  await draw(100)
  expect(element.querySelectorAll('span')).toHaveLength(selectable)
})

test('a page that is whole at the next try no longer says that something is missing', async () => {
  // Each render takes the next promise: the wide drawing fails and leaves the note, the smaller
  // one succeeds and has to remove it.
  const drawings = [Promise.reject(new Error('No memory for so large a drawing')), Promise.resolve()]
  const { element, draw } = show(makePage({ render: () => ({ promise: drawings.shift(), cancel() {} }) }))
  await expect(draw(1000)).rejects.toThrow('No memory')
  expect(element.querySelector('p')).not.toBeNull()
  await draw(100)
  expect(element.querySelector('p')).toBeNull()
})

test('a page keeps its pictures in sight, and elsewhere until it is drawn and says what it lacks', async () => {
  let finish = () => {}
  const promise = new Promise<void>(resolve => (finish = resolve))
  const page = makePage({ render: () => ({ promise, cancel() {} }) })
  // A picture without data is what the page should report as lacking. Cleaning empties this list,
  // so it has to be looked at before.
  page.objs.push(['scan', null])
  page.cleanup = vi.fn(() => void page.objs.splice(0))
  const { element, draw } = show(page)
  const drawn = draw(100)
  // This second draw returns while the first still waits for its promise. Cleaning at this point
  // would take the pictures from a drawing under way.
  await draw(100)
  expect(page.cleanup).not.toHaveBeenCalled()
  finish()
  await drawn
  expect(page.cleanup).toHaveBeenCalledOnce()
  expect(element.querySelector('p')).not.toBeNull()
  // The empty rectangle used until now leaves the page out of sight. This one covers its place, so
  // its pictures are kept and the count stays at one.
  await draw(100, new DOMRect(0, -9, 99, 99))
  expect(page.cleanup).toHaveBeenCalledOnce()
})
