/*
 * Gives each reason that holds up a channel the translation key of its text.
 */
import type { TextKey } from 'src/core/language/i18n'
import { Hindrance } from 'src/stores/jobs/channel-rules'

/**
 * The `Record` type demands an entry per member, so a new `Hindrance` without a text fails the
 * type check.
 */
export const HINDRANCE_TEXTS: Record<Hindrance, TextKey> = {
  [Hindrance.Offline]: 'content.descriptions.offline',
  [Hindrance.Refused]: 'content.descriptions.job_not_allowed',
  [Hindrance.Silent]: 'content.descriptions.job_no_answer',
  [Hindrance.NoRoom]: 'content.descriptions.job_no_room',
  [Hindrance.NotStored]: 'content.descriptions.job_not_stored',
  [Hindrance.TooNew]: 'content.descriptions.job_too_new',
  [Hindrance.Incomplete]: 'content.descriptions.job_incomplete',
  [Hindrance.Delegated]: 'tooltips.delegated_out_qmail',
}
