/*
 * Describes the settings panels as data: sections of rows, where each row ties a user setting to a
 * label and, for a choice, to its options. The types check that a switch names a boolean setting
 * and a choice a string or number one, so a misspelt or mismatched name fails to compile. Nothing
 * here reads or writes a setting; that is left to the code that uses the lists. Sections and rows
 * stand in array order.
 */
import type { TextKey } from 'src/core/language/i18n'
import { GridLayout, GridSize } from 'src/core/media/file-types'
import { SHARING_FRAMERATES, SHARING_QUALITIES } from 'src/core/media/media-enums'
import {
  AUTOREAD_PERIOD_OPTIONS,
  DAY_PERIOD_OPTIONS,
  HELD_CALL_TERMINATE_OPTIONS,
  INCOMING_CALL_TERMINATE_OPTIONS,
  QMAIL_VISIBLE_LINES_OPTIONS,
  RING_VOLUME_OPTIONS,
} from 'src/core/settings/setting-options'
import type { UserSetting, UserSettingValues } from 'src/stores/settings/user-settings'

/**
 * The mapped type turns each setting name into itself or never, and the lookup at the end collects
 * what is left. With { A: boolean; B: number }, SettingOf<boolean> goes through { A: 'A'; B: never
 * } to 'A'.
 */
type SettingOf<Value> = {
  [Name in UserSetting]: UserSettingValues[Name] extends Value ? Name : never
}[UserSetting]

/**
 * It has no options, which is what tells it from a ChoiceRow when both stand in one list.
 */
export type SwitchRow = {
  setting: SettingOf<boolean>
  label: TextKey
  /** The setting says when something is off. */
  isInverted?: boolean
  /** Means something only while this one is off. */
  onlyWithout?: SettingOf<boolean>
}
export type ChoiceRow = {
  /**
   * Enum settings fit too, since their values extend string or number. Option values are strings
   * even when the setting is a number, so whoever stores a choice has to convert it.
   */
  setting: SettingOf<string | number>
  label: TextKey
  options: readonly { value: string; label: string }[]
}
export type PanelSettingsSection = { title?: TextKey; rows: readonly (SwitchRow | ChoiceRow)[] }

/**
 * Turns a table into options, with the key as the stored value: { a: { label: 'x' } } gives [{
 * value: 'a', label: 'x' }]. The options follow the key order of the object, in which integer-like
 * keys come first, in ascending order.
 */
const listLabels = (table: Readonly<Record<string, { label: TextKey }>>) =>
  Object.entries(table).map(([value, { label }]) => ({ value, label }))

/**
 * A section without a title, as its single row needs no heading.
 */
export const HOME_SETTINGS: readonly PanelSettingsSection[] = [
  { rows: [{ setting: 'LastNameIsFirst', label: 'content.labels.last_name_first' }] },
]

/**
 * AskGeneratePreview depends on GenerateThumb in the opposite sense: with GenerateThumb on, asking
 * has no meaning. The grid options are written out here, while the periods and line counts come
 * from shared lists.
 */
export const DIALOG_SETTINGS: readonly PanelSettingsSection[] = [
  {
    rows: [
      { setting: 'QmailUseAllSpeakers', label: 'content.labels.message_sound_everywhere' },
      { setting: 'GenerateLinkPreview', label: 'content.labels.link_previews' },
      {
        setting: 'QmailVisibleLines',
        label: 'content.labels.visible_lines',
        options: QMAIL_VISIBLE_LINES_OPTIONS,
      },
      {
        setting: 'AutoreadMessagePeriod',
        label: 'content.labels.read_after_seconds',
        options: AUTOREAD_PERIOD_OPTIONS,
      },
    ],
  },
  {
    title: 'content.labels.files_in_messages',
    rows: [
      { setting: 'GenerateThumb', label: 'content.labels.file_previews' },
      { setting: 'AskGeneratePreview', label: 'content.labels.ask_for_previews', onlyWithout: 'GenerateThumb' },
      { setting: 'SendImagesInOriginalResolution', label: 'content.labels.original_resolution' },
      {
        setting: 'ChatGridLayout',
        label: 'content.labels.tile_shape',
        options: [
          { value: GridLayout.Square, label: 'forms.options.square' },
          { value: GridLayout.Landscape, label: 'forms.options.landscape' },
          { value: GridLayout.Portrait, label: 'forms.options.portrait' },
        ],
      },
      {
        setting: 'ChatGridSize',
        label: 'content.labels.tile_size',
        options: [
          { value: GridSize.Small, label: 'forms.options.small' },
          { value: GridSize.Medium, label: 'forms.options.medium' },
          { value: GridSize.Large, label: 'forms.options.large' },
        ],
      },
    ],
  },
  {
    title: 'content.labels.delivery',
    rows: [
      { setting: 'ExternalJobTimeout', label: 'content.labels.deliver_for_days', options: DAY_PERIOD_OPTIONS },
      { setting: 'ExternalJobAutodeletion', label: 'content.labels.keep_failed_for_days', options: DAY_PERIOD_OPTIONS },
      { setting: 'InternalJobTimeout', label: 'content.labels.copy_books_for_days', options: DAY_PERIOD_OPTIONS },
    ],
  },
]

/**
 * Mixes switches and choices in one untitled section. The two time limits have separate option
 * lists, so a change to one leaves the other as it is.
 */
export const CALLER_SETTINGS: readonly PanelSettingsSection[] = [
  {
    rows: [
      { setting: 'UseAllSpeakers', label: 'content.labels.ring_everywhere' },
      { setting: 'RingDuringActiveCall', label: 'content.labels.ring_during_call' },
      { setting: 'BusyToneOnActiveCall', label: 'content.labels.busy_during_call' },
      { setting: 'ShowAppOnIncomingCall', label: 'content.labels.show_app_on_call' },
      { setting: 'CallerPanelIconVisible', label: 'content.labels.caller_board_always' },
      {
        setting: 'TerminateIncomingCallAfter',
        label: 'content.labels.incoming_call_limit',
        options: INCOMING_CALL_TERMINATE_OPTIONS,
      },
      {
        setting: 'TerminateHeldCallAfter',
        label: 'content.labels.held_call_limit',
        options: HELD_CALL_TERMINATE_OPTIONS,
      },
      { setting: 'RingToneVolume', label: 'content.labels.ring_volume', options: RING_VOLUME_OPTIONS },
    ],
  },
]

/**
 * DisabledCallFeedback is stored as a negative but labelled as a positive, so it is inverted: a
 * stored true has to appear as an off switch, and turning the switch on has to store false.
 * Quality and frame rate take their options from the media tables, so an entry added there appears
 * here as well.
 */
export const CONFERENCE_SETTINGS: readonly PanelSettingsSection[] = [
  {
    rows: [
      { setting: 'DisplayMeetingFullscreen', label: 'content.labels.call_fullscreen' },
      { setting: 'VideoConferenceSpotlightMode', label: 'content.labels.call_spotlight' },
      { setting: 'AllowCropCallVideo', label: 'content.labels.call_crop' },
      { setting: 'ShowCallStreamsStatistic', label: 'content.labels.call_statistics' },
      { setting: 'DisabledCallFeedback', label: 'content.labels.call_feedback', isInverted: true },
    ],
  },
  {
    title: 'content.labels.screen_sharing',
    rows: [
      {
        setting: 'SharingQuality',
        label: 'content.labels.picture_quality',
        options: listLabels(SHARING_QUALITIES),
      },
      { setting: 'SharingFramerate', label: 'forms.labels.frame_rate', options: listLabels(SHARING_FRAMERATES) },
    ],
  },
]
