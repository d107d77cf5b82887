/*
 * Checks for which addressees ChatHeader offers its call buttons. Each row lists people by To and
 * Bcc; the lists are built by the functions the app itself has for this, and the rest of the
 * session is a bare object. Audio and video have to appear or be absent together.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { RootContext, SessionContext } from 'src/components/contexts'
import { AccountType } from 'src/core/accounts/account-types'
import { ListType } from 'src/core/records/record-enums'
import type { RootStore } from 'src/stores/root-store'
import { buildParticipants, sortIntoLists } from 'src/stores/selection/participant-lists'
import { ParticipantType, type ParticipantsLists } from 'src/stores/selection/participants'
import type { SessionStore } from 'src/stores/session/session-store'
import { ChatHeader } from './ChatHeader'

afterEach(cleanup)

const { To, Bcc } = ListType
/**
 * `first` shifts the numbering: people(1) is 'person 0' and people(1, 1) is 'person 1', so the two
 * lists of a row don't name the same person.
 */
const people = (count: number, first = 0) =>
  Array.from({ length: count }, (_, index) => {
    const id = `person ${first + index}`
    const contact = { id, accountType: AccountType.Private, updatedAt: 0 }
    return { type: ParticipantType.Contact as const, id, contact, invitee: false }
  })
/**
 * An addressee of type Email isn't counted as a contact and doesn't ring, so even in blind copy it
 * doesn't stop a call between the others.
 */
const mail = { type: ParticipantType.Email as const, id: 'a@example.org', email: 'a@example.org' }

// 100 and 101 stand on both sides of the limit. One person in blind copy can be called, since
// there is nobody else to see them.
it.each<[string, ParticipantsLists, boolean]>([
  ['two people who see each other', { [To]: people(2) }, true],
  ['a hundred people', { [To]: people(100) }, true],
  ['more than are rung at once', { [To]: people(101) }, false],
  ['somebody of whom the others are not to know', { [To]: people(1), [Bcc]: people(1, 1) }, false],
  ['one person in blind copy', { [Bcc]: people(1) }, true],
  ['two people, and an address that is not called', { [To]: people(2), [Bcc]: [mail] }, true],
])('%s: can they be called?', (_, lists, isCallable) => {
  const participants = buildParticipants(lists)
  // Fields left out are undefined and count as false: there is no invitee, so no invitation is
  // needed, and cCanSendMessage keeps the send button away.
  const session = {
    selectionStore: {
      cOrderedParticipantsMap: sortIntoLists(participants),
      cContactsCount: [...participants.values()].filter(({ type }) => type === ParticipantType.Contact).length,
      oActiveGuestContactOnline: null,
    },
    chatStore: { oSearchInputText: '', oSearchPhrase: '' },
    editorStore: {},
    panelsStore: { cAvailableSlots: 1 },
  }
  render(
    <RootContext value={{ oUrlParserManagerStore: {} } as unknown as RootStore}>
      <SessionContext value={session as unknown as SessionStore}>
        <ChatHeader />
      </SessionContext>
    </RootContext>,
  )
  // queryByRole gives null for a missing button instead of throwing, so both outcomes can be
  // compared. The names are untranslated keys.
  const buttons = ['audio', 'video'].map(kind =>
    screen.queryByRole('button', { name: `content.labels.start_${kind}_call` }),
  )
  expect(buttons.map(Boolean)).toEqual([isCallable, isCallable])
})
