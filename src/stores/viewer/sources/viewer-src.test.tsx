/*
 * Checks how a source gets the small picture for a series of an archive: which request goes out,
 * how requests wait for each other, and what happens when the archive stays silent. Each test
 * replaces fetch, opens its sources through one helper and waits for a blob address in oThumbUrl.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { ViewMode } from 'src/core/viewer/viewer-sources'
import type { SessionStore } from '../../session/session-store'
import { ViewerSrc } from './viewer-src'

const THUMB = 'https://archive.example/frames/1/rendered'

const sources: ViewerSrc[] = []
// splice(0) empties the list while it hands out the sources, so a later test doesn't destroy them
// again.
afterEach(() => {
  for (const source of sources.splice(0)) source.destroy()
})

/** A series in an archive. */
function open(more: object = {}) {
  const source = new ViewerSrc(
    {} as SessionStore,
    {
      ...{ id: 's', name: '', size: 0, type: 'application/dicom', viewMode: ViewMode.Dicom, createdAt: 0 },
      ...{ srcs: ['https://archive.example/i'], thumbSrc: THUMB, dicomWadoMetadata: [1], ...more },
    } as never,
  )
  sources.push(source)
  return source
}

const hasThumb = (source: ViewerSrc) => vi.waitFor(() => expect(source.oThumbUrl).toMatch(/^blob:/))

it.each([undefined, { basic: 'Basic eA==' }])(
  'the picture of an archive’s series is fetched; login: %j',
  async srcAuth => {
    const ask = vi.fn<typeof fetch>(async () => new Response('picture'))
    vi.stubGlobal('fetch', ask)
    await hasThumb(open({ srcAuth }))
    expect(ask.mock.calls.map(([address, options]) => [address, options?.headers])).toEqual([
      [THUMB, { Accept: '*/*', ...(srcAuth && { Authorization: srcAuth.basic }) }],
    ])
  },
)

it('an archive is asked for one picture at a time, and for none of a series that was closed', async () => {
  const answers: ((response: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise(resolve => answers.push(resolve)))
  const [first, second, third] = [open(), open(), open()]
  await vi.waitUntil(() => answers.length)
  // Its turn in the queue comes after this, finds the signal aborted and sends nothing.
  second.destroy()
  answers[0](new Response('picture'))
  await hasThumb(first)
  await vi.waitUntil(() => answers.length > 1)
  answers[1](new Response('picture'))
  await hasThumb(third)
  expect(answers).toHaveLength(2)
})

it('a picture that an archive does not hand out keeps no others away for long, and may come later', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const answers: ((response: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise(resolve => answers.push(resolve)))
  const both = [open(), open()]
  // 30 seconds are more than the 10 that the first request may hold the queue, so the second goes
  // out while the first is still open.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(answers).toHaveLength(2)
  // The later request is answered first; the first one, long out of the queue, still brings its
  // picture.
  for (const answer of answers.toReversed()) answer(new Response('picture'))
  await Promise.all(both.map(hasThumb))
})
