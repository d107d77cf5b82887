/*
 * Defines the main menu as data: which entries exist, who sees them, and what a click opens or
 * runs. `listMenu` tests every entry against a `Place`, the current root store, session and
 * environment, and returns the groups that have something to offer. `SettingsMenu` calls it while
 * rendering, so observable values read by the conditions bring the list up to date when they
 * change. The conditions and `getAction` therefore run often and must not change anything
 * themselves.
 */
import type { ComponentType } from 'react'
import { AccountType } from 'src/core/accounts/account-types'
import type { EnvironmentFacts } from 'src/core/environment/environment'
import type { TextKey } from 'src/core/language/i18n'
import { AuthMode } from 'src/stores/auth/auth-mode'
import { DicomBridgeStore } from 'src/stores/dicom-bridge/dicom-bridge-store'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { DevicesSettings } from '../../devices/DevicesSettings'
import type { IconName } from '../../UI/Icon/Icon'
import { AudioVideoSettings } from '../../media/late-parts'
import { AppearanceSettings } from '../pages/AppearanceSettings'
import { DataStorageSettings } from '../pages/DataStorageSettings'
import { DicomBridgeSettings } from '../pages/DicomBridgeSettings'
import { ExchangeServerSettings } from '../pages/ExchangeServerSettings'
import { FeedbackSettings } from '../pages/FeedbackSettings'
import { LanguageSettings } from '../pages/LanguageSettings'
import {
  CallerPanelSettings,
  ConferencePanelSettings,
  DialogPanelSettings,
  HomePanelSettings,
} from '../pages/PanelSettings'
import { UpdatesSettings } from '../pages/UpdatesSettings'
import { ViewerPanelSettings } from '../pages/ViewerPanelSettings'
import { WebAppPanelSettings } from '../pages/WebAppPanelSettings'
import { LogoutDialog } from './LogoutModal'
import { QuitDialog } from './QuitDialog'

/**
 * The table below is keyed by the whole enum, so a new member doesn't compile until it has an icon
 * and a text. Nothing enforces an entry in the groups; without one the item just never appears.
 */
export enum SettingsMenuItem {
  MyProfile = 'MyProfile',
  InviteConference = 'InviteConference',
  InviteOneClick = 'InviteOneClick',
  Login = 'Login',
  LogoutModal = 'LogoutModal',
  QuitModal = 'QuitModal',
  Feedback = 'Feedback',
  Language = 'Language',
  Appearance = 'Appearance',
  AudioVideo = 'AudioVideo',
  HomePanel = 'HomePanel',
  DialogPanel = 'DialogPanel',
  CallerPanel = 'CallerPanel',
  ConferencePanel = 'ConferencePanel',
  ViewerPanel = 'ViewerPanel',
  WebAppPanel = 'WebAppPanel',
  CalendarPanel = 'CalendarPanel',
  Devices = 'Devices',
  Jobs = 'Jobs',
  Registration = 'Registration',
  DicomBridge = 'DicomBridge',
  DataStorage = 'DataStorage',
  ExchangeServer = 'ExchangeServer',
  Update = 'Update',
  AdminPanel = 'AdminPanel',
}

/** Icon and text, the same in the list and above the page. */
export const SETTINGS_MENU_ITEMS: Readonly<Record<SettingsMenuItem, { icon: IconName; text: TextKey }>> = {
  [SettingsMenuItem.MyProfile]: { icon: 'user', text: 'buttons.my_profile' },
  [SettingsMenuItem.InviteConference]: { icon: 'conference', text: 'buttons.invitations_conference' },
  [SettingsMenuItem.InviteOneClick]: { icon: 'callInvitation', text: 'buttons.invitations_one_click' },
  [SettingsMenuItem.Login]: { icon: 'login', text: 'buttons.login' },
  [SettingsMenuItem.LogoutModal]: { icon: 'logout', text: 'buttons.logout' },
  [SettingsMenuItem.QuitModal]: { icon: 'exit', text: 'buttons.quit' },
  [SettingsMenuItem.Feedback]: { icon: 'information', text: 'buttons.help_and_feedback' },
  [SettingsMenuItem.Language]: { icon: 'globe', text: 'buttons.language_time_zone' },
  [SettingsMenuItem.Appearance]: { icon: 'brush', text: 'buttons.appearance' },
  [SettingsMenuItem.AudioVideo]: { icon: 'audioVideo', text: 'buttons.audio_and_video' },
  [SettingsMenuItem.HomePanel]: { icon: 'home', text: 'buttons.home_panel_settings' },
  [SettingsMenuItem.DialogPanel]: { icon: 'clouds', text: 'buttons.dialog_panel_settings' },
  [SettingsMenuItem.CallerPanel]: { icon: 'incomingHoldCalls', text: 'buttons.caller_panel_settings' },
  [SettingsMenuItem.ConferencePanel]: { icon: 'call', text: 'buttons.conference_panel_settings' },
  [SettingsMenuItem.ViewerPanel]: { icon: 'viewerPanel', text: 'buttons.viewer_panel_settings' },
  [SettingsMenuItem.WebAppPanel]: { icon: 'webGateway', text: 'buttons.webapp_panel_settings' },
  [SettingsMenuItem.CalendarPanel]: { icon: 'calendar', text: 'buttons.calendar_panel_settings' },
  [SettingsMenuItem.Devices]: { icon: 'devices', text: 'buttons.devices' },
  [SettingsMenuItem.Jobs]: { icon: 'logBookPanel', text: 'buttons.jobs' },
  [SettingsMenuItem.Registration]: { icon: 'registration', text: 'buttons.registration' },
  [SettingsMenuItem.DicomBridge]: { icon: 'dicomBridge', text: 'buttons.dicom_bridge' },
  [SettingsMenuItem.DataStorage]: { icon: 'dataStorage', text: 'buttons.data_storage' },
  [SettingsMenuItem.ExchangeServer]: { icon: 'exchangeServer', text: 'buttons.exchange_server' },
  [SettingsMenuItem.Update]: { icon: 'update', text: 'buttons.updates' },
  [SettingsMenuItem.AdminPanel]: { icon: 'adminPanel', text: 'buttons.administrator' },
}

/**
 * All that a condition may depend on. The environment is passed in, and cut down to a few facts,
 * so that tests can describe any host with a plain object.
 */
export type Place = {
  root: RootStore
  /**
   * Null while nobody is signed in; the conditions compare with null exactly.
   */
  session: SessionStore | null
  environment: Pick<EnvironmentFacts, 'isWeb' | 'isApp' | 'isDev' | 'isIosApp' | 'os'>
}

/**
 * An entry leads to an action, a page or a dialog. `SettingsMenu` asks for the action first: if
 * there is one, it runs and the menu closes, and a page or dialog on the same entry would not
 * open.
 */
export type SettingsMenuEntry = {
  item: SettingsMenuItem
  /**
   * Without this the entry is open to everybody, signed in or not.
   */
  isShown?(place: Place): boolean
  /** Where it does something else for some people. */
  getText?(place: Place): TextKey | undefined
  /** What a click does before the menu closes; none while the feature isn't there. */
  getAction?(place: Place): (() => unknown) | null | undefined
  /** Opens beside the list. */
  Page?: ComponentType
  /**
   * Shown on top of the menu while its item is the open one; `onClose` clears that item and leaves
   * the menu open.
   */
  Dialog?: ComponentType<{ onClose: () => void }>
  hasIndicator?(place: Place): boolean
  /**
   * Keeps an entry in the list that has nothing to open yet, greyed out and with a tooltip saying
   * so.
   */
  disabled?: boolean
}

const isSignedIn = ({ session }: Place) => session !== null
/**
 * Guests are signed in too, so this is narrower than `isSignedIn`: a guest gets `Jobs` but not
 * `MyProfile`.
 */
const isMember = ({ session }: Place) => session !== null && !session.isGuest
/** A development host shows what the apps have. */
const isApp = ({ environment }: Place) => environment.isApp || environment.isDev
/**
 * On a development host in the browser this holds as well, because `isApp` accepts `isDev`.
 */
const isMemberInApp = (place: Place) => isMember(place) && isApp(place)
const isNoWebInvitation = ({ environment, root }: Place) =>
  !(environment.isWeb && root.oUrlParserManagerStore.oUrlComParserStore)

/** The main menu. An entry that can't do anything yet is not offered: a feature adds its page or action here. */
export const SETTINGS_MENU_GROUPS: readonly { title: TextKey; entries: readonly SettingsMenuEntry[] }[] = [
  {
    title: 'content.labels.account_management',
    entries: [
      { item: SettingsMenuItem.MyProfile, isShown: isMember, getAction: ({ session }) => session?.openMyProfile },
      {
        item: SettingsMenuItem.InviteConference,
        isShown: isMember,
        // Hands over the function without calling it. `SettingsMenu` calls it later without the
        // store in front, so it must work detached from `inviteStore`. The same goes for the other
        // actions taken from a store.
        getAction: ({ session }) => session?.inviteStore.openInviteConference,
      },
      {
        item: SettingsMenuItem.InviteOneClick,
        isShown: isMember,
        getAction: ({ session }) => session?.inviteStore.openQuickInvite,
      },
      {
        item: SettingsMenuItem.Login,
        isShown: isNoWebInvitation,
        // With `undefined` the menu falls back to the text in `SETTINGS_MENU_ITEMS`, so the entry
        // reads as login for nobody and as adding an account for a session.
        getText: place => (isSignedIn(place) ? 'buttons.add_account' : undefined),
        getAction: ({ root }) => root.openAuth,
      },
      { item: SettingsMenuItem.LogoutModal, isShown: isSignedIn, Dialog: LogoutDialog },
      {
        item: SettingsMenuItem.QuitModal,
        // The iOS app counts as an app but gets no quit entry.
        isShown: place => isApp(place) && !place.environment.isIosApp,
        Dialog: QuitDialog,
      },
      { item: SettingsMenuItem.Feedback, Page: FeedbackSettings },
    ],
  },
  {
    title: 'buttons.general_settings',
    entries: [
      { item: SettingsMenuItem.Language, Page: LanguageSettings },
      { item: SettingsMenuItem.Appearance, Page: AppearanceSettings },
      { item: SettingsMenuItem.AudioVideo, isShown: isSignedIn, Page: AudioVideoSettings },
    ],
  },
  {
    title: 'content.labels.panel_settings',
    entries: [
      { item: SettingsMenuItem.HomePanel, isShown: isMemberInApp, Page: HomePanelSettings },
      { item: SettingsMenuItem.DialogPanel, isShown: isMemberInApp, Page: DialogPanelSettings },
      { item: SettingsMenuItem.CallerPanel, isShown: isMemberInApp, Page: CallerPanelSettings },
      { item: SettingsMenuItem.ConferencePanel, isShown: isMemberInApp, Page: ConferencePanelSettings },
      { item: SettingsMenuItem.ViewerPanel, isShown: isMemberInApp, Page: ViewerPanelSettings },
      { item: SettingsMenuItem.WebAppPanel, isShown: isMemberInApp, Page: WebAppPanelSettings },
      { item: SettingsMenuItem.CalendarPanel, isShown: isMemberInApp, disabled: true },
    ],
  },
  {
    title: 'content.labels.administration',
    entries: [
      { item: SettingsMenuItem.Devices, isShown: isMemberInApp, Page: DevicesSettings },
      {
        item: SettingsMenuItem.Jobs,
        isShown: isSignedIn,
        // While the store has no such function the result is undefined and the entry is left out,
        // even for those it is meant for.
        getAction: ({ session }) => session?.panelsStore.enableJobsPanel,
      },
      {
        item: SettingsMenuItem.Registration,
        isShown: isNoWebInvitation,
        // Returns a new function at every call, so this entry counts as offered wherever `isShown`
        // allows it. The body waits for the click; run directly, it would open the sign-in each
        // time the list is built.
        getAction:
          ({ root }) =>
          () => {
            // The order matters: `oAuthStore` is read only after `openAuth`, and if it is empty at
            // that moment the register mode is skipped silently.
            root.openAuth()
            root.oAuthStore?.setAuthMode(AuthMode.Register)
          },
      },
      {
        item: SettingsMenuItem.DicomBridge,
        // Support depends on the host as well as the account, so being an app is not enough: the
        // tests expect this entry in the Linux app but not on a Mac or an iPhone.
        isShown: place => isMember(place) && DicomBridgeStore.isSupported(place.environment),
        Page: DicomBridgeSettings,
      },
      { item: SettingsMenuItem.DataStorage, isShown: isMemberInApp, Page: DataStorageSettings },
      {
        item: SettingsMenuItem.ExchangeServer,
        // Without a session or its user data the comparison is with undefined and fails, so the
        // entry stays hidden until the account type is known.
        isShown: place => isApp(place) && place.session?.cFormattedUserData?.accountType === AccountType.Company,
        Page: ExchangeServerSettings,
      },
      {
        item: SettingsMenuItem.Update,
        // Only null means that there is no update; undefined would light the indicator.
        hasIndicator: ({ root }) => root.updatesStore.oUpdate !== null,
        Page: UpdatesSettings,
      },
      {
        item: SettingsMenuItem.AdminPanel,
        // The type of the account plays no part here; the session must have its `oCompanyAdmin`.
        isShown: place => isApp(place) && Boolean(place.session?.oCompanyAdmin),
        // A count of 0 and a missing administrator both give false.
        hasIndicator: ({ session }) => Boolean(session?.oCompanyAdmin?.cTotalParticipationRequestsCount),
        getAction: ({ session }) => session?.oCompanyAdmin?.openCompanyAdmin,
      },
    ],
  },
]

/**
 * Being shown is not enough, there must be something behind the entry. `CalendarPanel` has no page
 * or action and passes through `disabled`; `MyProfile` is left out for a member whose session
 * lacks `openMyProfile`. `SettingsMenu` also finds the open page in this list, so a page
 * disappears once its entry is no longer offered.
 */
const isOffered = (entry: SettingsMenuEntry, place: Place) =>
  (entry.isShown?.(place) ?? true) && Boolean(entry.disabled || entry.Page || entry.Dialog || entry.getAction?.(place))

/** The groups as they are now; those without an entry are left out. */
export const listMenu = (place: Place) =>
  SETTINGS_MENU_GROUPS.map(({ title, entries }) => ({
    title,
    entries: entries.filter(entry => isOffered(entry, place)),
  })).filter(({ entries }) => entries.length)
