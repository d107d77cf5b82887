/*
 * Runs a real EditorStore on an in-memory file store and a hand-made session, and checks what
 * becomes of screenshots, replaced images, recordings and copied files, and when a draft may be
 * cleared. The tests start from one draft with the tiles ct.jpg and mr.jpg, and many read it back
 * as text with file names in brackets. The blobs are emptied before each test, but the session
 * object is shared, so a test that changes a setting has to put it back.
 */
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { MediaService } from 'src/storage/media-service'
import type { RootStore } from '../root-store'
import { DraftAddressees } from '../selection/draft-addressees'
import type { SessionStore } from '../session/session-store'
import { BaseStore } from 'src/core/base/base-store'
import { parseHtml } from './draft-html'
import { EditorStore } from './editor-store'
import { createTestField } from './test-field'

/**
 * vi.mock is lifted above the imports, so the function that its factory hands out has to be
 * created just as early.
 */
const saveDownload = vi.hoisted(() => vi.fn<() => Promise<boolean>>())
vi.mock('src/storage/save-download', () => ({ saveDownload }))

const SHOT = new Blob(['shot'], { type: 'text/plain' })
const stored = new Map<string, Blob>()

/** Keeps what it gets; everything is what the content calls itself. */
const files = {
  writeEditorFileChunk: async (name: string, blob: Blob) => {
    stored.set(name, blob)
    return ''
  },
  getEditorFile: async (name: string) => stored.get(name),
  getEditorFileHash: (name: string) => `hash of ${name}`,
  getEditorFileUrl: async (name: string) => `blob:${name}`,
  getEditorFileNames: async () => [...stored.keys()],
  deleteEditorFile: async (name: string) => void stored.delete(name),
  getFileUrl: async (dir: string, hash: string) => `blob:${dir}/${hash}`,
}
const record = { dir: 'day', name: 'image.jpg', type: 'text/plain', thumb: ThumbKind.None }
const session = {
  db: {
    files,
    File: { read: { single: async (id: string) => ({ ...record, id, hash: id }) } },
    uncheckedFiles: { findDir: async () => record.dir },
  },
  userSettingsStore: { oGenerateThumb: false, oAskGeneratePreview: false },
  selectionStore: {},
  viewerStore: { leaveDraft: async () => true },
  communicationStore: { oIsInitialized: true, cUnsentQmails: [] },
}
/**
 * A tile can be found by its id or by its address: makeTile('one', 'ct.jpg') answers to 'one' and
 * to 'blob:ct.jpg'.
 */
const makeTile = (id: string, name: string) =>
  `<span class="fileGridContainer" id="${id}" data-url="blob:${name}" data-file-id="${name}" data-name="${name}"></span>`
const DRAFT = `<p>a${makeTile('one', 'ct.jpg')}b${makeTile('two', 'mr.jpg')}c</p>`

let editor: EditorStore
beforeEach(() => {
  stored.clear()
  editor = new EditorStore({} as RootStore, session as unknown as SessionStore)
  editor.restore(DRAFT, new Map())
})
afterEach(() => {
  // Some tests never set a field. Where there is one, closing it takes its element off the page,
  // so that it doesn't pile up for the next test.
  editor.oEditor?.close()
  editor.destroy()
})

/** The text with the names of its files. */
function read() {
  const body = parseHtml(editor.oContent)
  for (const tile of body.querySelectorAll<HTMLElement>('[data-url]')) tile.replaceWith(`[${tile.dataset.name}]`)
  // New tiles are parted from their neighbours by no-break spaces, which would not equal the plain
  // blanks in the expected texts.
  return body.textContent.replaceAll('\u00A0', ' ')
}

// Where the viewer covers the chat, there is no field.
test.each([true, false])('with a field on the page or without (%s), a picture goes behind its file', async hasField => {
  if (hasField) editor.setEditor(createTestField())
  const { addNewScreenshot, getFileInputById } = editor._editorFilesStore
  const id = await addNewScreenshot('shot-1', 'shot.jpg', SHOT, 'one')
  // 'one' is the id of the first tile, so the picture stands between ct.jpg and the b that
  // followed it.
  expect(read()).toBe('a[ct.jpg] [shot.jpg]b[mr.jpg]c')
  expect(parseHtml(editor.oContent).querySelector<HTMLElement>(`[id="${id}"]`)?.dataset.fileId).toBe('shot-1')
  expect(getFileInputById('shot-1')).toMatchObject({ url: 'blob:shot-1', name: 'shot.jpg', size: SHOT.size })
  // No tile answers to 'gone'. The picture must still land in the text; where exactly is left
  // open.
  await addNewScreenshot('shot-2', 'other.jpg', SHOT, 'gone')
  expect(read()).toContain('[other.jpg]')
})

test('a picture takes the place and the name of another; when that has gone, nothing is left behind', async () => {
  editor.setEditor(createTestField())
  const { replaceImageFile, clearTrash } = editor._editorFilesStore
  const replaced = await replaceImageFile('blob:mr.jpg', 'mr.jpg', SHOT)
  expect(read()).toBe('a[ct.jpg]b[mr.jpg]c')
  // The name stays but the address must be a new one, hence the pattern that refuses blob:mr.
  expect(replaced).toMatchObject({ size: SHOT.size, url: expect.stringMatching(/^blob:(?!mr)/) })
  // This call finds nothing to replace. After clearTrash the store may hold only the blob of the
  // first replacement, so nothing of this one stays behind.
  expect(await replaceImageFile('two', 'mr.jpg', SHOT)).toBeNull()
  await clearTrash()
  expect([...stored.keys()].map(name => `blob:${name}`)).toEqual([replaced!.url])
})

test('a recording that finds no room anywhere is kept until somebody has made some, or throws it away', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  // A text as the answer of a write stands for its failure. With the download refused too, the
  // recording has nowhere to go.
  const write = vi.spyOn(files, 'writeEditorFileChunk').mockResolvedValue('The disk is full')
  const warned: string[] = []
  saveDownload.mockResolvedValue(false)
  vi.spyOn(BaseStore, 'emitWarning').mockImplementation(({ message }) => void warned.push(message))
  const { insertRecorderFile, questions } = editor._editorFilesStore
  const isAsked = () => vi.waitFor(() => expect(questions.oUnsaved).toHaveLength(1))
  // Not awaited here, because the promise stays open until the question is answered and the
  // recording has found a place.
  const inserted = insertRecorderFile(SHOT)
  await isAsked()
  expect(editor.oLoadingTasks.size).toBe(1) // whoever closes the app is asked
  // Asks for another try. Disk and download still fail, so the question comes back; only the try
  // after mockRestore puts the recording into the draft, and without a warning.
  questions.oUnsaved[0].answer(true)
  await isAsked()
  write.mockRestore()
  questions.oUnsaved[0].answer(true)
  await inserted
  expect([read().includes('['), questions.oUnsaved, warned]).toEqual([true, [], []])

  // The other way out: the disk is full but the download works, so nobody is asked and a single
  // warning tells where the recording went.
  vi.spyOn(files, 'writeEditorFileChunk').mockResolvedValue('The disk is full')
  saveDownload.mockResolvedValue(true)
  await insertRecorderFile(SHOT)
  expect(warned).toEqual(['flash.warnings.recording_downloaded'])
})

test('a recording whose message has gone is tried again as a download only, and lands in no later message', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  const write = vi.spyOn(files, 'writeEditorFileChunk').mockResolvedValue('The disk is full')
  vi.spyOn(BaseStore, 'emitWarning').mockReturnValue()
  saveDownload.mockResolvedValue(false)
  const { insertRecorderFile, questions } = editor._editorFilesStore
  const inserted = insertRecorderFile(SHOT)
  await vi.waitFor(() => expect(questions.oUnsaved).toHaveLength(1))
  // Another draft takes over while the question is still open, so the recording no longer has a
  // message to go to.
  editor.restore('<p>For somebody else</p>', new Map())
  // Writing works again from here on. A retry that still aimed at the editor would succeed and
  // show up in the later text.
  write.mockRestore()
  // Forgets the download that failed at first, so the count of 1 below is that of the retry alone.
  saveDownload.mockClear().mockResolvedValue(true)
  questions.oUnsaved[0].answer(true)
  await inserted
  expect([read(), saveDownload.mock.calls.length]).toEqual(['For somebody else', 1])
})

test('a recording is for whom it was begun, whoever is chosen when it ends', async () => {
  const choose = (id: string) => ({ cChoice: { ids: new Set([id]), added: new Set() }, oParticipants: new Map() })
  // Only the properties themselves are observed, and the sets and maps in them stay plain. That is
  // enough, as a new choice replaces them whole.
  const selectionStore = observable(choose('ben'), undefined, { deep: false })
  const others = { chatStore: {}, communicationStore: { setToListWarning: () => undefined } }
  editor.reset()
  const draft = new DraftAddressees({ editorStore: editor, selectionStore, ...others } as unknown as SessionStore)
  onTestFinished(() => draft.destroy())
  // The recording begins here, while ben is chosen.
  runInAction(() => (editor.oActiveMediaRecorderType = AttachmentType.Audio))
  runInAction(() => Object.assign(selectionStore, choose('clara'))) // by the notice of her message
  await editor._editorFilesStore.insertRecorderFile(SHOT)
  // The file is in the text, but it was begun for ben and now clara is chosen, so the draft has to
  // ask whether she is meant.
  expect([read().includes('['), draft.askWhetherMeant()]).toEqual([true, true])
})

test('who is asked about marks in the viewer isn’t asked about a preview, which the viewer may cover', async () => {
  const { userSettingsStore } = session
  userSettingsStore.oAskGeneratePreview = true
  onTestFinished(() => void (userSettingsStore.oAskGeneratePreview = false))
  // SHOT is plain text, so for one call it is passed off as an image, the kind that a preview
  // could be offered for. Nobody in this test would answer such a question.
  vi.spyOn(MediaService, 'getMimeTypeFromBlob').mockResolvedValueOnce('image/png')
  expect(await editor._editorFilesStore.addNewScreenshot('shot', 'shot.png', SHOT, 'one')).not.toBeNull()
})

test.each([
  ['the marks on its images are to stay', async () => false, false],
  [
    'somebody goes on writing while they are asked about marks',
    async () => (editor.insertContent('more'), true),
    false,
  ],
  ['nothing else is said', async () => true, true],
])('a text that may go: %s', async (_, leaveDraft, isCleared) => {
  vi.spyOn(session.viewerStore, 'leaveDraft').mockImplementation(leaveDraft)
  // Not awaited yet: the promise waits for the callback, which is set by the time the call
  // returns.
  const asked = editor.resetWithWarn()
  // The yes alone doesn't clear the text. The viewer can still refuse, and so does anything
  // written while it was asking.
  editor.oResetWarningCb!(true)
  expect([await asked, editor.cIsEmpty]).toEqual([isCleared, isCleared])
})

test('files of one name that are copied from a message together get names of their own', async () => {
  vi.spyOn(MediaService, 'getBlobFromUrl').mockImplementation(async () => SHOT)
  const { takeOver } = editor._editorFilesStore
  const first = await takeOver({ id: 'f1', name: '' })
  // Both files come from the same record and are called image.jpg. The first is handed over so
  // that its name counts as taken, which makes the second image (1).jpg.
  const second = await takeOver({ id: 'f2', name: '' }, [first!])
  expect([first, second].map(saved => saved?.file.name)).toEqual(['image.jpg', 'image (1).jpg'])
})

test('whoever asks anew whether the text may go has an answer; the one before is told no', async () => {
  const first = editor.resetWithWarn()
  // There is one callback for the question, so the second call takes it over. The first caller has
  // to be told no, or it would wait for ever.
  const second = editor.resetWithWarn()
  expect(await first).toBe(false)
  editor.oResetWarningCb!(true)
  expect(await second).toBe(true)
  expect([editor.cIsEmpty, editor.oResetWarningCb]).toEqual([true, null])
})
