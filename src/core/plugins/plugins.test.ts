/*
 * Checks the plugin layer from both sides: what callers get in a browser, where no native plugin
 * exists, and how sendHttp passes a request to the native bridge and reads its answer. Platform
 * and console are replaced by spies inside each test, the bridge by one module mock for both.
 */
import { Capacitor, CapacitorHttp } from '@capacitor/core'
import { afterEach, expect, it, vi } from 'vitest'
import { BackgroundMode } from './background-mode'
import { FileChunk } from './file-chunk'
import { sendHttp } from './http'
import { NativeUtils } from './native-utils'
import { PushNotifications } from './push-notifications'

// Only CapacitorHttp is replaced. The rest of the module is spread in from the original, because
// the plugins under test need the real registerPlugin and WebPlugin.
vi.mock('@capacitor/core', async importOriginal => ({
  ...(await importOriginal<object>()),
  CapacitorHttp: { request: vi.fn() },
}))

afterEach(() => {
  vi.restoreAllMocks()
})

it('a browser gets answers in place of the phone', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const write = vi.spyOn(console, 'log').mockReturnValue()
  expect(await FileChunk.startServer({ key: '', encryption: false, chunkSize: 1 })).toMatchObject({ ready: false })
  expect(warn).toHaveBeenCalledWith('FileChunk does not work on the browser!')
  expect(await NativeUtils.downloadFiles({ files: [] })).toEqual({ results: [], folderName: '' })
  expect(await NativeUtils.importCurrentClipboardFile()).toMatchObject({ success: false })
  expect(await PushNotifications.getToken()).toEqual({ success: true, token: '', oldToken: '' })
  expect(await PushNotifications.requestPermissions()).toEqual({ receive: 'granted' })
  // The token goes through redact before it is logged, so the captured console output must not
  // contain it.
  await PushNotifications.tokenUpdatedOnBackend({ token: 'SECRET', voipToken: null })
  expect(JSON.stringify(write.mock.calls)).not.toContain('SECRET')
  await expect(BackgroundMode.isEnabled()).rejects.toMatchObject({
    message: 'Not implemented on web.',
    code: 'UNIMPLEMENTED',
  })
})

it("a phone sends through the bridge, which may leave the answer's text unread", async () => {
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true)
  const send = vi.mocked(CapacitorHttp.request)
  // A status of 422 still resolves, and the body arrives here as JSON text that sendHttp has to
  // parse.
  send.mockResolvedValueOnce({ status: 422, data: '{"errors":{"message":"m"}}', headers: {}, url: '' })
  const request = { method: 'PUT', url: 'https://x.example/api/a', params: { locale: 'de' }, data: { a: 1 } }
  expect(await sendHttp(request)).toEqual({ status: 422, data: { errors: { message: 'm' } } })
  expect(send.mock.calls[0][0]).toMatchObject({
    method: 'PUT',
    url: 'https://x.example/api/a?locale=de',
    data: { a: 1 },
  })
  // Without any answer there is no status to return, so the bridge's error reaches the caller.
  send.mockRejectedValueOnce(new Error('offline'))
  await expect(sendHttp(request)).rejects.toThrow('offline')
})
