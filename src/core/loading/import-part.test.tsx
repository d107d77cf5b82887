/*
 * Checks that the files of a part are fetched before its import runs, with a stubbed `fetch` and
 * fake timers that skip the pauses between attempts. Files that have arrived are remembered beyond
 * a single test, so the last test asks for a name of its own.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { importPart } from './import-part'

const answer = vi.fn<(address: string) => Promise<Response>>()

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', answer)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const script = async () => new Response('', { headers: { 'Content-Type': 'text/javascript' } })
const page = async () => new Response('', { headers: { 'Content-Type': 'text/html' } })

it('a part is imported once all its files have arrived, and each of them is fetched only once', async () => {
  const load = vi.fn(async () => 'part')
  // The headers arrive but the body breaks, so this attempt fails only when the body is read.
  const breaks = new Response(new ReadableStream({ pull: stream => stream.error(new Error('cut off')) }))
  // `two.js` arrives at the fourth of five attempts; `one.js` has a single answer, so asking for
  // it twice would fail.
  const answers = {
    'one.js': [script],
    'two.js': [() => Promise.reject(new Error('offline')), page, async () => breaks, script],
  }
  answer.mockImplementation(address => {
    expect(load).not.toHaveBeenCalled()
    return answers[address.split('/').at(-1) as keyof typeof answers].shift()!()
  })
  const part = importPart(load, ['one.js', 'two.js'])
  await vi.runAllTimersAsync()
  expect(await part).toBe('part')
  expect(answers).toEqual({ 'one.js': [], 'two.js': [] })
  // No answers are left for `two.js`, so this passes only without another fetch.
  expect(await importPart(load, ['two.js'])).toBe('part')
})

it('is never imported while a file is missing', async () => {
  const load = vi.fn(async () => 'part')
  answer.mockRejectedValue(new Error('offline'))
  await Promise.all([
    expect(importPart(load, ['missing.js'])).rejects.toThrow('flash.errors.no_connection'),
    vi.runAllTimersAsync(),
  ])
  expect(load).not.toHaveBeenCalled()
})
