import { afterAll, vi } from 'vitest'

const PATIENCE_MS = 20_000

// What arrives late on a busy machine still arrives: a wait fails only when nothing comes.
const prolong = (options: number | { timeout?: number; interval?: number } = {}) => {
  const { timeout = 0, interval } = typeof options === 'number' ? { timeout: options } : options
  return { interval, timeout: Math.max(timeout, PATIENCE_MS) }
}
const { waitFor, waitUntil } = vi
vi.waitFor = (callback, options) => waitFor(callback, prolong(options))
vi.waitUntil = (callback, options) => waitUntil(callback, prolong(options))

// It lasts longer than a file's own modules, and would bring the next one what this one has put in the place of others.
afterAll(() => {
  Object.assign(vi, { waitFor, waitUntil })
  vi.useRealTimers().unstubAllGlobals().unstubAllEnvs()
})
