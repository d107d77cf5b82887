import { Environment } from 'src/core/environment/environment'
import { fetchSettingsFile, type SettingsDocument, type SettingsFile } from './settings-files'
import { SettingsStore } from './settings-store'

/** Caches may answer for all who ask for the same edition; what they hold may be older, or no such file. */
export async function fetchEdition<D extends SettingsDocument>(
  file: SettingsFile<D>,
  version: number | null,
): Promise<D> {
  const url = Environment.settingsFolderUrl + file.name
  const cached = version ? await fetchSettingsFile(file, `${url}?v=${version}`).catch(() => null) : null
  return cached && cached.version >= version! ? cached : fetchSettingsFile(file, SettingsStore.getRemotePath(url))
}
