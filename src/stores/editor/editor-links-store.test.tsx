/*
 * Puts HTML and a caret or selection into a test field, opens the link dialog through the store,
 * then checks either the state it reports or what `insertLink` leaves in the field. Field and
 * store are built anew for each test, while the `updatePreview` mock is made once. The editor
 * object passes inserted HTML straight to the field, so assertions read the resulting DOM.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SessionStore } from '../session/session-store'
import { EditorLinksStore } from './editor-links-store'
import type { EditorStore } from './editor-store'
import { createTestField } from './test-field'

const LINK = '<a href="https://old.example/" title="Old">word</a>'
const CARD = '<span class="linkPreviewContainer" data-link-preview-url="https://old.example/"><i>word</i></span>'
/**
 * Title and text hold markup on purpose: they must come out literally. Parsed as HTML, the text
 * would read `New` instead of `<i>New</i>`.
 */
const NEW = { url: 'https://example.org/', title: '<b>', textDisplay: '<i>New</i>' }

const updatePreview = vi.fn()
let field: ReturnType<typeof createTestField>
let store: EditorLinksStore

beforeEach(() => {
  field = createTestField()
  const editor = {
    oEditor: field,
    insertContent: (html: string) => field.insertHtml(html),
    updateContent: () => undefined,
    _editorLinkPreviewStore: { updatePreview },
  }
  store = new EditorLinksStore({} as SessionStore, editor as unknown as EditorStore)
})
afterEach(() => field.close())

/** Opens the dialog with the caret in the word, or with the word selected. */
function ask(html: string, isSelected = false) {
  field.setHtml(html)
  // Finds the first text however deep it lies, so in a card the caret starts inside `<i>` and the
  // store has to climb to the container.
  const texts = document.createTreeWalker(field.body, NodeFilter.SHOW_TEXT)
  const word = texts.nextNode()!
  const range = document.createRange()
  // On a fresh range this moves the end along too, which leaves it collapsed behind the first
  // letter.
  range.setStart(word, 1)
  if (isSelected) range.selectNodeContents(word)
  field.setRange(range)
  store.openInsertLink()
  return store.oShowLinkModal
}

test.each([
  ['word', false, 'CreateLink'],
  ['word', true, 'SelectionToLink'],
  [LINK, false, 'EditLink'],
  [CARD, false, 'EditLinkPreview'],
])('in %s the dialog is for what is there', (html, isSelected, type) => {
  expect(ask(html, isSelected)?.type).toBe(type)
})

test('a link takes another address and title; a new one shows its text as it was typed', () => {
  expect(ask(LINK)).toMatchObject({ url: 'https://old.example/', title: 'Old' })
  store.insertLink(NEW)
  const link = field.body.querySelector('a')!
  expect([link.href, link.title, link.textContent]).toEqual([NEW.url, NEW.title, 'word'])
  ask('word')
  store.insertLink(NEW)
  expect(field.body.querySelector('a')!.textContent).toBe(NEW.textDisplay)
  expect(store.oShowLinkModal).toBe(null)
})

test('a card is changed by whoever makes cards', () => {
  ask(CARD)
  store.insertLink(NEW)
  expect(updatePreview).toHaveBeenCalledWith(field.body.firstElementChild, NEW.url, NEW.title)
})

// A refused address returns before anything is inserted, so the word stays without a link.
test.each(['javascript:alert(1)', 'data:text/html,x', 'blob:https://example.org/1'])('%s is refused', url => {
  ask('word')
  store.insertLink({ ...NEW, url })
  expect(field.body.querySelector('a')).toBe(null)
})
