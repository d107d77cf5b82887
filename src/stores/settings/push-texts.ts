/*
 * Picks the notices that phones show out of a translations document and passes them to the push
 * plugin, sorted by notice and then by language. A label that is missing or isn't a string is read
 * as an empty string, which the check counts as lacking and the collection replaces with an
 * English fallback.
 */
import { Language } from 'src/core/language/languages'
import { PushNotifications, type PushNotificationsPlugin } from 'src/core/plugins/push-notifications'
import type { Translations } from './settings-files'

type PushTexts = Parameters<PushNotificationsPlugin['updateTranslations']>[0]

const LABELS: Record<keyof PushTexts, [label: string, fallback: string]> = {
  incomingCallBody: ['notification_incoming_call_body', 'Incoming call body'],
  missedCallBody: ['notification_missed_call_body', 'Missed call body'],
  incomingQmailBody: ['notification_incoming_qmail_body', 'Incoming qmail body'],
  cwcRequestBody: ['notification_cwc_request_body', 'Cwc request body'],
}

type Section = { content?: { labels?: Record<string, unknown> } }

const readLabel = (translations: Translations, language: Language, label: string) => {
  const text = (translations[language] as Section | undefined)?.content?.labels?.[label]
  return typeof text === 'string' ? text : ''
}

/**
 * One empty label in one language is enough for false, as `every` tests the text itself.
 */
export const hasPushTexts = (translations: Translations) =>
  Object.values(LABELS).every(([label]) =>
    Object.values(Language).every(language => readLabel(translations, language, label)),
  )

/** What a phone shows while the app doesn't run. Fails unless the file has a section for every language. */
export function collectPushTexts(translations: Translations): PushTexts {
  const collect = (label: string, fallback: string) =>
    Object.fromEntries(
      Object.values(Language).map(language => {
        // A missing section is an error, but a section without the label, or even without
        // `content`, gets the fallback.
        if (!translations[language]) throw new Error(`There are no texts for ${language}`)
        return [language, readLabel(translations, language, label) || fallback]
      }),
    )
  return Object.fromEntries(
    Object.entries(LABELS).map(([name, [label, fallback]]) => [name, collect(label, fallback)]),
  ) as PushTexts
}

export const passPushTexts = (translations: Translations) =>
  PushNotifications.updateTranslations(collectPushTexts(translations))
