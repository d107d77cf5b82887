/*
 * Checks that the lists of unread ids stay right when changes overtake the first reading, whose
 * answer the test holds back until it calls `answer`.
 */
import { expect, it, vi } from 'vitest'
import { UnreadMessages } from './unread-messages'

it('what is unread is read once and follows each change, also one that comes while it is being read', async () => {
  let answer!: (ids: string[]) => void
  const allUnreadIds = vi.fn(() => new Promise<string[]>(resolve => (answer = resolve)))
  const unread = new UnreadMessages({ Message: { read: { allUnreadIds } } } as never)
  const loaded = unread.load()
  // The late answer still names this id; replaying the change must take it out again.
  unread.remove(['read meanwhile'])
  unread.add('new')
  unread.add('SI-new')
  answer(['old', 'read meanwhile', 'new', 'SI-old'])
  await loaded
  expect([unread.others, unread.notes]).toEqual([
    ['old', 'new'],
    ['SI-old', 'SI-new'],
  ])
  // Ids of both lists may come mixed, and an unknown one is ignored.
  unread.remove(['old', 'SI-old', 'unknown'])
  unread.add('newest')
  unread.add('newest')
  expect([unread.others, unread.notes]).toEqual([['new', 'newest'], ['SI-new']])
  expect(allUnreadIds).toHaveBeenCalledOnce()
})
