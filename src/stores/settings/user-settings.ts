import type { TurnCredentials } from 'src/api/socket-messages'
import { TextSize } from 'src/core/theme/appearance'
import type { Modality } from 'src/core/viewer/dicom-kinds'
import type { EnvironmentFacts } from 'src/core/environment/environment'
import { GridLayout, GridSize } from 'src/core/media/file-types'
import { DEFAULT_RINGTONE_VOLUME } from 'src/core/media/sound-config'
import { Language } from 'src/core/language/languages'
import {
  CameraFacing,
  CameraFramerate,
  CameraResolution,
  SharingFramerate,
  SharingQuality,
} from 'src/core/media/media-enums'
import type { VideoModificator } from 'src/core/media/video-modificator'
import type { PanelId } from 'src/core/base/panel-id'
import { isFit, mapOf, oneOf, type Read, text } from 'src/core/validation/readers'
import { nullable } from 'src/core/validation/more-readers'
import { ListType } from 'src/core/records/record-enums'
import { SearchEngine } from 'src/core/settings/search-engines'
import { DAY_PERIODS } from 'src/core/settings/setting-options'
import { getLocalTimezone, TimeZone } from 'src/core/time/time-zones'
import { ViewerAction, type ViewerBind, ViewerMouseTool, type ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import { APPEARANCE_DEFAULTS } from './appearance-defaults'
import { like } from './setting-checks'

export type CameraSettings = { resolution: CameraResolution; framerate: CameraFramerate }

export type MouseToolGroup =
  ViewerToolGroup.Zoom | ViewerToolGroup.Contrast | ViewerToolGroup.Move | ViewerToolGroup.Annotation

/** What the viewer's tools do for one kind of image. */
export type ModalityBinds = { selectedGroup: MouseToolGroup } & Record<MouseToolGroup, ViewerMouseTool> &
  Record<Exclude<ViewerToolGroup, MouseToolGroup>, Partial<Record<ViewerAction, boolean>>>

/** `system`: one that the app brings along. */
export type Bookmark = { id: string; name: string; url: string; system?: true }

/** Kept by label: browsers give a device another id after each start. */
export type DeviceSetting = 'SelectedMicrophone' | 'SelectedCamera' | 'SelectedSpeaker'

/** What holds where no user's settings are at hand. */
export const USER_SETTINGS_DEFAULTS = {
  ...APPEARANCE_DEFAULTS,
  ringToneVolume: DEFAULT_RINGTONE_VOLUME,
  allowCropCallVideo: false,
  cameraResolution: CameraResolution.Medium,
  cameraFramerate: CameraFramerate.F15,
}

type Row<T> = {
  initial: T
  /** The row of the user's settings table; none: held in memory only. */
  id?: string
  /** The key of the browser's storage; none: the browser starts from the default each time. */
  webId?: string
  /** Throws out a stored value that can't take the place of the initial one. */
  reads?: Read<unknown>
}

const stored = <T>(initial: T, id = '', reads = like(initial)): Row<T> => ({ initial, id, reads })
const choice = <T extends string | number>(choices: Readonly<Record<string, T>>, initial: NoInfer<T>): Row<T> =>
  stored<T>(initial, '', oneOf(choices))
const inMemory = <T>(initial: T): Row<T> => ({ initial })

const MINUTE = 60_000
/** A mouse button may carry an action too. */
const VIEWER_BIND_CHOICES = { ...ViewerMouseTool, ...ViewerAction }

/**
 * Every setting of a user, in the order in which stored values are applied. `DarkTheme` is read as `oDarkTheme`,
 * changed with `setDarkTheme`, and stored as "UserDarkTheme" unless the row names another id.
 */
const ROWS = {
  InterfaceLanguage: choice(Language, USER_SETTINGS_DEFAULTS.interfaceLanguage),
  ColorTheme: stored(USER_SETTINGS_DEFAULTS.colorTheme),
  DarkTheme: stored(USER_SETTINGS_DEFAULTS.darkTheme),
  InterfaceTextSize: choice(TextSize, USER_SETTINGS_DEFAULTS.interfaceTextSize),
  Use24HourTime: stored(true),
  /** The time zone follows the device. */
  AutoSetTimezone: stored(true),
  Timezone: choice(TimeZone, getLocalTimezone()),
  QmailUseAllSpeakers: stored(true),
  /** Lines of a message shown before it is expanded; -1: all. */
  QmailVisibleLines: stored(-1),
  ChatGridLayout: choice(GridLayout, GridLayout.Square),
  ChatGridSize: choice(GridSize, GridSize.Medium),
  RejectCalls: stored(false),
  GenerateLinkPreview: stored(true),
  GenerateThumb: stored(true),
  AskGeneratePreview: stored(true),
  RejectQmails: stored(false),
  SendImagesInOriginalResolution: stored(false),
  /** Megabytes; -1: no limit. */
  AcceptQmailSize: stored(100),
  /** Milliseconds after which a shown message counts as read; 0: never. */
  AutoreadMessagePeriod: stored(20_000),
  InvertChat: stored(true),
  LastNameIsFirst: stored(true),
  AllowCropCallVideo: stored(USER_SETTINGS_DEFAULTS.allowCropCallVideo),
  ShareAudioDesktop: stored(false),
  FavoriteContactsFilters: stored<readonly string[]>(['country', 'region', 'city', 'language']),
  DisplayMeetingFullscreen: stored(false),
  ShowAppOnIncomingCall: stored(true),
  ShowCallStreamsStatistic: stored(false),
  RingDuringActiveCall: stored(false),
  /** 0 to 1. */
  RingToneVolume: stored(USER_SETTINGS_DEFAULTS.ringToneVolume),
  BusyToneOnActiveCall: stored(false),
  VideoConferenceSpotlightMode: stored(false),
  TerminateHeldCallAfter: stored(15 * MINUTE),
  TerminateIncomingCallAfter: stored(2 * MINUTE),
  SelectedMicrophone: { ...stored<string | null>(null), webId: 'WebMicrophone' },
  SelectedSpeaker: { ...stored<string | null>(null), webId: 'WebSpeaker' },
  UseAllSpeakers: stored(true),
  SelectedCamera: { ...stored<string | null>(null), webId: 'WebCamera' },
  CamerasSettings: stored<Readonly<Record<string, Partial<CameraSettings>>>>({}, '', mapOf(text, like({}))),
  VideoModificator: stored<VideoModificator | null>(null, '', nullable(like({ type: '' }))),
  DisabledCallFeedback: stored(false),
  ViewerOpenFullscreen: stored(true),
  /** Only what the user changed. */
  ViewerModalityBinds: stored<Readonly<Partial<Record<Modality, Partial<ModalityBinds>>>>>(
    {},
    'UserViewerModalityConfig',
  ),
  ViewerRightClickBind: choice<ViewerBind>(VIEWER_BIND_CHOICES, ViewerMouseTool.CtrstWindowLevel),
  ViewerMiddleClickBind: choice<ViewerBind>(VIEWER_BIND_CHOICES, ViewerMouseTool.MovePanImg),
  ViewerThumbPreview: stored(true),
  ViewerAutoSaveScreenshot: stored(true),
  ViewerShowNotDiagnosticMsg: stored(true),
  ShowCompanyAccountApprovalGuide: stored(true),
  /** Pixels, "1" to "10". */
  ViewerCsLineThickness: stored('3'),
  SharingQuality: choice(SharingQuality, SharingQuality.Medium),
  SharingFramerate: choice(SharingFramerate, SharingFramerate.F3),
  NavigatorBookmarks: stored<readonly Bookmark[]>([]),
  NavigatorTabs: stored<readonly (string | Bookmark)[]>([]),
  SearchEngine: choice(SearchEngine, SearchEngine.DuckDuckGo),
  /** Widths in pixels. */
  PanelsState: stored<Readonly<Partial<Record<PanelId, number>>>>({}, '', mapOf(text, like(0))),
  SelectedListTypes: stored<readonly ListType[]>([ListType.To]),
  ExternalJobTimeout: stored(DAY_PERIODS[3]),
  InternalJobTimeout: stored(DAY_PERIODS[3]),
  ExternalJobAutodeletion: stored(DAY_PERIODS[8]),
  InternalJobAutodeletion: stored(DAY_PERIODS[8]),
  CallerPanelIconVisible: stored(false),
  BlocksVersion: stored(0),
  /** Whom the user has blocked or not, as long as the server hasn't confirmed it. */
  WantedBlocks: stored<Readonly<Record<string, boolean>>>({}, '', mapOf(text, like(true))),
  LinksInWebApps: stored(true),
  DicomBridgeStoragePath: stored<string | null>(null),
  DicomBridgeAutoExport: stored(false),
  DicomBridgeMarkReadOnExport: stored(false),
  DicomBridgeInboxAutoImport: stored(false),
  DicomBridgeInboxManualSelfImport: stored(false),
  DicomBridgeInboxManualForwardEnabled: stored(false),
  DicomBridgeInboxManualForwardUserIds: stored<readonly string[]>(['', '', '', '', '']),
  DicomBridgeMessageNotificationsUserId: stored<string | null>(null, 'UserDicomBridgeNotificationsReceiverUserId'),
  NotificationsReceiverUserId: stored<string | null>(null),
  TwoFactorAuth: stored(false),
  IndexedText: stored(false),

  NotProcessZipFiles: inMemory(false),
  CommunicationWithConsent: inMemory(true),
  TermsAndConditionsId: inMemory<string | null>(null),
  PrivacyPolicyId: inMemory<string | null>(null),
  TurnCredentials: inMemory<TurnCredentials | null>(null),
  /** The stored settings are loaded; changes are stored from now on. */
  Initialized: inMemory(false),
  ShowTwoFactorAuthDisableModal: inMemory(false),
  TwoFactorAuthConfirmationBusy: inMemory(false),
}

export type UserSetting = keyof typeof ROWS
export type UserSettingValues = { [K in UserSetting]: (typeof ROWS)[K]['initial'] }

export const USER_SETTING_NAMES = Object.keys(ROWS) as UserSetting[]

export type SettingBinding = { settingId: string; name: UserSetting }

/** Where the apps keep each setting. */
export const USER_SETTINGS_BINDINGS: readonly SettingBinding[] = USER_SETTING_NAMES.flatMap(name => {
  const { id }: Row<unknown> = ROWS[name]
  return id === undefined ? [] : [{ settingId: id || `User${name}`, name }]
})

/** The little that a browser keeps, for all its users. */
export const WEB_USER_SETTINGS_BINDINGS: readonly SettingBinding[] = USER_SETTING_NAMES.flatMap(name => {
  const { webId }: Row<unknown> = ROWS[name]
  return webId ? [{ settingId: webId, name }] : []
})

export const isValidUserSetting = (name: UserSetting, value: unknown): boolean => {
  const { reads }: Row<unknown> = ROWS[name]
  return !reads || isFit(reads, value)
}

/** The values that a new user starts with on this kind of device. */
export function getInitialUserSettings({
  isApp,
  isMobileOs,
}: Pick<EnvironmentFacts, 'isApp' | 'isMobileOs'>): UserSettingValues {
  const values = Object.fromEntries(USER_SETTING_NAMES.map(name => [name, ROWS[name].initial])) as UserSettingValues
  return {
    ...values,
    AutoreadMessagePeriod: isApp ? 0 : values.AutoreadMessagePeriod,
    AcceptQmailSize: isMobileOs ? 10 : values.AcceptQmailSize,
    SelectedCamera: isMobileOs ? CameraFacing.Front : values.SelectedCamera,
  }
}
