import { registerPlugin } from '@capacitor/core'
import { StatusBar, Style } from '@capacitor/status-bar'
import { Environment } from 'src/core/environment/environment'

const NavigationBar = registerPlugin<{ setColor(options: { color: string }): Promise<void> }>('NavigationBar')

/** A palette entry such as "140,25%,50%" as "#609f75", which the phones' own bars take. */
export function hslToHex(entry: string): string {
  const [hue, saturation, lightness] = entry.replaceAll('%', '').split(',').map(Number)
  const l = lightness / 100
  const reach = (saturation / 100) * Math.min(l, 1 - l)
  const channel = (offset: number) => {
    const k = (offset + hue / 30) % 12
    const value = l - reach * Math.max(-1, Math.min(k - 3, 9 - k, 1))
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0')
  }
  return `#${channel(0)}${channel(8)}${channel(4)}`
}

/** The bars of a phone app take the colour of the app's header. */
export async function updateBars(entry: string): Promise<void> {
  const color = hslToHex(entry)
  await StatusBar.setStyle({ style: Style.Dark })
  if (!Environment.isAndroidApp) return
  await StatusBar.setBackgroundColor({ color })
  await NavigationBar.setColor({ color })
}
