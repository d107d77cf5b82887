/*
 * Checks where `openSources` puts an archive that yields no images, be it damaged or empty: among
 * the sources or among the plain files.
 */
import { BlobWriter, ZipWriter } from '@zip.js/zip.js'
import { afterEach, expect, test, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { ZipService } from 'src/storage/zip-service'
import { openSources } from './image-sources'

// Every file is treated as an archive to open, and any `path` means that it came from a folder.
vi.mock('./image-files', () => ({
  isFromFolder: ({ path }: { path?: string }) => Boolean(path),
  isOpened: async () => true,
}))

afterEach(() => {
  vi.restoreAllMocks()
})

test.each([
  ['which is said', true, ['flash.errors.can_not_open_zip']],
  ['unless nobody can read it: who attaches it says so', false, []],
])('an archive that can not be opened stays as it is, %s', async (_, isReadable, said) => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(ZipService, 'readFromBlob').mockRejectedValue(new Error('No archive'))
  const report = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  const blob = new Blob(['PK'])
  // After a failure `openSources` reads the last byte through `slice`; only if that works does it
  // report the archive itself.
  const arrayBuffer = async () => (isReadable ? new ArrayBuffer(1) : Promise.reject(new Error('Gone')))
  vi.spyOn(blob, 'slice').mockReturnValue({ arrayBuffer } as Blob)
  const { plain } = await openSources([{ name: 'study.zip', blob }], true)
  expect(plain).toEqual([{ name: 'study.zip', blob }])
  expect(report.mock.calls.map(([{ message }]) => message)).toEqual(said)
})

test('an archive without images is none of a folder of images, and can be named among what is left out', async () => {
  // A real archive with no entries, so `openArchive` gives null. Its `path` then sends it to the
  // sources, where `reportLeftOut` can find its name.
  const blob = await new ZipWriter(new BlobWriter()).close()
  const { sources, plain } = await openSources([{ name: 'letters.zip', path: 'disc/letters.zip', blob }], true)
  expect([sources.map(({ path }) => path), plain]).toEqual([['disc/letters.zip'], []])
})
