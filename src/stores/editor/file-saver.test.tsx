/*
 * Runs `FileSaver` against a made-up session whose writes stay open until the test ends them, so
 * that progress and failure can be seen midway. `setUp` gives the saver, its file storage and the
 * open writes by id. A test starts a save, waits until its write is in that map, then reports with
 * `tell` and finishes with `end`, where an empty string means success and any other text is the
 * error. Sizes and digests are made up, so no large content is needed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'
import type { OnProgress } from 'src/storage/files-api'
import { fetchRange } from 'src/storage/media/addresses'
import { mergeSha256Hashes } from 'src/storage/media/digests'
import type { SessionStore } from '../session/session-store'
import { FileSaver } from './file-saver'

vi.mock('src/storage/media/addresses', async importOriginal => ({
  ...(await importOriginal<object>()),
  fetchRange: vi.fn(),
}))
vi.mock('src/storage/media/digests', async importOriginal => ({
  ...(await importOriginal<object>()),
  // Made from the size alone, so a test can work out the hash it expects. `mergeSha256Hashes`
  // stays the real one.
  getSha256FromBlob: async (piece: Blob) => `digest of ${piece.size}`,
}))

const WISH = { hasPicture: false, keepsSize: true }

/** Of any size, without its bytes. */
const makeFile = (name: string, size: number) => {
  // An own `size` hides the getter of `Blob`, so a file can exceed `FILE_CHUNK_SIZE` while it
  // holds one byte.
  const blob = Object.defineProperty(new Blob(['x']), 'size', { value: size })
  return { blob, name, mimeType: 'application/x-data' }
}

/** Files are written as far as the test says. */
function setUp(dir: string | null = null) {
  const writes = new Map<string, { tell?: OnProgress; end: (error: string) => void }>()
  const files = {
    // Stays pending until the test calls `end`; the id is the key, so saves that run together need
    // different ones.
    writeEditorFileChunk: (id: string, _: Blob, __: boolean, tell?: OnProgress) =>
      new Promise<string>(end => writes.set(id, { tell, end })),
    getEditorFile: async () => null,
    getEditorFileHash: () => 'hash',
    getEditorFileUrl: async (id: string) => `blob:${id}`,
    deleteEditorFile: vi.fn(async () => undefined),
    getFilePath: async (dir: string, hash: string) => `/stored/${dir}/${hash}`,
    getExpectedFilePath: async (_: string, hash: string) => `/later/${hash}`,
  }
  const session = { db: { files, File: { read: { dirByHash: async () => dir } } }, userSettingsStore: {} }
  const saver = new FileSaver(session as unknown as SessionStore)
  return { saver, files, writes }
}

// Otherwise the spies on `console.error` and `Environment.isWeb` would reach into later tests.
afterEach(() => vi.restoreAllMocks())

test('of several large files one after the other tells how far it is, small ones tell nothing', async () => {
  const { saver, writes } = setUp()
  const save = (id: string, size: number) => saver.save({ ...makeFile(`${id}.zip`, size), id }, WISH)
  const saved = [
    save('small', FILE_CHUNK_SIZE),
    save('first', 2 * FILE_CHUNK_SIZE),
    save('second', FILE_CHUNK_SIZE + 1),
  ]
  // The saver awaits other work before it writes, so the map is still empty right after the calls.
  await vi.waitFor(() => expect(writes.size).toBe(3))
  // `small` is exactly one chunk and thus not large. `first` takes the display with its report of
  // 0, and `second` is ignored as long as another id is shown.
  expect(saver.oFileWriteProgress).toMatchObject({ name: 'first.zip', progress: 0 })
  writes.get('second')!.tell!(1000)
  writes.get('first')!.tell!(FILE_CHUNK_SIZE)
  expect(saver.oFileWriteProgress).toMatchObject({ name: 'first.zip', progress: 50 })
  writes.get('first')!.end('')
  // The display is freed only when this save has finished; a report of `second` before that would
  // be dropped.
  await saved[1]
  // All but one byte: the share is rounded, so this already counts as 100.
  writes.get('second')!.tell!(FILE_CHUNK_SIZE)
  expect(saver.oFileWriteProgress).toMatchObject({ name: 'second.zip', progress: 100 })
  writes.get('second')!.end('')
  writes.get('small')!.end('')
  // Results follow the order of the calls, although `small` ended last.
  expect((await Promise.all(saved)).map(file => file?.file.name)).toEqual(['small.zip', 'first.zip', 'second.zip'])
  expect(saver.oFileWriteProgress).toBeNull()
})

test('what breaks off leaves no trace', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { saver, files, writes } = setUp()
  const saving = saver.save({ ...makeFile('scan.zip', 2 * FILE_CHUNK_SIZE), id: 'scan' }, WISH)
  await vi.waitFor(() => expect(writes.size).toBe(1))
  // `save` throws this text as an error, and `keep` catches it, removes what was stored and
  // answers null.
  writes.get('scan')!.end('No space left')
  expect(await saving).toBeNull()
  expect([saver.oFileWriteProgress, saver.isSaving('scan')]).toEqual([null, false])
  expect(files.deleteEditorFile).toHaveBeenCalledWith('scan')
})

// `dir` is the folder in which the content is already stored; with null the saver falls back to
// `getExpectedFilePath`.
test.each([
  ['a browser', true, null, undefined],
  ['an app that has the content', false, '2026-12-30', '/stored/2026-12-30/hash'],
  ['an app that has it when the message is sent', false, null, '/later/hash'],
])('where other programs find a file: in %s', async (_, isWeb, dir, path) => {
  vi.spyOn(Environment, 'isWeb', 'get').mockReturnValue(isWeb)
  const { saver, writes } = setUp(dir)
  const saving = saver.save({ ...makeFile('scan.zip', 1), id: 'scan' }, WISH)
  await vi.waitFor(() => expect(writes.size).toBe(1))
  writes.get('scan')!.end('')
  expect((await saving)?.file.expectedFilePath).toBe(path)
})

test('a large file of the device is copied piece by piece, and not at all when a piece is missing', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { saver, files } = setUp()
  // Ends each write at once, so nothing has to be finished through `writes` here.
  const write = vi.spyOn(files, 'writeEditorFileChunk').mockResolvedValue('')
  // Two full pieces and a rest of 5 bytes, which makes three reads.
  const size = 2 * FILE_CHUNK_SIZE + 5
  const file = { url: '/film', size, name: 'film.bin', mimeType: 'application/x-data' }
  const read = vi.mocked(fetchRange)
  read.mockImplementation(async (_, __, length) => makeFile('', length).blob)
  const saved = await saver.saveFromDevice(file, WISH)
  expect(read.mock.calls.map(([, offset, length]) => [offset, length])).toEqual([
    [0, FILE_CHUNK_SIZE],
    [FILE_CHUNK_SIZE, FILE_CHUNK_SIZE],
    [2 * FILE_CHUNK_SIZE, 5],
  ])
  expect(write.mock.calls.map(([, , isFirst]) => isFirst)).toEqual([true, false, false])
  const digests = [FILE_CHUNK_SIZE, FILE_CHUNK_SIZE, 5].map(length => `digest of ${length}`)
  expect(saved?.file).toMatchObject({ size, name: 'film.bin', hash: await mergeSha256Hashes(digests) })

  // These two answers come before the lasting one above: the first piece arrives, the second is
  // missing.
  read.mockResolvedValueOnce(makeFile('', FILE_CHUNK_SIZE).blob).mockResolvedValueOnce(null)
  expect(await saver.saveFromDevice(file, WISH)).toBeNull()
  expect(files.deleteEditorFile).toHaveBeenCalledTimes(2) // the picture too
})
