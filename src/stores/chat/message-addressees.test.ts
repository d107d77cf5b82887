/*
 * Checks to whom an answer goes and who counts as everybody of a message or a call. One set of
 * people serves all cases; only the sender and the kind of message change, and the resulting lists
 * are compared as short text.
 */
import { AccountType } from 'src/core/accounts/account-types'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { expect, it } from 'vitest'
import { type Participant, type ParticipantsLists, ParticipantType } from '../selection/participants'
import { getAnswerLists, getEverybody } from './message-addressees'

const contact = (id: string) => ({ id, updatedAt: 0, accountType: AccountType.Private })
const inList = (listType: ListType, ...ids: string[]) =>
  ids.map(
    (id, i): Participant => ({
      ...{ type: ParticipantType.Contact, id, contact: contact(id), invitee: false, listType, order: i + 1 },
    }),
  )
/**
 * Lists without people are left out of the text, so a call's result reads just 'to: anna,ben'.
 */
const write = (lists: ParticipantsLists) =>
  Object.entries(lists).flatMap(([listType, items]) =>
    items.length ? `${listType}: ${items.map(({ id }) => id).join()}` : [],
  )

/**
 * Clara and Dora stand in the receivers' lists but not among the participants, so a case shows
 * which of the two was read. Anna is a participant as well, so a call has to name her once
 * although she is also its sender.
 */
const people = (senderId: string) => ({
  sender: contact(senderId),
  receiversLists: {
    [ListType.To]: inList(ListType.To, 'me', 'ben'),
    [ListType.Cc]: inList(ListType.Cc, 'clara'),
    [ListType.Bcc]: inList(ListType.Bcc, 'dora'),
  },
  participants: new Map(['anna', 'me', 'ben'].map(id => [id, { contact: contact(id), history: [] }])),
})

it.each([
  [
    'the sender first, then the others in their lists',
    getAnswerLists(people('anna'), 'me'),
    'to: anna,ben|cc: clara|bcc: dora',
  ],
  ['an own message goes to its receivers', getAnswerLists(people('me'), 'me'), 'to: ben|cc: clara|bcc: dora'],
  ['everybody of a call once', getEverybody(MessageType.Call, people('anna'), 'me'), 'to: anna,ben'],
  [
    'everybody of a message',
    getEverybody(MessageType.Editor, people('anna'), 'me'),
    'to: anna,ben|cc: clara|bcc: dora',
  ],
])('%s', (_, lists, expected) => {
  expect(write(lists).join('|')).toBe(expected)
})
