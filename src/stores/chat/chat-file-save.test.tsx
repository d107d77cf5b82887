/*
 * Tests ChatFileSave against a stubbed session, a mocked desktopApi and faked browser globals, so
 * nothing reaches a disk. BaseStore's messages land in two arrays, which show what the user would
 * have been told. Since a save waits for its questions, several tests start it without await,
 * answer through the store's accept or reject methods, and only then await the end.
 */
import { BaseStore } from 'src/core/base/base-store'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { AttachmentType } from 'src/core/media/file-types'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { FileRecord } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { runOn } from '../settings/test-settings'
import { ChatFileSave } from './chat-file-save'
import type { MessageViewModel } from './message-view-model'

const MIB = 1024 ** 2
/**
 * The tests spy on this very object's files, so the store has to hold it and not a copy.
 */
const session = { userId: 'me', db: { files: { getFileUrl: async () => 'blob:file' } } }
let store: ChatFileSave
let errors: string[]
let notices: string[]

beforeEach(() => {
  store = new ChatFileSave({} as RootStore, session as unknown as SessionStore)
  errors = []
  notices = []
  // Only the message key is recorded here; a test that cares about the options has to look at the
  // spy itself.
  vi.spyOn(BaseStore, 'emitError').mockImplementation(({ message }) => void errors.push(message))
  vi.spyOn(BaseStore, 'emitInfo').mockImplementation(({ message }) => void notices.push(message))
  vi.spyOn(console, 'error').mockReturnValue()
  runOn('shell', { isDesktopApp: true })
})
afterEach(() => vi.restoreAllMocks())

type File = { id: string; name: string; size?: number; oDir?: string | null; attachmentType?: AttachmentType }
/**
 * A folder in oDir marks a file that has arrived. Left out it becomes 'day', while an explicit
 * null stays null and stands for a file that is not here. The kind defaults to an image, so that
 * no question holds up the save.
 */
const messageWith = (...files: File[]) =>
  ({
    oFilesMap: new Map(
      files.map(({ id, oDir = 'day', ...file }) => [
        id,
        { oDir, data: { id, hash: `hash ${id}`, size: 1, attachmentType: AttachmentType.Image, ...file } },
      ]),
    ),
  }) as unknown as MessageViewModel

describe('all files of a message', () => {
  const prepare = vi.fn()
  const write = vi.fn()
  // Both mocks live as long as this block, so calls and results of the last test must be wiped.
  // The spies are set again because the outer afterEach restores them.
  beforeEach(() => {
    prepare.mockReset().mockResolvedValue({ savePath: '/home', existingFileIds: [] })
    write.mockReset().mockResolvedValue([])
    vi.spyOn(desktopApi.files, 'preSaveAllFiles').mockImplementation(prepare)
    vi.spyOn(desktopApi.files, 'saveAllFiles').mockImplementation(write)
  })
  // Names in the second argument of the first call, the list of files to write.
  const written = () => write.mock.calls[0][1].map(({ name }: { name: string }) => name)

  it('are saved beside each other, also those of one name; names stay inside the folder', async () => {
    await store.saveAllFiles(
      messageWith({ id: '1', name: 'a.pdf' }, { id: '2', name: 'a.pdf' }, { id: '3', name: '../../.bashrc' }),
    )
    // The names are the keys here, so two equal ones would lose a file: the second 'a.pdf' has to
    // become 'a (2).pdf' before this call.
    expect(prepare).toHaveBeenCalledWith({ 'a.pdf': '1', 'a (2).pdf': '2', '_.._.bashrc': '3' })
    expect(written()).toEqual(['a.pdf', 'a (2).pdf', '_.._.bashrc'])
  })

  it('those that exist are written over only when the user says so', async () => {
    // 'unknown' fits no file of the message and must not raise a question. File 3 isn't listed, so
    // it is written unasked, and file 4 has no folder and drops out earlier.
    prepare.mockResolvedValue({ savePath: '/home', existingFileIds: ['1', '2', 'unknown'] })
    const saving = store.saveAllFiles(
      messageWith(
        { id: '1', name: 'a' },
        { id: '2', name: 'b' },
        { id: '3', name: 'c' },
        { id: '4', name: 'd', oDir: null },
      ),
    )
    // The question appears only after preSaveAllFiles has answered, and the one for 'b' only after
    // 'a' is settled, hence the waiting.
    await vi.waitFor(() => expect(store.oOverwriteFile?.name).toBe('a'))
    store.rejectOverwriteFile()
    await vi.waitFor(() => expect(store.oOverwriteFile?.name).toBe('b'))
    store.acceptOverwriteFile()
    await saving
    expect(written()).toEqual(['b', 'c'])
  })

  it('are known to be on their way until the last one is there, or has failed', async () => {
    const counts: number[] = []
    // push returns the new length, 1, which is truthy, so the mock goes on to its rejection after
    // noting the count during the write.
    write.mockImplementation(async () => counts.push(store.oRunningSaves) && Promise.reject(new Error('Gone')))
    await store.saveAllFiles(messageWith({ id: '1', name: 'a' })).catch(() => undefined)
    expect([...counts, store.oRunningSaves]).toEqual([1, 0])
  })

  it('that have not arrived are named, and not counted as saved', async () => {
    const tell = vi.spyOn(BaseStore, 'emitError')
    // At 3 GiB 'a' alone counts as large, so the completed notice is missing because of 'b' and
    // not because of the size.
    const [a, b] = ['a', 'b'].map(name => ({ id: name, name, size: 3 * 1024 * MIB }))
    await store.saveAllFiles(messageWith(a, { ...b, oDir: null }))
    expect(written()).toEqual(['a'])
    expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.files_not_here', options: { names: 'b' } })
    expect(notices).not.toContain('flash.messages.saving_completed')
    await store.saveAllFiles(messageWith({ ...b, oDir: null }))
    // The second save has nothing to write and ends before preSaveAllFiles, yet it reports its
    // absent file: one preparation, two errors.
    expect([prepare.mock.calls.length, tell.mock.calls.length]).toEqual([1, 2])
  })

  it('that fail without being named are told of without a name', async () => {
    // Without a leading 'a: ' the fault can't be matched to a file.
    write.mockResolvedValue(['The folder is busy'])
    await store.saveAllFiles(messageWith({ id: '1', name: 'a' }))
    expect(errors).toEqual(['flash.errors.something_went_wrong'])
  })

  it('of unknown kind are asked about once', async () => {
    const unknown = { attachmentType: AttachmentType.Unknown }
    const saving = store.saveAllFiles(
      messageWith({ id: '1', name: 'a', ...unknown }, { id: '2', name: 'b', ...unknown }),
    )
    // Works without waiting, since the question is put before the first await. Were there one
    // question for each file, the save would never end here.
    store.rejectUnknownFileWarn()
    await saving
    expect([prepare.mock.calls.length, store.oUnknownFileWarnResolver]).toEqual([0, null])
  })

  // The limit of 3 GiB is inclusive: one byte less and nothing is announced. Two faults of the
  // same cause give a single error, although 'b' belongs to no file of this message.
  it.each([
    [3 * 1024 * MIB, [], ['flash.messages.saving_file_could_take_time', 'flash.messages.saving_completed']],
    [3 * 1024 * MIB, ['a: ENOSPC', 'b: ENOSPC'], ['flash.messages.saving_file_could_take_time']],
    [3 * 1024 * MIB - 1, [], []],
  ])('%i bytes with the faults %j are announced by %j', async (size, faults, expected) => {
    write.mockResolvedValue(faults)
    await store.saveAllFiles(messageWith({ id: '1', name: 'a', size }))
    expect([notices, errors]).toEqual([expected, faults.length ? ['flash.errors.disk_full'] : []])
  })
})

describe('a program that calls itself a document', () => {
  // The kind says PDF, so only the name can raise the question, in spite of its capitals and the
  // dot and space at its end.
  const program = { id: '1', name: 'Befund.pdf.EXE. ', attachmentType: AttachmentType.PDF }

  it.each([
    ['alone', () => store.saveFile(program as FileRecord)],
    ['with others', () => store.saveAllFiles(messageWith({ id: '2', name: 'a.pdf' }, program))],
  ])('is asked about, %s', async (_, save) => {
    const getUrl = vi.spyOn(session.db.files, 'getFileUrl')
    const prepare = vi.spyOn(desktopApi.files, 'preSaveAllFiles').mockResolvedValue(null as never)
    const saving = save()
    expect(store.oUnknownFileWarnResolver).not.toBeNull()
    store.rejectUnknownFileWarn()
    await saving
    // After a refusal neither path may go as far as asking for a URL or a folder.
    expect([getUrl.mock.calls, prepare.mock.calls]).toEqual([[], []])
  })
})

it('a file that is gone is not saved without a word', async () => {
  vi.spyOn(session.db.files, 'getFileUrl').mockResolvedValue('')
  await store.saveFile({ name: 'a.pdf', attachmentType: AttachmentType.Image } as FileRecord)
  expect(errors).toEqual(['flash.errors.file_not_saved'])
})

describe('one file on the desktop', () => {
  /** What has been written, and how it ended. */
  function chooseTarget(fail = false) {
    const target = { size: 0, end: '' }
    const writable = new WritableStream<Uint8Array>({
      write(chunk) {
        if (fail) throw new Error('disk full')
        target.size += chunk.byteLength
      },
      close: () => void (target.end = 'kept'),
      abort: () => void (target.end = 'dropped'),
    })
    vi.stubGlobal('showSaveFilePicker', async () => ({ name: 'chosen.zip', createWritable: async () => writable }))
    return target
  }
  // Each pull hands out one chunk of the next size and takes it off the list; when the list is
  // used up, the body ends.
  const serve = (chunks: number[]) =>
    vi.stubGlobal('fetch', async () => ({
      ok: true,
      body: new ReadableStream({
        pull(controller) {
          const size = chunks.shift()
          if (size) controller.enqueue(new Uint8Array(size))
          else controller.close()
        },
      }),
    }))
  // Stubbed globals are not undone by restoreAllMocks.
  afterEach(() => vi.unstubAllGlobals())

  it('shows how far a large one is', async () => {
    const target = chooseTarget()
    serve(Array.from({ length: 5 }, () => 50 * MIB))
    const shown: number[] = []
    vi.spyOn(store, 'setFileSaveProgress').mockImplementation(value => {
      if (value) shown.push(value.percentage)
    })
    await store.saveFileDesktop({ name: 'a.zip', size: 250 * MIB }, 'blob:file')
    // Chunks of 50 MiB cross a step at 100 and 200 of 250 MiB, which gives 40 and 80. The 0 comes
    // before the first chunk and the 100 from the flush.
    expect(shown).toEqual([0, 40, 80, 100])
    expect(target).toEqual({ size: 250 * MIB, end: 'kept' })
  })

  it('that breaks off leaves nothing behind, and the user knows', async () => {
    const target = chooseTarget(true)
    serve([10])
    await store.saveFileDesktop({ name: 'a.zip', size: 10 }, 'blob:file')
    // A stream whose write has thrown is already errored and need not call its abort handler, so
    // the test only asks that it was never closed.
    expect(target.end).not.toBe('kept')
    expect(errors).toEqual(['flash.errors.disk_full'])
  })

  it('is not missed by somebody who has closed the dialog', async () => {
    vi.stubGlobal('showSaveFilePicker', async () => {
      throw new DOMException('closed', 'AbortError')
    })
    await store.saveFileDesktop({ name: 'a.zip', size: 10 }, 'blob:file')
    expect(errors).toEqual([])
  })
})
