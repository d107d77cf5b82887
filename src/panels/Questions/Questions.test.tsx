/*
 * Checks over which panel a question lies, that a covered question can't be reached, and that
 * stray keys don't answer an invitation to call. show() draws two panels around a hand-made
 * session and returns that session. The tests then write to it inside runInAction and act, so the
 * observers have redrawn before anything is asserted.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { afterEach, expect, it } from 'vitest'
import { RootContext, SessionContext } from 'src/components/contexts'
import { PanelId } from 'src/core/base/panel-id'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { PanelRenderer } from '../PanelRenderer/PanelRenderer'
import { Questions } from './Questions'

afterEach(cleanup)

const root = { notificationsStore: { firstPanelErrors: new Map() } } as unknown as RootStore

/**
 * The rows run when the panels are drawn, so the stores they destructure must exist even when
 * nothing is asked. Some empty values matter: oProgress has to be null, because 'readingImages'
 * tests for !== null and undefined would open it, and oUnsaved has to be iterable.
 */
function show(inSight: PanelId[]) {
  const session = observable({
    _root: { oUrlParserManagerStore: { oUrlComParserStore: null as object | null } },
    panelsStore: { isInSight: (panel: PanelId) => inSight.includes(panel) },
    jobsManagerStore: { findUncopied: () => [] },
    communicationStore: {
      oDeleteChatHistoryModal: null as string | null,
      cancelDeleteChatHistory: () => {},
      confirmDeleteChatHistory: () => {},
    },
    contactBooksManagerStore: {
      oContactBooks: new Map([['b', { oData: { name: 'Work' } }]]),
      oDeleteContactBookId: null as string | null,
      cancelDelete: () => {},
      confirmDelete: () => {},
    },
    chatStore: { _chatFileSaveStore: {} },
    inviteStore: {},
    editorStore: {
      _editorUiStore: {},
      _editorLinksStore: {},
      _editorDicomStore: { oProgress: null, oPatientQuestion: null },
      _editorFilesStore: { questions: { oUnsaved: [] } },
    },
  })
  render(
    <RootContext value={root}>
      <SessionContext value={session as unknown as SessionStore}>
        {[PanelId.Home, PanelId.Dialog].map(panel => (
          <section key={panel} aria-label={panel}>
            <PanelRenderer panel={panel}>
              <p>{`Content of ${panel}`}</p>
              <Questions over={panel} />
            </PanelRenderer>
          </section>
        ))}
      </SessionContext>
    </RootContext>,
  )
  return session
}

/**
 * The content stands beside Questions within the panel, so an inert ancestor of it means that the
 * panel itself is covered.
 */
const isCovered = (panel: PanelId) => screen.getByText(`Content of ${panel}`).closest('[inert]') !== null

// The row names Home before Dialog, so Home wins when both are in sight. With neither in sight the
// first entry, Home again, is taken.
it.each([
  [[PanelId.Home, PanelId.Dialog], PanelId.Home],
  [[PanelId.Dialog], PanelId.Dialog],
  [[], PanelId.Home],
])('with %j in sight, the deletion of a chat is asked over %s', (inSight, expected) => {
  const { communicationStore } = show(inSight)
  act(() => runInAction(() => void (communicationStore.oDeleteChatHistoryModal = 'chat')))
  expect(screen.getByRole('dialog').closest('section')?.getAttribute('aria-label')).toBe(expected)
  expect([PanelId.Home, PanelId.Dialog].filter(isCovered)).toEqual([expected])
})

it('of two questions only the later one can be answered, and the panel is free after both', async () => {
  const { communicationStore, contactBooksManagerStore } = show([PanelId.Home])
  // Both fields change in one action, so the two questions come and go together. 'b' must be a key
  // of oContactBooks, or no book is found and nothing is asked.
  const ask = (chat: string | null, book: string | null) =>
    act(() =>
      runInAction(() => {
        communicationStore.oDeleteChatHistoryModal = chat
        contactBooksManagerStore.oDeleteContactBookId = book
      }),
    )
  ask('chat', 'b')
  const reachable = () => screen.getAllByRole('dialog').filter(dialog => !dialog.closest('[inert]'))
  expect(reachable().map(dialog => dialog.textContent)).toEqual(['content.labels.answer_delete_contact_book'])
  ask('chat', null)
  expect(reachable().map(dialog => dialog.textContent)).toEqual([expect.stringContaining('delete_history')])
  ask('chat', 'b')
  ask(null, null)
  await waitFor(() => expect(isCovered(PanelId.Home)).toBe(false))
})

it('whoever writes when an invitation comes rings nobody by that', () => {
  const session = show([PanelId.Dialog])
  const answers: boolean[] = []
  const contact = { id: '1', firstName: 'Clara', name: 'Moreau' }
  // mobx keeps the session, already observable, as it is when it takes in this plain object, so
  // the row's check asked.session !== session meets the same session.
  const invitation = {
    oAskedCall: { session, contact },
    answerCall: (isWanted: boolean) => void answers.push(isWanted),
  }
  act(() =>
    runInAction(() => void Object.assign(session._root.oUrlParserManagerStore, { oUrlComParserStore: invitation })),
  )
  const dialog = screen.getByRole('dialog', { name: 'modal.call_inviter' })
  for (const key of ['Enter', 'Escape']) fireEvent.keyDown(document.activeElement!, { key })
  fireEvent.click(within(dialog).getByRole('button', { name: 'buttons.ok' }))
  // The invitation isn't withdrawn after an answer, so an Enter or Escape that counted would have
  // left an entry of its own before this true.
  expect(answers).toEqual([true])
})
