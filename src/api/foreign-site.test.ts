import { afterEach, expect, it, vi } from 'vitest'
import { readForeign } from './foreign-site'

afterEach(() => {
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
  vi.stubGlobal('fetch', () => new Promise(() => undefined))
  const silence = readForeign('https://example.org/', 1000)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await silence).toBe(null)
})
