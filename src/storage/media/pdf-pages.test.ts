/*
 * Checks how `getPdfPages` sizes, draws and keeps pages. Opening a document and creating a canvas
 * are replaced, while the drawing and the search for lacking parts are the real ones. The kept
 * pages outlive a single test, so ids must not be used twice by accident.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { openPdf } from './pdf-file'
import { getPdfPages } from './pdf-pages'

/** So many canvases the browser gives at a time. */
let room = 1
/**
 * A canvas whose width was set to 0 counts as given back. With room for one, a second page can be
 * drawn only if the first was released.
 */
const canvases: { width: number }[] = []
vi.mock('./canvas', () => ({
  createDrawing(width: number, height: number) {
    if (canvases.filter(({ width }) => width).length >= room) return null
    const canvas = { width, height, toDataURL: () => 'data:page' }
    canvases.push(canvas)
    return { canvas }
  },
}))
vi.mock('./pdf-file', async original => ({ ...(await original<object>()), openPdf: vi.fn() }))

const page = {
  ...{ objs: [] as unknown[], commonObjs: [], cleanup() {} },
  ...{ getViewport: () => ({ width: 595.3, height: 841.9 }), render: () => ({ promise: Promise.resolve() }) },
}
const open = vi.mocked(openPdf)

beforeEach(() => {
  room = 1
  canvases.length = 0
  open.mockClear()
  open.mockResolvedValue({ document: { numPages: 2, getPage: async () => page } } as never)
})

test('the pages of the last ten stored documents are drawn once', async () => {
  const draw = (id?: string) => getPdfPages(new Blob(['%PDF']), id)
  const pages = await draw('0')
  expect(pages).toEqual(Array(2).fill({ src: 'data:page', width: 595, height: 841, isIncomplete: false }))
  for (let i = 1; i < 10; i++) await draw(String(i))
  // The very same array comes back, without another opening.
  expect(await draw('0')).toBe(pages)
  expect(open).toHaveBeenCalledTimes(10)
  // The eleventh id pushes out the oldest, `0`, although that was read just before: reading
  // doesn't renew its place. Drawing it again makes 12 openings.
  await draw('10')
  await draw('0')
  expect(open).toHaveBeenCalledTimes(12)
})

test.each([
  ['a large plan', [2384, 3370], [2384, 3370]],
  ['a long strip', [14_400, 600], [14_400, 600]],
  ['a page larger than any sheet', [16_000, 16_000], [4096, 4096]],
  ['a page of a million points', [1_000_000, 842], [16_384, 13]],
  ['a line', [1_000_000, 1], [16_384, 1]],
])('%s is drawn no larger than a browser can', async (_, [width, height], drawn) => {
  // The size has to follow the scale here. For 1,000,000 × 842 the longer side decides: 16,384 /
  // 1,000,000 makes the height 13.8, cut to 13.
  const getViewport = ({ scale }: { scale: number }) => ({ width: width * scale, height: height * scale })
  open.mockResolvedValue({ document: { numPages: 1, getPage: async () => ({ ...page, getViewport }) } } as never)
  expect(await getPdfPages(new Blob(['%PDF']))).toMatchObject([{ width: drawn[0], height: drawn[1] }])
})

test('a page says whether part of it is missing', async () => {
  const getPage = async (number: number) => (number === 2 ? { ...page, objs: [['scan', null]] } : page)
  open.mockResolvedValue({ document: { numPages: 3, getPage } } as never)
  const pages = await getPdfPages(new Blob(['%PDF']))
  expect(pages.map(({ isIncomplete }) => isIncomplete)).toEqual([false, true, false])
})

test('a page for which the browser has no canvas is said to be missing, and tried again', async () => {
  room = 0
  const missing = { src: '', width: 595, height: 841, isIncomplete: true }
  // Pages without an image are not kept, so the same id is drawn afresh below.
  expect(await getPdfPages(new Blob(['%PDF']), 'full')).toEqual([missing, missing])
  room = 1
  expect(await getPdfPages(new Blob(['%PDF']), 'full')).toMatchObject(Array(2).fill({ isIncomplete: false }))
})

test('a document that never opens has no pages after half a minute', async () => {
  vi.useFakeTimers()
  open.mockReturnValue(new Promise(() => undefined))
  const pages = getPdfPages(new Blob(['%PDF']))
  // The time limit aborts the signal, and that answers with an empty list though the opening is
  // still pending.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await pages).toEqual([])
  vi.useRealTimers()
})
