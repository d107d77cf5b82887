/*
 * Starts the background mode if the app is in front, or else waits for that through a listener
 * that acts once. enable then goes step by step: it stops if the mode already runs, asks about
 * battery optimisation and notifications, and starts the mode only if notifications are granted in
 * the end. Errors within enable are logged and do not reach its caller.
 */
import { App } from '@capacitor/app'
import { BackgroundMode } from 'src/core/plugins/background-mode'

/** Keeps the Android app running behind a permanent notification. */
export class BackgroundModeService {
  static async initialize() {
    if ((await App.getState()).isActive) return BackgroundModeService.enable()
    let hasBegun = false
    const listening = App.addListener('appStateChange', ({ isActive }) => {
      // The app is also active again after each of the questions that follow from this.
      if (!isActive || hasBegun) return
      hasBegun = true
      void BackgroundModeService.enable()
      listening.then(({ remove }) => remove()).catch(() => undefined)
    })
    // A failed subscription would otherwise be an unhandled rejection, since the catch above is
    // attached only once the app has become active.
    listening.catch(() => undefined)
  }

  static async enable() {
    try {
      if ((await BackgroundMode.isEnabled()).enabled) return
      await BackgroundModeService.disableBatteryOptimization()
      await BackgroundModeService.getNotificationPermission()
      // Checked anew because getNotificationPermission returns nothing and swallows its errors. A
      // failed battery request, by contrast, does not stop the start.
      if ((await BackgroundMode.checkNotificationsPermission()).notifications !== 'granted') return
      await BackgroundMode.enable({
        title: 'QUORL',
        text: 'QUORL is running in the background',
        disableWebViewOptimization: true,
        color: '457354',
      })
    } catch (error) {
      console.error('Background mode:', error)
    }
  }

  static async disableBatteryOptimization() {
    try {
      if ((await BackgroundMode.checkBatteryOptimizations()).enabled)
        await BackgroundMode.requestDisableBatteryOptimizations()
    } catch (error) {
      console.error('Battery optimisation:', error)
    }
  }

  static async getNotificationPermission() {
    try {
      const { notifications } = await BackgroundMode.checkNotificationsPermission()
      if (notifications !== 'granted') await BackgroundMode.requestNotificationsPermission()
    } catch (error) {
      console.error('Notification permission:', error)
    }
  }
}
