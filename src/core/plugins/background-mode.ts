import { registerPlugin } from '@capacitor/core'

/** Keeps the Android app running in the background, announced by a notification. */
export type BackgroundModePlugin = {
  isEnabled(): Promise<{ enabled: boolean }>
  /** True while the system still saves battery at the app's expense. */
  checkBatteryOptimizations(): Promise<{ enabled: boolean }>
  requestDisableBatteryOptimizations(): Promise<void>
  checkNotificationsPermission(): Promise<{ notifications: string }>
  requestNotificationsPermission(): Promise<unknown>
  enable(options: { title: string; text: string; disableWebViewOptimization: boolean; color: string }): Promise<void>
}

export const BackgroundMode = registerPlugin<BackgroundModePlugin>('BackgroundMode', {
  web: () => import('./web-fallbacks').then(({ BackgroundModeWeb }) => new BackgroundModeWeb()),
})
