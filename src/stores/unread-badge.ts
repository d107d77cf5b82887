import { Environment } from 'src/core/environment/environment'
import { MediaService } from 'src/storage/media-service'
import type { RootStore } from './root-store'
import { SettingsStore } from './settings/settings-store'

let shown: string | null = null

/** The icon is 100 KB: the shell gets it where it looks different. All numbers above nine look alike. */
export async function showUnreadBadge(count: number, { desktopApi, themeStore }: RootStore) {
  const color = (entry: string) => SettingsStore.getFormattedPaletteColor(themeStore.cPalettes[entry])
  const draw = () => MediaService.createIconWithBadge(count, color('danger8'), color('text18'))
  const icon = Environment.platform === 'Mac' ? null : await draw() // there the system draws the number
  if (icon && icon === shown) return
  await desktopApi?.updateUnreadBadge(count, icon)
  shown = icon
}
