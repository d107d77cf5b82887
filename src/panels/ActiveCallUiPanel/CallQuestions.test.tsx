/*
 * Checks that a click on a person in the picker leads to their profile in the session that owns
 * the call. A test exchange connects two users, the picker is replaced by a single button, and the
 * spies tell which session was made active and whose profile was opened.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { CallContext, RootContext, SessionContext } from 'src/components/contexts'
import { ANNA, BEN, createExchange } from 'src/stores/calls/test-calls'
import type { SearchManager } from 'src/stores/search/search-manager'
import { CallQuestions } from './CallQuestions'

// Vitest lifts this call above the imports, so CallQuestions already gets the replacement. It
// keeps only the callback under test and reports Ben when clicked.
vi.mock('src/components/contacts/AssignUser/AssignUserModal', () => ({
  AssignUserModal: ({ onProfileClick }: { onProfileClick: (user: object) => void }) => (
    <button onClick={() => onProfileClick({ id: BEN })}>profile</button>
  ),
}))
afterEach(cleanup)

it('the profile of whom somebody may add opens in sight, also while the window shows another user', async () => {
  const exchange = createExchange()
  onTestFinished(exchange.end)
  const { session, root, manager } = exchange.add(ANNA)
  await exchange.connect(exchange.add(BEN), exchange.phones.get(ANNA)!)
  const [call] = manager.cCallsList
  // CallQuestions shows the picker only while the call has a search store. A stub is enough, since
  // the replaced modal searches nothing.
  call.members.setSearchStore({ destroy: () => undefined } as SearchManager)
  const openViewProfile = vi.fn<(id: string) => void>()
  // The spy goes onto the same session object that the context hands down, so the component calls
  // it in place of the real method.
  Object.assign(session, { openViewProfile })
  render(
    <RootContext value={root}>
      <SessionContext value={session}>
        <CallContext value={call}>
          <CallQuestions />
        </CallContext>
      </SessionContext>
    </RootContext>,
  )
  fireEvent.click(screen.getByText('profile'))
  expect(root.sessionsStore.setActiveSessionId).toHaveBeenCalledWith(ANNA)
  expect(openViewProfile).toHaveBeenCalledWith(BEN)
})
