/*
 * Checks who owns a store that was read ahead: `take` hands it over once, while `drop` or the next
 * `read` destroys one that nobody took. The stores are fakes, kept in `made` in the order of their
 * making.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { SessionStore } from '../../session/session-store'
import { PressedSource } from './pressed-source'
import type { ViewerSource } from './viewer-source'

type Store = { readFirst: () => Promise<void>; destroy: () => void }
const made: Store[] = []
/**
 * Each test sets it before `read`, since the fake looks it up when `readFirst` is called.
 */
let reading: Promise<void>

vi.mock('./source-stores', () => ({
  showSource(_: SessionStore, source: ViewerSource) {
    const store = { readFirst: () => reading, destroy: vi.fn() }
    made.push(store)
    return { ...source, store }
  },
}))

const makeSource = (id: string) => ({ id }) as ViewerSource
let pressed: PressedSource
beforeEach(() => {
  made.length = 0
  pressed = new PressedSource({} as SessionStore)
})

it('what was read before is shown, and only once', async () => {
  reading = Promise.resolve()
  const [source, other] = [makeSource('a'), makeSource('b')]
  await pressed.read(source)
  // Asking for b makes a new store and leaves a held, so the next line still gets `made[0]`.
  expect(pressed.take(other).store).not.toBe(made[0])
  expect(pressed.take(source).store).toBe(made[0])
  expect(pressed.take(source).store).not.toBe(made[0])
  pressed.drop()
  expect(made[0].destroy).not.toHaveBeenCalled()
})

it('an image that takes long holds nothing up, and leaves the memory when something else is pressed', async () => {
  // It never settles, so only the time limit can end `read`.
  reading = new Promise(() => {})
  await pressed.read(makeSource('a'))
  await pressed.read(makeSource('b'))
  expect(made[0].destroy).toHaveBeenCalledOnce()
  pressed.drop()
  expect(made[1].destroy).toHaveBeenCalledOnce()
})
