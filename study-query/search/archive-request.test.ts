/*
 * Checks how a request to an archive turns failures into faults, when it gives up, how it treats
 * redirects and how it decodes text. `fetch` is replaced in each test, and the globals and the
 * clock are restored afterwards.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { requestArchive } from './archive-request'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it.each([
  ['https:', 'http://pacs.example/x', 'insecure'],
  ['https:', 'http://localhost:8042/x', 'unreachable'],
  ['https:', 'https://pacs.example/x', 'unreachable'],
  ['http:', 'http://pacs.example/x', 'unreachable'],
])('a page at %s that gets nothing from %s says it is %s', async (protocol, url, fault) => {
  // A failed `fetch` gives no reason, so the fault is judged from the protocols of the page and
  // the address, with this computer exempt.
  vi.stubGlobal('location', { protocol })
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await expect(requestArchive(url, null)).rejects.toMatchObject({ fault })
})

it('an archive that does not answer is given up after a minute', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', (_: string, { signal }: { signal: AbortSignal }) => {
    return new Promise((__, reject) => signal.addEventListener('abort', () => reject(signal.reason as Error)))
  })
  // Caught before the clock moves, or the rejection would count as unhandled.
  const answer = requestArchive('https://pacs.example/x', null).catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(59_000)
  // `answer` stands first, so it would win the race if it had settled; 'waiting' shows that it is
  // still pending after 59 seconds.
  expect(await Promise.race([answer, Promise.resolve('waiting')])).toBe('waiting')
  await vi.advanceTimersByTimeAsync(1000)
  expect(await answer).toMatchObject({ fault: 'too_slow' })
})

it('a login is not taken along to where a server leads', async () => {
  const asked: unknown[] = []
  vi.stubGlobal('fetch', async (_: string, { redirect }: RequestInit) => {
    asked.push(redirect)
    // With `manual`, a browser hides the redirect behind an answer of this type.
    return redirect === 'manual' ? { type: 'opaqueredirect' } : new Response('[]')
  })
  await expect(requestArchive('https://pacs.example/x', 'Basic x')).rejects.toMatchObject({ fault: 'redirected' })
  await requestArchive('https://pacs.example/x', null)
  expect(asked).toEqual(['manual', 'follow'])
})

it.each(['', '; charset=utf-8', '; charset=ISO_IR 192', '; charset="ISO-8859-1"'])(
  'an answer with the type "application/json%s" is read',
  async charset => {
    // In Latin-1 the ö is one byte, in UTF-8 two, so the name survives only with the right
    // decoder. Of `ISO_IR 192` the charset pattern takes `ISO_IR`, which no decoder knows, and
    // UTF-8 steps in.
    const body = Buffer.from('[{"a":"Jörg"}]', charset.includes('8859') ? 'latin1' : 'utf8')
    const headers = { 'Content-Type': `application/dicom+json${charset}` }
    vi.stubGlobal('fetch', async () => new Response(new Uint8Array(body), { headers }))
    expect((await requestArchive('https://pacs.example/x', null)).items).toEqual([{ a: 'Jörg' }])
  },
)
