/*
 * Answers plugin calls in a browser in one of four ways: with a fixed result, by doing nothing, by
 * rejecting, or by logging the call. No call changes any state, so their order doesn't matter.
 */
import { WebPlugin } from '@capacitor/core'
import { redact } from '../base/debug'
import type { BackgroundModePlugin } from './background-mode'
import type { FileChunkPlugin } from './file-chunk'
import type { NativeUtilsPlugin } from './native-utils'
import type { PushNotificationsPlugin } from './push-notifications'

// What the phone's own plugins answer in a browser, so that code shared by all platforms can call them.

export class FileChunkWeb extends WebPlugin implements FileChunkPlugin {
  async startServer() {
    console.warn('FileChunk does not work on the browser!')
    // The fields fill the shape that callers expect; `ready: false` is what tells them that no
    // server is running.
    return {
      version: 2,
      platform: 'web',
      baseUrl: 'not-needed',
      authToken: 'not-needed',
      chunkSize: 0,
      encryptionType: 'none',
      ready: false,
    }
  }
}

export class NativeUtilsWeb extends WebPlugin implements NativeUtilsPlugin {
  async downloadFiles() {
    return { results: [], folderName: '' }
  }
  async importCurrentClipboardFile() {
    return { success: false, reason: 'Clipboard file import is supported on Android and iOS only' }
  }
  async deleteClipboardImport() {
    return { success: false, reason: 'Clipboard file cleanup is supported on Android and iOS only' }
  }
  async exitApp() {}
}

export class BackgroundModeWeb extends WebPlugin implements BackgroundModePlugin {
  /**
   * Has to stand above the fields that share it, since fields are initialised in order and they
   * would otherwise hold undefined. As an arrow function it keeps its `this` under each name, and
   * being async it turns the throw into a rejected promise.
   */
  private readonly refuse = async (): Promise<never> => {
    throw this.unimplemented('Not implemented on web.')
  }
  isEnabled = this.refuse
  checkBatteryOptimizations = this.refuse
  requestDisableBatteryOptimizations = this.refuse
  checkNotificationsPermission = this.refuse
  requestNotificationsPermission = this.refuse
  enable = this.refuse
}

/**
 * Builds one logging method per name. The options pass through redact first, because they can
 * carry push tokens, which must not show up in the console.
 */
const write = (name: string) => async (options: object) => console.log(`PushNotifications: ${name}`, redact(options))

export class PushNotificationsWeb extends WebPlugin implements PushNotificationsPlugin {
  async getToken() {
    return { success: true, token: '', oldToken: '' }
  }
  async requestPermissions() {
    return { receive: 'granted' }
  }
  async clearNotifications() {}
  tokenUpdatedOnBackend = write('tokenUpdatedOnBackend')
  updateTranslations = write('updateTranslations')
  updateLanguage = write('updateLanguage')
  updateApiUrl = write('updateApiUrl')
  updateSocketUrl = write('updateSocketUrl')
  updateDeviceId = write('updateDeviceId')
}
