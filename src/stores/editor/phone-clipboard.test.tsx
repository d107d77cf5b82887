/*
 * Checks both halves of pasting a file on a phone: whether the phone is asked at all, and what
 * becomes of its answer. The native plugin is mocked, and the editor is a bare object with the two
 * store methods that the insertion calls.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import { NativeUtils } from 'src/core/plugins/native-utils'
import type { EditorStore } from './editor-store'
import { insertPhoneFile, mayBePhoneFile } from './phone-clipboard'

vi.mock('src/core/plugins/native-utils', () => ({
  NativeUtils: { importCurrentClipboardFile: vi.fn(), deleteClipboardImport: vi.fn(async () => ({ success: true })) },
}))

afterEach(() => {
  vi.restoreAllMocks()
  // The mocked plugin functions live as long as the file. Calls left over from one case would make
  // keepPlace answer 'later' in the next.
  vi.clearAllMocks()
})

const PATH = '/data/import/1'

test.each([
  [{ success: true, filePath: PATH, size: 5, fileName: 'a.jpg', mimeType: 'image/jpeg' }, 'a.jpg', 'image/jpeg'],
  [{ success: true, filePath: PATH, size: 5 }, 'clipboard-file', 'application/octet-stream'],
  [{ success: true, filePath: PATH, size: 0 }, null, null],
  [{ success: false, reason: 'Nothing there' }, null, null],
])('of %j the phone keeps no copy', async (answer, name, mimeType) => {
  vi.spyOn(console, 'info').mockReturnValue()
  vi.mocked(NativeUtils.importCurrentClipboardFile).mockResolvedValue(answer)
  const addFromDevice = vi.fn()
  // Tells whether the place was taken before the phone was asked. It has to be, since the caret
  // can move while the answer is awaited.
  const keepPlace = () =>
    vi.mocked(NativeUtils.importCurrentClipboardFile).mock.calls.length ? 'later' : 'at the press'
  const editor = { _editorFilesStore: { addFromDevice, keepPlace } } as unknown as EditorStore
  expect(await insertPhoneFile(editor)).toBe(name !== null)
  const added = addFromDevice.mock.calls.map(([file, place]) => [
    file.name,
    file.mimeType,
    file.url.includes(PATH),
    place,
  ])
  expect(added).toEqual(name ? [[name, mimeType, true, 'at the press']] : [])
  // The copy goes whenever a path came back, even if nothing was attached: the answer with size 0
  // adds no file but still expects one deletion.
  const deleted = vi.mocked(NativeUtils.deleteClipboardImport).mock.calls.flat()
  expect(deleted).toEqual('filePath' in answer ? [{ filePath: PATH }] : [])
})

test.each([
  ['browser', ['string text/uri-list'], false],
  ['Android', ['string text/content-uri'], true],
  ['Android', ['file image/png'], false],
  ['iPhone', ['file image/png'], true],
  ['iPhone', ['string text/plain'], false],
  ['Android', [], true],
])('on %s %j the phone is asked: %s', (device, given, isAsked) => {
  vi.spyOn(Environment, 'isMobileApp', 'get').mockReturnValue(device !== 'browser')
  vi.spyOn(Environment, 'isIosApp', 'get').mockReturnValue(device === 'iPhone')
  // 'string text/content-uri' becomes kind 'string' and type 'text/content-uri'.
  const items = given.map(item => ({ kind: item.split(' ')[0], type: item.split(' ')[1] }))
  expect(mayBePhoneFile({ items: items as unknown as DataTransferItemList })).toBe(isAsked)
})
