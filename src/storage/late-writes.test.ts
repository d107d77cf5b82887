/*
 * Sends one write through LateWrites before end() and one across it, and compares the answers and
 * the number of removals.
 */
import { expect, it, vi } from 'vitest'
import { LateWrites } from './late-writes'

it('what is written to its end only after the files of its user were deleted is deleted again', async () => {
  const writes = new LateWrites()
  const remove = vi.fn(async () => undefined)
  expect([await writes.watch(Promise.resolve(''), remove), remove.mock.calls.length]).toEqual(['', 0])

  // A promise runs its callback at once, so finish is already its resolve when called below.
  let finish = (_failure: string) => {}
  const study = writes.watch(new Promise<string>(resolve => (finish = resolve)), remove)
  writes.end()
  finish('')
  expect(await study).not.toBe('') // nobody takes it for stored
  expect(remove).toHaveBeenCalledOnce()
})
