/*
 * Plays deletions and holds against each other, with a promise in place of the disk and an array
 * in place of the real deletion.
 */
import { expect, it } from 'vitest'
import { type Content, HeldContents } from './held-contents'

const scan = { hash: 'scan', dir: 'day' }

it('a deletion that has begun ends before a new message looks for the file', async () => {
  const order: string[] = []
  const held = new HeldContents(async () => undefined)
  let end = () => {}
  const disk = new Promise<void>(resolve => (end = resolve))
  const deletion = held.whileDeleting(['scan'], () => disk.then(() => order.push('deleted')))
  const holding = held.hold(['scan']).then(() => order.push('held'))
  // Nobody deletes `another`, so this hold goes through at once and leaves a premature 'held' time
  // to show up.
  await held.hold(['another'])
  end()
  await Promise.all([deletion, holding])
  expect(order).toEqual(['deleted', 'held'])
})

it('what two messages hold is looked at again after the second one', async () => {
  const deleted: Content[] = []
  const held = new HeldContents(async contents => void deleted.push(...contents))
  // Naming `scan` twice counts once, so both holds make 2; the repeated `first()` finds its set
  // empty and leaves 1.
  const [first, second] = [await held.hold(['scan']), await held.hold(['scan', 'scan'])]
  expect(held.leaveOut([scan, { hash: 'free', dir: 'day' }])).toEqual([{ hash: 'free', dir: 'day' }])
  first()
  first()
  expect(deleted).toEqual([])
  second()
  expect(deleted).toEqual([scan])
  expect(held.leaveOut([scan])).toEqual([scan])
})
