/*
 * Works out the version numbers that the server announces and hands out settings files that carry
 * the same numbers. Fixed defaults and the versions read from the shipped files come first, and
 * whatever was raised at run time overrides them. The files are read anew on each call, so only
 * the raised numbers are state.
 */
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { readTranslationsFile } from '../scripts/translations-file'
import { TEXTS_VERSION } from '../src/texts/version'
import type { Directory } from './contract'

export type AnnouncedVersions = ReturnType<Directory['versions']> & { news: number }

/** The settings folder holds the copies that ship with the app, under the version in force here. */
const SETTINGS_FILES = {
  'general_settings.json': 'gsVersion',
  'terms_and_policies.json': 'tpVersion',
  'vtranslate.json': 'vtVersion',
} as const
type SettingsFile = keyof typeof SETTINGS_FILES

/**
 * The path counts from the parent of this file's folder. Only a missing file gives null; malformed
 * JSON still throws.
 */
const readJson = (path: string) => {
  try {
    return JSON.parse(readFileSync(fileURLToPath(new URL(`../${path}`, import.meta.url)), 'utf8'))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}

export const readShippedSettings = (name: SettingsFile) =>
  name === 'vtranslate.json' ? readTranslationsFile() : readJson(`public/localSettings/${name}`)

/** Versions of the app, the settings files and the news. */
export class Versions {
  private raised: Partial<AnnouncedVersions>

  constructor(raised: Partial<AnnouncedVersions> = {}) {
    this.raised = raised
  }

  get(): AnnouncedVersions {
    const files = Object.entries(SETTINGS_FILES).map(([name, key]) => [
      key,
      // Asked for at every connection, and the texts are large.
      name === 'vtranslate.json' ? TEXTS_VERSION : (readShippedSettings(name as SettingsFile)?.version ?? 1),
    ])
    const { version } = readJson('package.json')
    // Later spreads win: with gsVersion 3 in the file and 7 raised, 7 is announced.
    return { min: '1.0.0', minSilent: '1.0.0', max: version, news: 1, ...Object.fromEntries(files), ...this.raised }
  }

  /** What "c:aui" carries. */
  getAnnouncement(): ReturnType<Directory['versions']> {
    const { news: _, ...announcement } = this.get()
    return announcement
  }

  raise(versions: Partial<AnnouncedVersions>) {
    // Writes into the very object that the constructor was given.
    Object.assign(this.raised, versions)
  }

  getSettingsFile(name: string): { version: number } | null {
    // Own keys only, so neither "toString" nor a path gets as far as reading a file.
    if (!Object.hasOwn(SETTINGS_FILES, name)) return null
    const file = readShippedSettings(name as SettingsFile)
    return file && { ...file, version: this.get()[SETTINGS_FILES[name as SettingsFile]] }
  }
}
