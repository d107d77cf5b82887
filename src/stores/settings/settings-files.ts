/*
 * Describes the settings files and lets a document in only after checking it, whether it comes
 * from a server or a database. The check runs in two steps: first the common shape of a version
 * and a record of data, then the file's own `isValid`. A fetch passes through the same check, so
 * its caller gets either a fitting document or an error.
 */
import { isRecord } from 'src/core/validation/is-record'
import { Environment } from 'src/core/environment/environment'
import { Language } from 'src/core/language/languages'
import { within } from 'src/core/plugins/http'
import { anyRecord, having, isFit, number, passing, type Read, text } from 'src/core/validation/readers'
import {
  GENERAL_SETTINGS_DEFAULTS,
  type GeneralSettingsDocument,
  getGeneralSettings,
} from 'src/storage/adapters/general-settings'
import { PublicSettingKey } from './public-settings'
import { like } from './setting-checks'

const TIMEOUT_MS = 15_000

export type LegalDocument = { id: string; url: string }
export type TermsAndPolicies = Partial<Record<Language, { term: LegalDocument; policy: LegalDocument }>>
export type Translations = Partial<Record<Language, Record<string, unknown>>>

export type SettingsDocument<Data = unknown> = { version: number; data: Data }

export type SettingsFile<D extends SettingsDocument> = {
  name: string
  /** Its row in the device's database. */
  key: PublicSettingKey
  /**
   * Runs only after the common shape has passed, so `data` is known to be a record here.
   */
  isValid(document: SettingsDocument<Record<string, unknown>>): boolean
  /** Only the type of its documents. */
  document?: D
}

/** Every member that the app reads has the type of its default. */
function isGeneralSettings(document: SettingsDocument<Record<string, unknown>>): boolean {
  const { attributes } = document.data
  if (!isRecord(attributes) || !isRecord(attributes.general_settings)) return false
  const settings = getGeneralSettings(document as GeneralSettingsDocument)
  const { id: _, ...defaults } = GENERAL_SETTINGS_DEFAULTS
  return isFit(like(defaults), settings) && Object.values(settings.usersFields).every(isRecord)
}

/**
 * The address may be relative: `/legal/en.html#terms` can be parsed because it is resolved against
 * the web app's address.
 */
const legalDocument = having<LegalDocument>({
  id: passing(Boolean),
  url: passing(url => URL.canParse(text(url), Environment.webAppUrl)),
})

/**
 * Languages may be missing, but not all of them, and a single bad section fails the whole
 * document. Keys outside `Language` are ignored.
 */
const hasLanguages = (data: Record<string, unknown>, section: Read<unknown>) => {
  const sections = Object.values(Language).flatMap(language => (language in data ? [data[language]] : []))
  return sections.length > 0 && sections.every(value => isFit(section, value))
}

/** Each ships with the app and is replaced by the settings folder's copy when a newer one is announced. */
export const SETTINGS_FILES = {
  generalSettings: {
    name: 'general_settings.json',
    key: PublicSettingKey.GeneralSettings,
    isValid: isGeneralSettings,
  } as SettingsFile<GeneralSettingsDocument>,
  termsAndPolicies: {
    name: 'terms_and_policies.json',
    key: PublicSettingKey.TermsAndPolicies,
    isValid: ({ data }) => hasLanguages(data, having({ term: legalDocument, policy: legalDocument })),
  } as SettingsFile<SettingsDocument<TermsAndPolicies>>,
  translations: {
    name: 'vtranslate.json',
    key: PublicSettingKey.Translations,
    // Single texts aren't checked here. `layOver` and `readLabel` skip the unfit ones when they
    // read them.
    isValid: ({ data }) => hasLanguages(data, anyRecord),
  } as SettingsFile<SettingsDocument<Translations>>,
}

const anyDocument = having<SettingsDocument>({ version: number, data: anyRecord })

/** Takes whatever a server or a database gave for a settings file. Fails unless it is one. */
export function checkSettingsFile<D extends SettingsDocument>(file: SettingsFile<D>, value: unknown): D {
  if (!isFit(anyDocument, value) || !file.isValid(value as SettingsDocument<Record<string, unknown>>)) {
    throw new Error(`${file.name} holds something else`)
  }
  return value as D
}

export async function fetchSettingsFile<D extends SettingsDocument>(file: SettingsFile<D>, url: string): Promise<D> {
  return within(TIMEOUT_MS, async signal => {
    const response = await fetch(url, { signal })
    if (!response.ok) throw new Error(`${file.name}: status ${response.status}`)
    // The body is read inside `within`, so that the time limit covers it too. A page sent with
    // status 200 fails here, as it isn't JSON.
    return checkSettingsFile(file, await response.json())
  })
}
