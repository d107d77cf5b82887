/*
 * Checks who counts as a receiver for each type of message, and how a long list is cut. One set of
 * details serves all rows, holding both addressed lists and call participants, so a row shows
 * which of the two its type reads.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { ParticipantType } from 'src/stores/selection/participants'
import { expect, it } from 'vitest'
import { cutReceivers, listReceivers } from './receivers'

const contact = (id: string) => ({ id, updatedAt: 0, accountType: AccountType.Private })
const details = {
  receiversLists: {
    [ListType.Cc]: [
      { type: ParticipantType.Email as const, id: 'gp@a.b', email: 'gp@a.b', listType: ListType.Cc, order: 1 },
    ],
    [ListType.To]: [
      {
        type: ParticipantType.Contact as const,
        id: 'ben',
        contact: contact('ben'),
        invitee: false,
        listType: ListType.To,
        order: 1,
      },
    ],
  },
  participants: new Map(['anna', 'me', 'ben'].map(id => [id, { contact: contact(id), history: [] }])),
}

// Without a senderId the call is the user's own, so 'me' is taken out of the participants;
// otherwise 'anna' is.
it.each([
  ['a message', MessageType.Editor, 'anna', false, 'ben gp@a.b'],
  ['a note', MessageType.Editor, undefined, true, 'me'],
  ['a request', MessageType.ComAccess, 'anna', false, 'me'],
  ['a call of somebody else', MessageType.Call, 'anna', false, 'me ben'],
  ['an own call', MessageType.Call, undefined, false, 'anna ben'],
])('%s went to these people', (_, type, senderId, cIsSelf, expected) => {
  const data = { type, senderId } as never
  const receivers = listReceivers({ data, cIsSelf, details, user: contact('me'), userId: 'me' })
  expect(receivers.map(receiver => (typeof receiver === 'string' ? receiver : receiver.id)).join(' ')).toBe(expected)
})

it.each([
  [3, 3, 0],
  [4, 2, 2],
  [101, 2, 99],
])('of %i receivers %i are shown, and that there are %i more', (count, shown, more) => {
  // The elements are all undefined, which is enough as cutting looks only at the length.
  const cut = cutReceivers(Array.from({ length: count }))
  expect([cut.shown.length, cut.more]).toEqual([shown, more])
})
