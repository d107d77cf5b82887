/*
 * Runs saveDownload as on a phone, with the native download mocked, and compares its answer with
 * the two things that can go wrong: writing the temporary file, and the result that the phone
 * reports for it.
 */
import { expect, it, vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import type { FilesApi } from './files-api'
import { FilesApiCommon } from './files-api-common'
import { saveDownload } from './save-download'

const downloadFiles = vi.hoisted(() => vi.fn())
vi.mock('src/core/plugins/native-utils', () => ({ NativeUtils: { downloadFiles } }))
vi.mock('./phone-files', () => ({ getFileUri: async (path: string) => `file://${path}`, phoneFiles: {} }))

it.each([
  ['kept', '', [{ success: true }], true],
  ['not kept: the phone has no room for a copy', '', [{ success: false, reason: 'full' }], false],
  ['not kept: the phone has no room at all', 'full', [], false],
])('on a phone, a file is %s', async (_, failure, results, isSaved) => {
  vi.spyOn(Environment, 'isMobileApp', 'get').mockReturnValue(true)
  downloadFiles.mockResolvedValue({ results, folderName: 'Downloads' })
  const write = async () => {
    if (failure) throw new Error(failure)
  }
  // Made without the constructor: the prototype alone satisfies instanceof and lends downloadBlob,
  // which finds just these two members.
  const phone = Object.assign(Object.create(FilesApiCommon.prototype) as FilesApi, {
    ...{ paths: { tempPath: 'temp' }, platform: { write } },
  })
  expect(await saveDownload(phone, 'Ben 09/05/2030.pdf', new Blob(['letter']))).toBe(isSaved)
  // A loop, since a failed write may leave no call to look at; both slashes of the date must be
  // underscores.
  for (const [{ files }] of downloadFiles.mock.calls) expect(files[0].fileName).toBe('Ben 09_05_2030.pdf')
})
