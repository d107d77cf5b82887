/*
 * Runs a real HugeRTE field together with an EditorStore and checks what undo and redo do while
 * files are still arriving. Before each test, a new editor is opened, the store gets a draft of
 * one paragraph and is then handed the field; file storage consists of stubs that answer at once.
 * The later tests start adding files without waiting, so that undoing or deleting falls between
 * two arrivals. What counts is the text or the names of the tiles left in the body.
 */
import type { Editor } from 'hugerte'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EditorStore } from 'src/stores/editor/editor-store'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'

/** HugeRTE looks at it when it is loaded, and the test's page has none. */
vi.hoisted(() => Object.defineProperty(document, 'compatMode', { value: 'CSS1Compat', configurable: true }))

import { hugerte } from './component'
import { toField } from './create-field'

const files = {
  writeEditorFileChunk: async () => '',
  getEditorFile: async () => new Blob(),
  getEditorFileHash: (name: string) => `hash of ${name}`,
  getEditorFileUrl: async (name: string) => `blob:${name}`,
  getEditorFileNames: async () => [],
}
const session = {
  db: { files },
  userSettingsStore: {},
  communicationStore: { oIsInitialized: true, cUnsentQmails: [] },
}

let store: EditorStore
let editor: Editor
const openEditor = async () => {
  const options = { inline: true, skin: false, content_css: false, menubar: false, toolbar: false } as const
  const target = document.body.appendChild(document.createElement('div'))
  // The test's page can't clean markup.
  const [opened] = await hugerte.init({ ...options, target, xss_sanitization: false })
  return opened
}
beforeEach(async () => {
  editor = await openEditor()
  store = new EditorStore({} as RootStore, session as unknown as SessionStore)
  store.restore('<p>Findings</p>', new Map())
  store.setEditor(toField(editor))
})
afterEach(() => {
  store.destroy()
  editor.remove()
})

test('files that come while somebody writes are still there when that is undone and done again', async () => {
  const field = store.oEditor!
  const add = (text: string) => {
    field.body.querySelector('p')!.append(text)
    field.fit()
  }
  await field.together(async () => {
    field.change(() => add(' [first]'))
    // Appending text fires no input event by itself. From this one on, watchUndoing takes the work
    // as written and lets undo levels through.
    editor.dispatch('input')
    add(' today')
    editor.undoManager.add() // somebody pauses
    add(' [second]')
    // Before an undo, watchUndoing notes the present state, so just [second] goes, and the redo
    // brings it back.
    editor.execCommand('Undo')
    editor.execCommand('Redo')
    expect(field.body.textContent).toBe('Findings [first] today [second]')
  })
  for (let i = 0; i < 3; i++) editor.execCommand('Undo')
  expect(field.body.textContent).toBe('Findings')
})

const names = Array.from({ length: 12 }, (_, i) => `${i}.txt`)
const readNames = () =>
  Array.from(store.oEditor!.body.querySelectorAll<HTMLElement>('[data-url]'), ({ dataset }) => dataset.name)
/**
 * Looks only when the body changes: it has to be set up before the tile goes in, or it waits for
 * the next change.
 */
const whenShown = (name: string) =>
  new Promise<void>(resolve => {
    const observer = new MutationObserver(() => {
      if (!readNames().includes(name)) return
      observer.disconnect()
      resolve()
    })
    observer.observe(store.oEditor!.body, { childList: true, subtree: true })
  })
const addFiles = () => store._editorFilesStore.addFiles(names.map(name => ({ name, blob: new Blob([name]) })))
const deleteFiles = () => {
  for (const tile of store.oEditor!.body.querySelectorAll('[data-url]')) tile.remove()
}

// The last value is the first file expected to stay: 0 when an undo took tiles out, since they
// come again, and 5 when 0.txt to 4.txt had been deleted.
test.each([
  ['undoes something while files are coming loses none of them', () => editor.execCommand('Undo'), 0],
  ['deletes files while others are coming does not get them back, nor by undoing something later', deleteFiles, 5],
  [
    'deletes files and takes back a letter while others are coming does not get them back',
    () => {
      deleteFiles()
      editor.undoManager.add()
      store.oEditor!.body.append('x')
      editor.undoManager.add()
      editor.execCommand('Undo')
    },
    5,
  ],
])('who %s', async (_, remove, first) => {
  const adding = addFiles()
  await whenShown('0.txt')
  remove()
  expect(readNames()).toEqual([])
  await whenShown('5.txt')
  editor.execCommand('Undo')
  await adding
  expect(readNames()).toEqual(names.slice(first))
})

test('who deletes files does not get them back when the field is built anew while others are coming', async () => {
  await addFiles()
  // Raises undone, which all fields share, so the second batch starts with a count that is already
  // above zero.
  editor.execCommand('Undo')
  const other = await openEditor()
  const adding = addFiles()
  await whenShown('0.txt')
  deleteFiles()
  store.setEditor(null)
  store.setEditor(toField(other))
  await adding
  expect(readNames()).toEqual(names.slice(5))
  // afterEach removes just the editor from beforeEach.
  other.remove()
})
