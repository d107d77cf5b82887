/*
 * Checks the two badge counters of the header against tables: getOpenerBadge for one panel,
 * countMenuBadge for the main menu. Each row builds just the part of the stores that its counter
 * reads, and a cast covers the rest. A counter that starts to read another field therefore needs
 * that field in these objects too.
 */
import { expect, it } from 'vitest'
import { PanelId } from 'src/core/base/panel-id'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { countMenuBadge } from './menu-badge'
import { getOpenerBadge } from './opener-badges'

/**
 * The counters look at the length alone, so the entries are simply '0', '1' and so on.
 */
const things = (length: number) => Array.from({ length }, (_, index) => String(index))
/**
 * The caller board reaches its calls through _root, hence the nesting.
 */
const calls = (held: number, incoming: number) => ({
  _root: { sessionsCallsStore: { cHeldCalls: things(held), cIncomingCalls: things(incoming) } },
})

// The columns are title, panel, session, visibility and expected badge. One held and two incoming
// calls give 1 + 2 = 3, and the held one makes the badge blink. Of failed jobs the external 4
// count, not the total of 7.
it.each<[string, PanelId, object, boolean, object | null]>([
  ['held and incoming calls blink', PanelId.CallerBoard, calls(1, 2), false, { count: 3, blinking: true }],
  ['incoming calls alone stand still', PanelId.CallerBoard, calls(0, 2), false, { count: 2, blinking: false }],
  ['no calls', PanelId.CallerBoard, calls(0, 0), false, null],
  ['a visible caller board tells it itself', PanelId.CallerBoard, calls(1, 2), true, null],
  ['a hidden call', PanelId.ActiveCall, {}, false, { blinking: true }],
  ['a visible call', PanelId.ActiveCall, {}, true, null],
  [
    'unread messages, also while visible',
    PanelId.Home,
    { chatStore: { oUnreadMessages: things(5) } },
    true,
    { count: 5 },
  ],
  [
    'of many, one more changes nothing',
    PanelId.Home,
    { chatStore: { oUnreadMessages: things(250) } },
    false,
    { count: 100 },
  ],
  ['nothing unread', PanelId.Home, { chatStore: { oUnreadMessages: [] } }, false, null],
  [
    'failed jobs towards others',
    PanelId.Jobs,
    { jobsManagerStore: { cFailedJobsCount: { total: 7, external: 4 } } },
    false,
    { count: 4 },
  ],
  [
    'failed jobs of own devices only',
    PanelId.Jobs,
    { jobsManagerStore: { cFailedJobsCount: { total: 7, external: 0 } } },
    false,
    null,
  ],
  [
    'people who want to join a company',
    PanelId.AdminPanel,
    { oCompanyAdmin: { cTotalParticipationRequestsCount: 2 } },
    false,
    { count: 2 },
  ],
  ['a panel that counts nothing', PanelId.Dialog, {}, false, null],
])('opener: %s', (_, panel, session, isVisible, badge) => {
  // The badge is a new object, so it is compared by content and not by identity.
  expect(getOpenerBadge(panel, session as SessionStore, isVisible)).toEqual(badge)
})

/**
 * A browser outside development is the one environment here that leaves the requests out.
 */
const [browser, app, developer] = [
  { isWeb: true, isDev: false },
  { isWeb: false, isDev: false },
  { isWeb: true, isDev: true },
]
/**
 * What a row omits gets a default below: nothing unread, one session, no update, no requests.
 */
type Waiting = { unread?: number; sessions?: number; update?: boolean; requests?: number }
// The last row adds everything up: 3 requests, 7 unread messages of two sessions and 1 for the
// update make 11. In the first row 5 unread messages give 0, because there is a single session.
it.each<[string, Waiting, typeof browser, number]>([
  ['unread messages of a single session', { unread: 5, sessions: 1 }, browser, 0],
  ['unread messages of two sessions', { unread: 7, sessions: 2 }, browser, 7],
  ['an update', { update: true }, browser, 1],
  ['requests in a browser', { requests: 3 }, browser, 0],
  ['requests in an app', { requests: 3 }, app, 3],
  ['requests on a development host', { requests: 3 }, developer, 3],
  ['everything', { unread: 7, sessions: 2, update: true, requests: 3 }, app, 11],
])('menu: %s', (_, { unread = 0, sessions = 1, update = false, requests = 0 }, environment, count) => {
  // An empty object is enough for an update, since the counter asks only whether there is one.
  const root = {
    updatesStore: { oUpdate: update ? {} : null },
    sessionsStore: {
      oSessions: { size: sessions },
      cUnreadMessagesCount: unread,
      cActiveSession: { oCompanyAdmin: { cTotalParticipationRequestsCount: requests } },
    },
  }
  expect(countMenuBadge(root as unknown as RootStore, environment)).toBe(count)
})
