import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { i18n } from 'src/core/language/i18n'
import type { SessionStore } from '../session/session-store'
import { createTestRoot, createTestSession } from '../settings/test-settings'
import { InviteStore } from './invite-store'

const [OWN, HANNA] = ['1000000000000014', '1000000000000022']
/**
 * Markup in the address, and blanks, a "<" and a Windows line break in the notes, let one message
 * show escaping, trimming and line breaks at once.
 */
const INVITE = { firstName: 'Hanna', lastName: 'Weber', email: '<i>@b.de', personalNotes: ' a < b\r\nc ' }

/**
 * Watched for the whole file. Between tests only the recorded calls are cleared, so that each test
 * reads just its own errors.
 */
const errors = vi.spyOn(BaseStore, 'emitError')
const sendUnattended = vi.fn<(qmail: { content: string }) => Promise<boolean>>()
const request = vi.spyOn(RestApi, 'newQuickInvite')
const answer = (result: object) => request.mockResolvedValue(result as never)

let root: ReturnType<typeof createTestRoot>
let stores: InviteStore[]

/**
 * Gives the store just the parts of a session that these tests reach. `more` is spread last, so a
 * test can replace any of them.
 */
function open(more: object = {}) {
  const session = Object.assign(createTestSession(root.root), {
    userId: OWN,
    isGuest: false,
    cPrivateRestData: {},
    editorStore: { cIsEmpty: true },
    panelsStore: { showPanel: vi.fn<() => void>() },
    contactsStore: { getShortContact: async (id: string) => ({ id, accountType: AccountType.Private }) },
    contactBooksManagerStore: { handleUpdatedContacts: async () => undefined },
    selectionStore: { addContactParticipants: async () => undefined },
    communicationStore: { sendUnattended },
    db: { Chat: { read: { single: async () => null }, createUpdate: async () => undefined } },
    ...more,
  }) as unknown as SessionStore
  const store = new InviteStore(session)
  // Remembered so that each store is destroyed after its test and can't answer key presses meant
  // for a later one.
  stores.push(store)
  return { session, store }
}

beforeEach(() => {
  root = createTestRoot()
  stores = []
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => {
  for (const store of stores) store.destroy()
  vi.clearAllMocks()
})

const readErrors = () => errors.mock.calls.map(([{ message }]) => message)

it('what is typed stays text in the message', async () => {
  answer({ success: true, data: { id: HANNA }, errors: [] })
  sendUnattended.mockResolvedValue(true)
  // A template of bare placeholders, so that the message consists of the inserted values and the
  // "|" between them.
  i18n.setTexts('en', { content: { labels: { quick_invite_qmail_template: '%{email}|%{personalNotes}' } } })
  const { store } = open()
  expect(await store.sendQuickInvite(INVITE)).toBe(true)
  // The blanks around the notes are gone, "<" is escaped, and "\r\n" has become a single <br>.
  expect(sendUnattended.mock.calls[0][0].content).toBe('&lt;i&gt;@b.de|a &lt; b<br>c')
  expect([store.oQuickInviteSuccess, readErrors()]).toEqual([
    { quorlId: HANNA, lastName: 'Weber', hasPreviousChat: false },
    [],
  ])
})

// Each row holds a title, the answer to the request, whether the form may be cleared, whether the
// invitation counts as made, and the one error expected. The first two rows differ only in `code`:
// without it, the failure is told as a missing connection. Inviting oneself clears the form
// although nobody was invited, so the returned true doesn't mean success.
it.each<[string, object, boolean, boolean, string]>([
  [
    'a refused request keeps the form',
    { success: false, code: 500, errors: [] },
    false,
    false,
    'flash.errors.server_error',
  ],
  ['no connection keeps the form', { success: false, errors: [] }, false, false, 'flash.errors.no_connection'],
  [
    'nobody invites themselves',
    { success: true, data: { id: OWN } },
    true,
    false,
    'flash.errors.quick_invite_self_invite',
  ],
  [
    'a message that is lost is told',
    { success: true, data: { id: HANNA } },
    true,
    true,
    'flash.errors.quick_invite_message_send_failed',
  ],
])('%s', async (_, result, isCleared, isInvited, message) => {
  answer(result)
  // Makes the message fail in the last row. The invitation stands even so, and the loss is told as
  // an error.
  sendUnattended.mockResolvedValue(false)
  const { store } = open()
  await store.openQuickInvite()
  expect(await store.sendQuickInvite(INVITE)).toBe(isCleared)
  // The form's window closes only when somebody was invited, so it is still open after a
  // self-invitation.
  expect([store.oShowQuickInviteModal, Boolean(store.oQuickInviteSuccess), readErrors()]).toEqual([
    !isInvited,
    isInvited,
    [message],
  ])
})

it('Ctrl+R invites in the active session only, and with Shift loads the page anew', async () => {
  // Both stores exist while the keys are pressed on the shared document, but only the first
  // session is activated.
  const [active, other] = [open(), open()]
  root.activate(active.session)
  const press = (more: object) => {
    const event = new KeyboardEvent('keydown', { key: 'R', ctrlKey: true, cancelable: true, ...more })
    document.dispatchEvent(event)
    // Tells whether the browser's own reloading was held back. This works only because the event
    // is cancelable.
    return event.defaultPrevented
  }
  // Shift comes first, while the window is still closed; after the plain press it would be open
  // anyway.
  expect([press({ shiftKey: true }), active.store.oShowQuickInviteModal]).toEqual([false, false])
  expect(press({})).toBe(true)
  // The window doesn't open at once, so the test waits for it. The other store is checked only
  // afterwards, when it has had as much time to react.
  await vi.waitFor(() => expect(active.store.oShowQuickInviteModal).toBe(true))
  expect(other.store.oShowQuickInviteModal).toBe(false)
})
