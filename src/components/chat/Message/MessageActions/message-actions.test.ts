/*
 * Checks which entries listActions keeps, and in what order, for received and sent messages, calls
 * and requests. The names are joined into one string, so a changed order fails just like a missing
 * entry.
 */
import { MessageType } from 'src/core/records/message-enums'
import { expect, it } from 'vitest'
import { listActions } from './message-actions'

/**
 * The spread is shallow: a case with its own data replaces all of it. The sent message thus has no
 * senderId and loses mark_as_unread.
 */
const received = {
  data: { type: MessageType.Editor, senderId: 'anna' },
  isOutgoing: false,
  cReceiversCount: 1,
  oRead: true,
}
const ALWAYS = 'select_participants delete'
const OTHERS = `print save ${ALWAYS}`

it.each([
  ['a received message', {}, `reply forward flag mark_as_unread assign_folder ${OTHERS}`],
  [
    'one to several people',
    { cReceiversCount: 2 },
    `reply reply_all forward flag mark_as_unread assign_folder ${OTHERS}`,
  ],
  [
    'a sent message',
    { data: { type: MessageType.Editor }, isOutgoing: true, cReceiversCount: 2 },
    `reply forward flag assign_folder ${OTHERS}`,
  ],
  ['a call', { data: { type: MessageType.Call, senderId: 'anna' } }, ALWAYS],
  ['a request', { data: { type: MessageType.ComAccess, senderId: 'anna' } }, ALWAYS],
])('the menu of %s', (_, facts, expected) => {
  const actions = listActions({ ...received, ...facts } as never)
  // "buttons.message_reply_all" becomes "reply_all", and "buttons.print" becomes "print".
  expect(actions.map(({ text }) => text.replace(/^buttons\.(message_)?/, '')).join(' ')).toBe(expected)
})
