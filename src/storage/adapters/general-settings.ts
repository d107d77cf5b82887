/*
 * Reads the settings document of the back end into flat, typed settings. One table gives the name
 * in the document, the default and, through its type, the shape of the result, so a new setting
 * needs just one new line there. Profile rules per account type are gathered apart from it, from
 * attributes named after the type.
 */
import { AccountType } from 'src/core/accounts/account-types'

/** Each field with its name in the settings file and its default. */
const FIELDS = {
  callRequestTime: ['call_request_time', 60_000],
  localAutoSearchStartsAfter: ['local_auto_search_starts_after', 500],
  globalAutoSearchStartsAfter: ['global_auto_search_starts_after', 500],
  maxAudioStreams: ['max_audio_streams_paid', 20],
  maxVideoStreams: ['max_video_streams_paid', 3],
  maxCertificationDocuments: ['max_certification_documents', 3],
  maxCompanyAdminsAmount: ['max_company_admins', 6],
  guestSessionLifetimeMs: ['guest_session_expires_after', 86_400_000],
  maxLoginAttempts: ['max_login_attempts', 5],
  minAvatarResolution: ['min_avatar_resolution', 200],
  maxChangeEmailAttempts: ['max_change_attempts', 3],
  lockPassEmailChanges: ['lock_pass_email_changes_for', 300_000],
  maxCharactersCount: ['max_characters_count_paid', 10_000],
  reconnectionTime: ['reconnection_time', 60_000],
  removeFromTileGridsAfter: ['remove_from_tile_grides_after', 5000], // sic
  expireForNonVerifiedAfter: ['expire_non_verified_after', 86_400_000],
  disappearIconsTimer: ['disappear_icons_timer', 3000],
  closeCommunicationChannelTimeout: ['open_connection_for', 30_000],
  messageExpiration: ['max_message_processing_time', 10_000],
  readMessageTimeout: ['unread_yellow_messages_for', 3000],
  /** Megabytes. */
  emailSize: ['email_size_paid', 10],
  qmailSize: ['qmail_size_paid', 10],
  messageGracePeriod: ['message_grace_period', 300_000],
  maxHoldDuration: ['max_hold_duration', 600_000],
  maxEmailParticipants: ['max_email_participants', 10],
  reportImprovementQuorlId: ['report_improvement_quorl_id', ''],
  reportProblemQuorlId: ['report_problem_quorl_id', ''],
  reportAbuseQuorlId: ['report_abuse_quorl_id', ''],
} satisfies Record<string, [key: string, fallback: number | string]>

type Field = keyof typeof FIELDS
/**
 * The type of a default becomes the type of its field: callRequestTime is a number,
 * reportAbuseQuorlId a text. That works because the table is checked with satisfies; an annotation
 * would make each field number or string.
 */
type Values = { [name in Field]: (typeof FIELDS)[name][1] }

/** For each profile field of an account type: must it be filled, may its privacy be changed, is it private at first. */
export type UserFields = Record<string, { required: boolean; editable: boolean; private: boolean }>

export type GeneralSettings = Values & {
  id: string
  version: number
  usersFields: Partial<Record<AccountType, UserFields>>
}

/**
 * The version stands beside the data, not among the attributes. Values are unknown here and aren't
 * checked on reading: a number sent as a text would come through as a text.
 */
export type GeneralSettingsDocument = {
  version: number
  data: {
    id: string
    attributes: { general_settings: Record<string, unknown> } & Record<string, unknown>
  }
}

/** 0, false and an empty text stand for the default, as a missing member does. */
const readValues = (source: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(FIELDS).map(([name, [key, fallback]]) => [name, source[key] || fallback])) as Values

/**
 * Reading an empty source makes every field fall back. This is one shared object, so copy it
 * before changing anything.
 */
export const GENERAL_SETTINGS_DEFAULTS: GeneralSettings = { id: '0', version: 0, usersFields: {}, ...readValues({}) }

/**
 * With max_login_attempts 0 and qmail_size_paid 50 the result has maxLoginAttempts 5 and qmailSize
 * 50. Without any general_settings it has the defaults, but still the document's own id and
 * version.
 */
export function getGeneralSettings({ version, data }: GeneralSettingsDocument): GeneralSettings {
  const { id, attributes } = data
  // The type private_user is looked up as private_user_fields. Types without such an attribute, or
  // with null there, get no entry, so whoever reads usersFields must expect gaps.
  const usersFields = Object.values(AccountType)
    .map(type => [type, attributes[`${type}_fields`]])
    .filter(([, fields]) => fields)
  return {
    id,
    version,
    usersFields: Object.fromEntries(usersFields),
    ...readValues(attributes.general_settings ?? {}),
  }
}
