import { Environment } from 'src/core/environment/environment'
import { MediaService } from 'src/storage/media-service'
import type { RootStore } from './root-store'
import { SettingsStore } from './settings/settings-store'

/** The shell gets each number: the icon looks alike for all above nine. */
export async function showUnreadBadge(count: number, { desktopApi, themeStore }: RootStore) {
  const color = (entry: string) => SettingsStore.getFormattedPaletteColor(themeStore.cPalettes[entry])
  const draw = () => MediaService.createIconWithBadge(count, color('danger8'), color('text18'))
  const icon = Environment.platform === 'Mac' ? null : await draw() // there the system draws the number
  await desktopApi?.updateUnreadBadge(count, icon)
}
