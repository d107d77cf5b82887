/*
 * Checks where pasted, dropped and copied content ends up when the text, the caret or even the
 * message changes before it is ready. An EditorStore works on a test field with a draft of two
 * paragraphs, Take 5 and Bye, over a map that serves as file storage. Several tests start an
 * insertion without waiting, change something, let the data arrive and compare the draft through
 * read. Errors are collected by report, which listens to the local error events; afterEach ends
 * that and empties the storage and the outbox.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { COMPOSER_MIME } from 'src/core/html/clipboard-html'
import { LocalEvents, LocalEventType } from 'src/core/base/local-events'
import { MediaService } from 'src/storage/media-service'
import type { OutgoingQmail } from 'src/stores/communication/outbox'
import { parseHtml } from 'src/stores/editor/draft-html'
import type { FileInput } from 'src/stores/editor/file-input'
import { insertCopy } from 'src/stores/editor/insert-text'
import { EditorStore } from 'src/stores/editor/editor-store'
import { createTestField } from 'src/stores/editor/test-field'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { attachDropped, insertData } from './insert-data'

/** Of a copy of series. */
const copied = vi.hoisted(() => ({ series: ['1.2.3'] }))
// All series share the id ct and the paragraph as their place, and differ only in url. The list is
// read at each call, so a test can change it beforehand.
vi.mock('src/stores/editor/copied-text', () => ({
  readCopiedText: async () => {
    const element = document.createElement('p')
    return { element, files: copied.series.map(url => ({ id: 'ct', url, name: 'ct', place: element })), cards: [] }
  },
}))

const stored = new Map<string, Blob>()
const files = {
  writeEditorFileChunk: async (name: string, blob: Blob) => (stored.set(name, blob), ''),
  getEditorFile: async (name: string) => stored.get(name),
  getEditorFileHash: (name: string) => `hash of ${name}`,
  getEditorFileUrl: async (name: string) => (stored.has(name) ? `blob:${name}` : undefined),
  getEditorFileNames: async () => [...stored.keys()],
  deleteEditorFile: async (name: string) => void stored.delete(name),
}
/**
 * Tests put unsent messages into this same object, which the session holds, so the store sees them
 * without being built anew.
 */
const communicationStore = { oIsInitialized: true, cUnsentQmails: [] as Partial<OutgoingQmail>[] }
const session = {
  db: { files, File: { read: { single: async () => null } } },
  userSettingsStore: { oGenerateThumb: false, oAskGeneratePreview: false },
  communicationStore,
}
const root = { settingsStore: { oGeneralSettings: { maxCharactersCount: 1000 } } } as unknown
const report = vi.fn()

let editor: EditorStore
beforeEach(() => {
  LocalEvents.subscribe({ type: LocalEventType.Error, callback: report })
  editor = new EditorStore(root as RootStore, session as unknown as SessionStore)
  editor.restore('<p>Take 5</p><p>Bye</p>', new Map())
  editor.setEditor(createTestField())
})
afterEach(() => {
  LocalEvents.unsubscribe({ type: LocalEventType.Error, callback: report })
  editor.oEditor?.close()
  editor.destroy()
  stored.clear()
  communicationStore.cUnsentQmails = []
  vi.resetAllMocks()
})

/** A folder with one file, whose list comes when the disc has been read. */
function dropDisc() {
  let tell = () => {}
  const file = new File(['words'], 'letter.txt', { type: 'text/plain' })
  const entry = { isFile: true, fullPath: '/Disc/letter.txt', file: (done: (file: File) => void) => done(file) }
  // The first call gets no answer until tell is called. tell then hands over the one entry and
  // leaves an empty list for the next call, which is how a directory reader says that it has
  // reached the end.
  const readEntries = (done: (entries: object[]) => void) => {
    tell = () => {
      readEntries.next = []
      done([entry])
    }
    if (readEntries.next) done(readEntries.next)
  }
  readEntries.next = null as object[] | null
  const folder = { name: 'Disc', isDirectory: true, fullPath: '/Disc', createReader: () => ({ readEntries }) }
  const data = { files: [], items: [{ kind: 'file', webkitGetAsEntry: () => folder }] }
  const attached = attachDropped(editor, data as unknown as DataTransfer)
  return () => {
    tell()
    return attached
  }
}

/**
 * Shows the draft as the store has it, not the field: a tile becomes its name in brackets and a
 * no-break space a plain one, as in Take 5 [letter.txt] Bye.
 */
function read() {
  const body = parseHtml(editor.oContent)
  for (const tile of body.querySelectorAll<HTMLElement>('[data-url]')) tile.replaceWith(`[${tile.dataset.name}]`)
  return body.textContent.replaceAll('\u00A0', ' ').trim()
}

test('what is dropped belongs to its message from then on, and goes into no later one', async () => {
  const finish = dropDisc()
  expect(editor.cHasLoadingTasks).toBe(true)
  // The folder is still being listed, so its files find their message gone: addRead reports them
  // instead of adding them.
  editor.restore('<p>For somebody else</p>', new Map())
  await finish()
  expect([read(), editor.cHasLoadingTasks]).toEqual(['For somebody else', false])
  expect(report.mock.calls[0][0]).toMatchObject({
    payload: { error: { message: 'flash.errors.message_gone', options: { names: 'Disc' } } },
  })
})

test('a file that is ready while somebody writes on tears nothing apart', async () => {
  const field = editor.oEditor!
  const text = field.body.querySelector('p')!.firstChild as Text
  const caret = document.createRange()
  caret.setStart(text, 6)
  field.setRange(caret)
  const adding = editor._editorFilesStore.addFiles([{ blob: new Blob(['words']), name: 'letter.txt' }])
  text.appendData('0 mg')
  const typed = document.createRange()
  // Offset 7 lies between 50 and mg. Inserting here would part the dose from its unit, and at the
  // old offset 6 it would split 50 into 5 and 0, so the tile has to go behind the whole line.
  typed.setStart(text, 7)
  field.setRange(typed)
  await adding
  expect(read()).toBe('Take 50 mg [letter.txt] Bye')
})

test('a file that is ready when a text is selected replaces none of it', async () => {
  const field = editor.oEditor!
  const caret = document.createRange()
  caret.setStart(field.body.querySelector('p')!.firstChild!, 0)
  field.setRange(caret)
  const adding = editor._editorFilesStore.addFiles([{ blob: new Blob(['words']), name: 'letter.txt' }])
  // The selection now covers both paragraphs, and inserting at it would replace them.
  const all = document.createRange()
  all.selectNodeContents(field.body)
  field.setRange(all)
  await adding
  expect(read()).toBe('Take 5 [letter.txt] Bye')
})

test('files that come one after the other, also from two drops, stand together, and the caret behind them', () => {
  const field = editor.oEditor!
  const caret = document.createRange()
  caret.setStart(field.body.querySelector('p')!.firstChild!, 5)
  field.setRange(caret)
  const files = editor._editorFilesStore
  // Both places are kept at the same caret, between Take and 5. The photo comes first, so the
  // disc's files line up behind it although their place was kept earlier.
  const [disc, photo] = [files.keepPlace(), files.keepPlace()]
  for (const [insert, name] of [
    [photo, 'photo'],
    [disc, 'series'],
    [disc, 'report'],
  ] as const)
    insert([
      { url: `blob:${name}`, file: { id: name, name, size: 5, mimeType: 'text/plain', hash: name, thumb: null } },
    ])
  field.insertHtml('and ')
  // insertHtml goes straight to the field, while read looks at the store's content.
  editor.updateContent()
  expect(read()).toMatch(/^Take \[photo\] \[series\] \[report\] and 5/)
})

test('a dose in a pasted text is read as it will be sent', async () => {
  // U+202E turns the direction of what follows, so 52 would be seen as 25.
  const getData = (type: string) => (type === 'text/plain' ? '\u202e52 mg' : '')
  const data = { types: ['text/plain'], files: [], items: [], getData }
  await insertData(editor, data as unknown as DataTransfer)
  expect(read()).toContain('52 mg')
  expect(read()).not.toContain('\u202e')
})

test('a file is copied from a message that has been sent, but is not stored yet', async () => {
  const file = { id: 'scan', name: 'scan.txt', size: 5, mimeType: 'text/plain', hash: 'hash', thumb: null }
  stored.set('scan', new Blob(['words']))
  // takeOver can find the url in the map of this message in the outbox, and the spy below reads
  // the blob from stored.
  communicationStore.cUnsentQmails = [{ urlToFileInput: new Map([['blob:scan', file]]) }]
  vi.spyOn(MediaService, 'getBlobFromUrl').mockImplementation(
    async url => stored.get(url.slice('blob:'.length)) ?? null,
  )
  const { takeOver } = editor._editorFilesStore
  const taken = await takeOver({ id: 'scan', url: 'blob:scan', name: 'scan.txt' })
  expect(taken?.file).toMatchObject({ name: 'scan.txt', size: 5 })
  expect(taken?.file.id).not.toBe('scan') // that one is deleted once its message is stored
  expect(await takeOver({ id: 'gone', url: 'blob:gone', name: 'gone.txt' })).toBeNull()
})

// A copied picture doesn't tell its name.
test.each([
  ['scan.txt', { message: 'flash.errors.file_gone', options: { name: 'scan.txt' } }],
  ['', { message: 'flash.errors.path_gone' }],
])('a copied file “%s” that is gone is told of by its name, if it has one', async (name, notice) => {
  // No url is given and nothing is stored under the id, so there is nothing to copy from; the
  // comparison below also proves that just one notice is sent.
  expect(await editor._editorFilesStore.takeOver({ id: 'gone', name })).toBeNull()
  expect(report.mock.calls.map(([{ payload }]) => payload.error)).toEqual([notice])
})

test('copied series stand together where they were pasted, though somebody goes on writing elsewhere', async () => {
  copied.series = ['1.2.3', '1.2.4']
  // copied is shared by the tests here and not touched by resetAllMocks.
  onTestFinished(() => void (copied.series = ['1.2.3']))
  const series = { id: 'ct', name: 'ct', size: 5, mimeType: 'text/plain', hash: 'hash', thumb: null, dicomMetadata: {} }
  stored.set('ct', new Blob(['words']))
  communicationStore.cUnsentQmails = [
    { urlToFileInput: new Map(copied.series.map(url => [url, series as unknown as FileInput])) },
  ]
  let finish = (_blob: Blob) => {}
  // Both series wait for this same promise, so one call of finish lets both go on.
  const reading = vi.spyOn(MediaService, 'getBlobFromUrl').mockReturnValue(new Promise(resolve => (finish = resolve)))
  const [first, second] = Array.from(editor.oEditor!.body.querySelectorAll('p'), line => line.firstChild as Text)
  const putCaret = (text: Text) => {
    const caret = document.createRange()
    caret.setStart(text, text.length)
    editor.oEditor!.setRange(caret)
  }
  putCaret(first)
  const getData = (type: string) => (type === COMPOSER_MIME ? 'a copy' : '')
  const data = { types: [COMPOSER_MIME], files: [], items: [], getData }
  // insertData keeps the caret and the place for files before it first waits, so both still point
  // behind Take 5 when the typing below moves the caret.
  const pasting = insertData(editor, data as unknown as DataTransfer)
  second.appendData(', Anna')
  putCaret(second)
  await vi.waitUntil(() => reading.mock.calls.length)
  finish(new Blob(['words']))
  await pasting
  expect(read()).toMatch(/^Take 5 \[ct.*\] \[ct.*\] Bye, Anna$/)
})

test('a copied series that is ready when its message has gone lands in no later one', async () => {
  const series = { id: 'ct', name: 'ct', size: 5, mimeType: 'text/plain', hash: 'hash', thumb: null, dicomMetadata: {} }
  stored.set('ct', new Blob(['words']))
  communicationStore.cUnsentQmails = [{ urlToFileInput: new Map([['1.2.3', series as unknown as FileInput]]) }]
  let finish = (_blob: Blob) => {}
  const reading = vi.spyOn(MediaService, 'getBlobFromUrl').mockReturnValue(new Promise(resolve => (finish = resolve)))
  const pasting = insertCopy(editor, '')
  // The message may change only once the reading is under way; otherwise the case of a late blob
  // would not be met.
  await vi.waitUntil(() => reading.mock.calls.length)
  editor.restore('<p>For somebody else</p>', new Map())
  finish(new Blob(['words']))
  await pasting
  expect(read()).toBe('For somebody else')
  expect(report.mock.calls[0][0]).toMatchObject({
    payload: { error: { message: 'flash.errors.message_gone', options: { names: 'ct' } } },
  })
})
