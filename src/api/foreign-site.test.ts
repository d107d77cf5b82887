import { afterEach, expect, it, vi } from 'vitest'
import { Capacitor, CapacitorHttp, type HttpResponse } from '@capacitor/core'
import { readForeign } from './foreign-site'

// Only the native request is replaced. `Capacitor` stays real, so that a single test can pose as a
// phone.
vi.mock(import('@capacitor/core'), async original => ({
  ...(await original()),
  CapacitorHttp: { request: vi.fn() } as never,
}))
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const answerWith = (body: ReadableStream | null, init?: ResponseInit) => {
  const ask = vi.fn(async () => new Response(body, init))
  vi.stubGlobal('fetch', ask)
  return ask
}

it('of something endless only the beginning is read', async () => {
  const cancel = vi.fn()
  // Each pull adds 600 bytes and the stream never closes. The reader goes for 1001 bytes, one more
  // than the limit, which the second chunk passes; the content is then cut to 1000, and the
  // surplus sets `isCut`.
  const ask = answerWith(new ReadableStream({ pull: stream => stream.enqueue(new Uint8Array(600)), cancel }))
  const file = await readForeign('https://example.org/', 1000)
  expect([file?.content.size, file?.isCut]).toEqual([1000, true])
  expect(cancel).toHaveBeenCalled()
  expect(ask).toHaveBeenCalledWith('https://example.org/', expect.objectContaining({ credentials: 'omit' }))
})

it('a refusal gives nothing, and so does silence after ten seconds', async () => {
  answerWith(null, { status: 404 })
  expect(await readForeign('https://example.org/', 1000)).toBe(null)
  vi.useFakeTimers()
  // This `fetch` ignores its abort signal, so the time limit has to settle by itself. The fake
  // timers must be in place before the call starts its own.
  vi.stubGlobal('fetch', () => new Promise(() => undefined))
  const silence = readForeign('https://example.org/', 1000)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await silence).toBe(null)
})

// Private addresses also come in hexadecimal, as one decimal number and wrapped in IPv6; names
// without a dot and local names count as well.
it.each([
  'http://192.168.1.9/ward',
  'http://0x0a000001/',
  'http://3232235777/',
  'http://172.31.0.1:8080/',
  'http://[::1]/',
  'http://[::ffff:10.0.0.1]/',
  'http://[fd00::1]/',
  'http://intranet/',
  'https://pacs.clinic.local./',
  'http://localhost:5173/',
  'file:///etc/passwd',
])('nobody is told what stands at %s, also when another page leads there', async address => {
  const ask = answerWith(null)
  expect(await readForeign(address, 1000)).toBe(null)
  expect(ask).not.toHaveBeenCalled()
  // A `Response` made by hand has an empty, read-only `url`, so it is defined anew to pose as the
  // end of a redirect.
  ask.mockResolvedValue(Object.defineProperty(new Response('Hanna Weber'), 'url', { value: address }))
  expect(await readForeign('https://example.org/', 1000)).toBe(null)
})

// Near misses: an address just past the private 172.16 to 172.31 range, and a name that merely
// begins with 10.
it.each(['http://172.32.0.1/', 'https://10.example.org/', 'http://[2606:4700::1111]/'])(
  '%s is public',
  async address => {
    answerWith(new Response('Nodules').body)
    expect((await readForeign(address, 1000))?.content.size).toBe(7)
  },
)

// The number counts requests: a private target is refused after the first answer, before it is
// asked.
it.each([
  ['https://example.com/page', 'Nodules', 2],
  ['http://example.com/page', 'Nodules', 2],
  ['http://192.168.1.9/ward', undefined, 1],
])('a phone that is led on to %s reads %j there', async (next, text, requests) => {
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true)
  const ask = vi.mocked(CapacitorHttp.request).mockClear()
  ask.mockImplementation(
    async ({ url }): Promise<HttpResponse> =>
      url === 'https://example.org/'
        ? { url, status: 302, headers: { Location: next }, data: '' }
        : { url, status: 200, headers: { 'content-type': 'text/html' }, data: btoa('Nodules') },
  )
  expect(await (await readForeign('https://example.org/', 1000))?.content.text()).toBe(text)
  expect(ask).toHaveBeenCalledTimes(requests)
  // Holds for the plain http target too, which must be asked by https.
  for (const [request] of ask.mock.calls)
    expect(request).toMatchObject({ url: expect.stringMatching(/^https:/), disableRedirects: true })
})
