/*
 * Announces one message with stubbed stores and looks at what reaches the desktop notice, once
 * with the screen shown to others and once without.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { MessageType } from 'src/core/records/message-enums'
import { runOn } from '../settings/test-settings'
import { MessageAnnouncer } from './message-announcer'

afterEach(() => vi.restoreAllMocks())

// The second pattern wants a title without the name, followed by a line break and nothing else:
// the text has to be empty.
it.each([
  [false, /^Hanna Weber\n *The biopsy$/],
  [true, /^(?!.*Weber).+\n$/],
])('the notice of a message names nobody and nothing while the screen is shown (%s)', async (cIsScreenShown, seen) => {
  runOn('shell', { isDesktopApp: true })
  const show = vi.spyOn(desktopApi, 'newChatMessage').mockResolvedValue(undefined)
  const announcer = new MessageAnnouncer({
    userId: 'anna',
    _root: { soundsStore: { playSound: () => undefined }, sessionsCallsStore: { cIsScreenShown } },
    contactsStore: { getShortContact: async () => ({ firstName: 'Hanna', name: 'Weber' }) },
    userSettingsStore: {},
  } as never)
  const times = { createdAt: 1, savedAt: 1 }
  announcer.announce(
    { ...times, id: '1', type: MessageType.Editor, draft: false, read: false, eHtml: 'The biopsy' },
    [],
    'hanna',
  )
  // `announce` returns before the notice is built, so there is no promise to await.
  await vi.waitUntil(() => show.mock.calls.length)
  // Drops the ids of the user and the sender; only title and text are seen on the screen.
  expect(show.mock.calls[0].slice(2).join('\n')).toMatch(seen)
})
