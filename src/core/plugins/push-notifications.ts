/*
 * Types the push plugin and registers it with Capacitor, which picks the implementation by
 * platform. With a native one, calls cross the bridge; in a browser the loader fetches the web
 * class and its instance answers instead.
 */
import { type PluginListenerHandle, registerPlugin } from '@capacitor/core'

export type PushTokens = {
  token: string | null
  oldToken: string | null
  voipToken: string | null
  oldVoipToken: string | null
}

type TextsByLanguage = Record<string, string>

export type PushNotificationsPlugin = {
  /**
   * Partial, because an implementation may leave fields out: the web one returns no VoIP tokens,
   * so callers have to expect undefined besides null.
   */
  getToken(): Promise<{ success: boolean } & Partial<PushTokens>>
  tokenUpdatedOnBackend(options: { token: string | null; voipToken: string | null }): Promise<void>
  requestPermissions(): Promise<{ receive: string }>
  clearNotifications(): Promise<void>
  updateApiUrl(options: { url: string }): Promise<void>
  updateSocketUrl(options: { url: string }): Promise<void>
  updateDeviceId(options: { deviceId: string }): Promise<void>
  /** What the phone shows while the page doesn't run. */
  updateTranslations(options: {
    incomingCallBody: TextsByLanguage
    missedCallBody: TextsByLanguage
    incomingQmailBody: TextsByLanguage
    cwcRequestBody: TextsByLanguage
  }): Promise<void>
  updateLanguage(options: { language: string }): Promise<void>
  addListener(event: 'callNotificationDestroyed', listener: () => void): Promise<PluginListenerHandle>
}

export const PushNotifications = registerPlugin<PushNotificationsPlugin>('PushNotifications', {
  // Imported on demand, so the fallbacks are loaded only where they are needed.
  web: () => import('./web-fallbacks').then(({ PushNotificationsWeb }) => new PushNotificationsWeb()),
})
