/*
 * Holds the settings menu as data: titled groups of items, each with one way to respond to a
 * press. The conditions and actions are functions of the root store and the session, so they see
 * the state at the time of the call and not that at import. The union lets an item have exactly
 * one of `action`, `Page` and `Dialog`, which lets a reader tell the kinds apart by which one is
 * set.
 */
import type { ComponentType } from 'react'
import { Environment } from 'src/core/environment'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { DevicesSettings } from '../devices/DevicesSettings'
import { AppearanceSettings } from '../SettingsPages/AppearanceSettings'
import { FeedbackSettings } from '../SettingsPages/FeedbackSettings'
import { LanguageSettings } from '../SettingsPages/LanguageSettings'
import { UpdatesSettings } from '../SettingsPages/UpdatesSettings'
import type { IconName } from '../UI/Icon/Icon'
import { LogoutDialog } from './LogoutDialog'
import { QuitDialog } from './QuitDialog'

/**
 * `session` is null while nobody is signed in, so each condition that reads it has to bear that.
 */
type Place = { root: RootStore; session: SessionStore | null }

/** Does something at once, opens a page beside the list, or asks in a dialog. */
export type SettingsMenuItem = {
  /** A translation key; also names the item. */
  text: string
  icon: IconName
  /**
   * Left out by items that have no condition, such as the language page; absence has to count as
   * shown.
   */
  isShown?(place: Place): boolean
  hasIndicator?(place: Place): boolean
} & (
  | { action(place: Place): void; Page?: undefined; Dialog?: undefined }
  | { action?: undefined; Page: ComponentType; Dialog?: undefined }
  | { action?: undefined; Page?: undefined; Dialog: ComponentType<{ onClose: () => void }> }
)

const isSignedIn = ({ session }: Place) => session !== null
/**
 * False without a session, and also for a session that has no devices store.
 */
const hasDevices = ({ session }: Place) => Boolean(session?.devicesStore)
/**
 * Needs both: outside the web it is false whatever the address parser holds.
 */
const isWebInvitation = ({ root }: Place) =>
  Environment.isWeb && Boolean(root.oUrlParserManagerStore.oUrlComParserStore)
/** Only these can end themselves. */
const canQuit = () => Environment.isDesktopApp || Environment.isAndroidApp

/** The main menu. A feature adds its items here. */
export const SETTINGS_MENU_GROUPS: readonly { title: string; items: readonly SettingsMenuItem[] }[] = [
  {
    title: 'content.labels.account_management',
    items: [
      {
        text: 'buttons.login',
        icon: 'login',
        // A session does not hide the login, which then stands beside the logout; only an
        // invitation opened on the web does.
        isShown: place => !isWebInvitation(place),
        action: ({ root }) => root.openAuth(),
      },
      { text: 'buttons.logout', icon: 'logout', isShown: isSignedIn, Dialog: LogoutDialog },
      { text: 'buttons.quit', icon: 'exit', isShown: canQuit, Dialog: QuitDialog },
      { text: 'buttons.help_and_feedback', icon: 'information', Page: FeedbackSettings },
    ],
  },
  {
    title: 'buttons.general_settings',
    items: [
      { text: 'buttons.language_time_zone', icon: 'globe', Page: LanguageSettings },
      { text: 'buttons.appearance', icon: 'brush', Page: AppearanceSettings },
    ],
  },
  {
    title: 'content.labels.administration',
    items: [
      { text: 'buttons.devices', icon: 'devices', isShown: hasDevices, Page: DevicesSettings },
      {
        text: 'buttons.updates',
        icon: 'update',
        // Read from the root, so the indicator works without a session too.
        hasIndicator: ({ root }) => root.updatesStore.oUpdate !== null,
        Page: UpdatesSettings,
      },
    ],
  },
]
