/*
 * Asks for permission on iOS, clears the notifications now and whenever the app resumes, then
 * hands the API address, the socket address and the device id to the push plugin.
 */
import { App } from '@capacitor/app'
import { BaseStore } from 'src/core/base/base-store'
import { describeException } from 'src/core/failures/describe-exception'
import { Environment } from 'src/core/environment/environment'
import { PushNotifications } from 'src/core/plugins/push-notifications'

/** Tells a phone where its notices come from, while the app sleeps. */
export async function preparePushes(): Promise<void> {
  const fail = (error: Error) => BaseStore.emitError(describeException(error))
  if (Environment.isIosApp) {
    try {
      // Without permission it ends here: no resume listener, and nothing is handed over.
      if ((await PushNotifications.requestPermissions()).receive !== 'granted') return
    } catch (error) {
      return fail(error as Error)
    }
  }
  const clear = () => PushNotifications.clearNotifications().catch((error: Error) => console.error('Push:', error))
  App.addListener('resume', () => void clear()).catch(() => undefined)
  await clear()
  // Each call has its own catch, so one failure is reported without holding back the other two.
  await Promise.all([
    PushNotifications.updateApiUrl({ url: Environment.apiUrl }).catch(fail),
    PushNotifications.updateSocketUrl({ url: Environment.socketUrl }).catch(fail),
    PushNotifications.updateDeviceId({ deviceId: Environment.deviceId }).catch(fail),
  ])
}
