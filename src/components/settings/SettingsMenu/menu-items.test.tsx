/*
 * Checks which menu entries appear for which host and account. The table applies `isShown` alone
 * to the raw groups, so it covers who may see an entry, whether or not its feature is there. The
 * last test goes through `listMenu`, which also demands something to open or run and drops empty
 * groups.
 */
import { expect, it } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { OsName } from 'src/core/device/device-facts'
import { listMenu, type Place, SETTINGS_MENU_GROUPS } from './menu-items'

/**
 * `browser` and `developer` differ in `isDev` alone, which is enough to bring in the entries of
 * the apps.
 */
const places = {
  browser: { isWeb: true, isApp: false, isDev: false, isIosApp: false, os: OsName.Linux },
  developer: { isWeb: true, isApp: false, isDev: true, isIosApp: false, os: OsName.Linux },
  linux: { isWeb: false, isApp: true, isDev: false, isIosApp: false, os: OsName.Linux },
  mac: { isWeb: false, isApp: true, isDev: false, isIosApp: false, os: OsName.Mac },
  iphone: { isWeb: false, isApp: true, isDev: false, isIosApp: true, os: OsName.Ios },
}
/**
 * The stores are empty on purpose: no action can be found in them, which the last test relies on.
 */
const member = {
  isGuest: false,
  cFormattedUserData: { accountType: AccountType.Private },
  oCompanyAdmin: null,
  panelsStore: {},
  callManagerStore: {},
  inviteStore: {},
}
const sessions = {
  nobody: null,
  member,
  guest: { ...member, isGuest: true },
  company: { ...member, cFormattedUserData: { accountType: AccountType.Company }, oCompanyAdmin: {} },
}

/**
 * Holds just the fields that the menu's conditions and the tested actions read, hence the cast. A
 * condition that reads another store needs it added here. `invited` stands for a web address that
 * carried an invitation.
 */
const makePlace = (where: keyof typeof places, who: keyof typeof sessions, invited = false) =>
  ({
    root: {
      openAuth: () => undefined,
      oUrlParserManagerStore: { oUrlComParserStore: invited ? {} : null },
      updatesStore: { oUpdate: null },
    },
    session: sessions[who],
    environment: places[where],
  }) as unknown as Place

const GENERAL = 'Language Appearance'
/**
 * Includes `CalendarPanel`, which is shown although it is disabled.
 */
const PANELS = 'HomePanel DialogPanel CallerPanel ConferencePanel ViewerPanel WebAppPanel CalendarPanel'
const MINE = 'MyProfile InviteConference InviteOneClick'

// Each row gives the arguments of `makePlace` and one string per group, in the order of the groups
// and their entries. An empty string is a group with nothing shown. For example, an invitation
// removes `Login` and `Registration` in the browser, but not in the Linux app, where `isWeb` is
// false.
it.each<[Parameters<typeof makePlace>, string[]]>([
  [
    ['browser', 'nobody'],
    ['Login Feedback', GENERAL, '', 'Registration Update'],
  ],
  [
    ['browser', 'nobody', true],
    ['Feedback', GENERAL, '', 'Update'],
  ],
  [
    ['linux', 'nobody', true],
    ['Login QuitModal Feedback', GENERAL, '', 'Registration Update'],
  ],
  [
    ['browser', 'member'],
    [`${MINE} Login LogoutModal Feedback`, `${GENERAL} AudioVideo`, '', 'Jobs Registration Update'],
  ],
  [
    ['linux', 'guest'],
    ['Login LogoutModal QuitModal Feedback', `${GENERAL} AudioVideo`, '', 'Jobs Registration Update'],
  ],
  [
    ['developer', 'member'],
    [
      `${MINE} Login LogoutModal QuitModal Feedback`,
      `${GENERAL} AudioVideo`,
      PANELS,
      'Devices Jobs Registration DataStorage Update',
    ],
  ],
  [
    ['linux', 'member'],
    [
      `${MINE} Login LogoutModal QuitModal Feedback`,
      `${GENERAL} AudioVideo`,
      PANELS,
      'Devices Jobs Registration DicomBridge DataStorage Update',
    ],
  ],
  [
    ['iphone', 'member'],
    [
      `${MINE} Login LogoutModal Feedback`,
      `${GENERAL} AudioVideo`,
      PANELS,
      'Devices Jobs Registration DataStorage Update',
    ],
  ],
  [
    ['mac', 'company'],
    [
      `${MINE} Login LogoutModal QuitModal Feedback`,
      `${GENERAL} AudioVideo`,
      PANELS,
      'Devices Jobs Registration DataStorage ExchangeServer Update AdminPanel',
    ],
  ],
  [
    ['browser', 'company'],
    [`${MINE} Login LogoutModal Feedback`, `${GENERAL} AudioVideo`, '', 'Jobs Registration Update'],
  ],
])('%s', (where, expected) => {
  const place = makePlace(...where)
  // Reads the groups directly, since `listMenu` would drop the empty ones and shift the rest.
  const shown = SETTINGS_MENU_GROUPS.map(({ entries }) =>
    entries
      .filter(({ isShown }) => isShown?.(place) ?? true)
      .map(({ item }) => item)
      .join(' '),
  )
  expect(shown).toEqual(expected)
})

it('offers an action only where its feature is there, and no title without an entry', () => {
  const listItems = (place: Place) =>
    listMenu(place).flatMap(({ entries }) => entries.map(({ item }) => item as string))
  const place = makePlace('browser', 'member')
  expect(listItems(place)).not.toContain('MyProfile')
  // Replaces the session in this place by a copy, so the shared `member` stays without the action
  // for other tests.
  Object.assign(place, { session: { ...member, openMyProfile: () => undefined } })
  expect(listItems(place)).toContain('MyProfile')
  expect(listMenu(place).map(({ title }) => title)).not.toContain('content.labels.panel_settings')
})
