/*
 * Checks what becomes of a recording whose storing fails while somebody may have logged out. The
 * test holds back the write to disk, sets `destroyed` on the session, then lets the write fail and
 * counts the error reports and downloads.
 */
import { expect, test, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { saveDownload } from 'src/storage/save-download'
import type { SessionStore } from '../session/session-store'
import { EditorFilesStore } from './editor-files-store'
import type { EditorStore } from './editor-store'

// True means the download worked, so `insertRecorderFile` returns; false would make it ask whether
// to repeat, and nobody here would answer.
vi.mock(import('src/storage/save-download'), () => ({ saveDownload: vi.fn(async () => true) }))

test.each([
  ['is still here gets it as a download', false, 1],
  ['has logged out meanwhile leaves neither its name nor a copy to the next one', true, 0],
])('who %s: a recording that can not be stored', async (_, hasLeft, expected) => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The mock belongs to the module: without this, the first case's call would count in the second,
  // which expects none.
  vi.mocked(saveDownload).mockClear()
  const tell = vi.spyOn(BaseStore, 'emitError').mockClear().mockReturnValue()
  let end = (_error: string) => {}
  const writing = vi.fn(() => new Promise<string>(resolve => (end = resolve)))
  const files = { writeEditorFileChunk: writing, deleteEditorFile: async () => undefined }
  const session = { destroyed: false, db: { files }, userSettingsStore: {} }
  const editor = {
    addLoadingTask: () => 'recording',
    removeLoadingTask: () => undefined,
    whileLoading: (work: (isOver: () => boolean) => Promise<unknown>) => work(() => false),
    oLoadingTasks: new Set(['recording']),
    updateContent: () => undefined,
    closeMediaRecorder: () => undefined,
    oContent: '',
    _editorDicomStore: { takeImages: async (added: unknown[]) => added },
  }
  const store = new EditorFilesStore(session as unknown as SessionStore, editor as unknown as EditorStore)
  const inserting = store.insertRecorderFile(new Blob(['sound'], { type: 'audio/webm' }), true)
  // Until the write has begun, `end` is still the empty function and calling it would settle
  // nothing.
  await vi.waitFor(() => expect(writing).toHaveBeenCalled())
  session.destroyed = hasLeft
  end('Not stored')
  await inserting
  store.destroy()
  expect([tell.mock.calls.length, vi.mocked(saveDownload).mock.calls.length]).toEqual([expected, expected])
})
