/*
 * Checks how links in an editor field become preview cards, how a card turns back into a link and
 * how it takes another address. Each test starts with a new store and field; `write` fills the
 * field and then `oContent`, with `LinkPreviewFetcher.get` answering by a promise that the test
 * supplies. `settle` lets answers come through before the field is read. Where the moment of the
 * answer matters, `createAnswer` leaves it to the test.
 */
import { observable, runInAction } from 'mobx'
import { Environment } from 'src/core/environment/environment'
import { GridLayout, GridSize } from 'src/core/media/file-types'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SessionStore } from '../session/session-store'
import { EditorLinkPreviewStore } from './editor-link-preview-store'
import type { EditorStore } from './editor-store'
import { LinkPreviewFetcher } from './link-preview-fetcher'
import { createTestField } from './test-field'
import type { LinkPreviewData } from './tiles/link-tile'

const URL = 'https://example.org/'
/**
 * The title holds markup on purpose: it has to show up as plain characters, never as a bold
 * element.
 */
const RICH: LinkPreviewData = { url: URL, title: '<b>Nodules</b>', siteName: 'Chest' }

let editor: {
  oContent: string
  oEditor: ReturnType<typeof createTestField>
  _editorLinksStore: { oShowLinkModal: { element: Element } | null }
}
let store: EditorLinkPreviewStore
const settings = { oGenerateLinkPreview: true }

beforeEach(() => {
  // `Environment` is shared and no page is asked in a browser, so this is switched off for each
  // test and back on afterwards.
  Object.assign(Environment, { isWeb: false })
  settings.oGenerateLinkPreview = true
  // Not deep: assigning `oContent` is tracked, while the field and the dialog's element stay the
  // plain objects that the tests compare and change.
  editor = observable(
    {
      oContent: '',
      oEditor: createTestField(),
      _editorLinksStore: { oShowLinkModal: null },
      _editorUiStore: { cGrid: { layout: GridLayout.Square, size: GridSize.Medium } },
      updateContent: () => runInAction(() => (editor.oContent = editor.oEditor.getHtml())),
    },
    undefined,
    { deep: false },
  )
  const session = { userSettingsStore: settings }
  store = new EditorLinkPreviewStore(session as unknown as SessionStore, editor as unknown as EditorStore)
})
afterEach(() => {
  store.destroy()
  editor.oEditor.close()
  vi.restoreAllMocks()
  Object.assign(Environment, { isWeb: true })
})

/** Writes it; the pages that it names answer by the given promise. */
function write(html: string, answer: Promise<LinkPreviewData>) {
  // The spy comes first, since setting `oContent` below can already make the store ask. The field
  // is filled before `oContent`, so that the link stands there by then.
  const ask = vi.spyOn(LinkPreviewFetcher, 'get').mockReturnValue(answer)
  editor.oEditor.setHtml(html)
  runInAction(() => (editor.oContent = html))
  return ask
}
function createAnswer() {
  let resolve!: (preview: LinkPreviewData) => void
  const promise = new Promise<LinkPreviewData>(done => (resolve = done))
  return { promise, resolve }
}
/**
 * A timer runs after all promise callbacks that are already due, so a resolved answer has been
 * worked in by then.
 */
const settle = () => new Promise(resolve => setTimeout(resolve))
const getCard = () => editor.oEditor.body.querySelector<HTMLElement>('.linkPreviewContainer')
const LINK = `<p>See <a href="${URL}">${URL}</a> there</p>`

// With a site name the card's text reads site, title, address: "Chest", "<b>Nodules</b>", the URL.
// A title alone only replaces the link's words, and without either the address stays.
test.each([
  ['tells of itself', RICH, 'See \u00A0Chest<b>Nodules</b>https://example.org/ there'],
  ['has only a title', { url: URL, title: 'Nodules' }, 'See Nodules there'],
  ['does not answer', { url: URL }, `See ${URL} there`],
])('a link to a page that %s', async (_, preview, expected) => {
  write(LINK, Promise.resolve(preview))
  await settle()
  expect(editor.oEditor.body.textContent).toBe(expected)
  expect(editor.oEditor.body.querySelector('b')).toBe(null)
})

// Words that differ from the address are kept: "K 3.5" stands before the card, or remains the
// link's text. "example.org" counts as the address although it lacks the scheme, so the card
// replaces it.
test.each([
  ['becomes a card', RICH, 'K <b>3.5</b>', 'See K 3.5\u00A0Chest<b>Nodules</b>https://example.org/ there'],
  ['stays a link', { url: URL, title: 'Nodules' }, 'K <b>3.5</b>', 'See K 3.5 there'],
  ['shows its address', RICH, 'example.org', 'See \u00A0Chest<b>Nodules</b>https://example.org/ there'],
])('what somebody wrote stays when their link %s', async (_, preview, words, expected) => {
  write(`<p>See <a href="${URL}">${words}</a> there</p>`, Promise.resolve(preview))
  await settle()
  expect(editor.oEditor.body.textContent).toBe(expected)
})

// Functions, because `editor` exists only once `beforeEach` has run. None of them sets `oContent`,
// so the store has to look at the link again when the answer arrives.
test.each<[string, () => void]>([
  ['leads elsewhere', () => editor.oEditor.body.querySelector('a')!.setAttribute('href', 'https://other.example/')],
  ['has gone', () => editor.oEditor.setHtml('<p>New</p>')],
  [
    'is being changed in its dialog',
    () => (editor._editorLinksStore.oShowLinkModal = { element: editor.oEditor.body.querySelector('a')! }),
  ],
  ['is to stay one', () => (settings.oGenerateLinkPreview = false)],
])('an answer that comes when the link %s changes nothing', async (_, change) => {
  const { promise, resolve } = createAnswer()
  write(LINK, promise)
  change()
  resolve(RICH)
  await settle()
  expect(getCard()).toBe(null)
})

test('a link that leads elsewhere becomes the card of its new page', async () => {
  const ask = write(LINK, Promise.resolve({ url: URL }))
  await settle()
  const other = 'https://other.example/'
  ask.mockResolvedValue({ ...RICH, url: other })
  editor.oEditor.body.querySelector('a')!.setAttribute('href', other)
  // Any value different from the last one will do: MobX tells nobody about an assignment that
  // changes nothing.
  runInAction(() => (editor.oContent = 'changed'))
  await settle()
  expect(getCard()?.dataset.linkPreviewUrl).toBe(other)
})

test('in a browser, no page is asked', () => {
  Object.assign(Environment, { isWeb: true })
  expect(write(LINK, Promise.resolve(RICH))).not.toHaveBeenCalled()
})

test.each([
  ['Backspace', false],
  ['Delete', true],
])('%s beside a card gives its link back, which stays one', async (key, before) => {
  const ask = write(LINK, Promise.resolve(RICH))
  await settle()
  const range = document.createRange()
  // Delete needs the caret before the card, Backspace behind it.
  if (before) range.setStartBefore(getCard()!)
  else range.setStartAfter(getCard()!)
  editor.oEditor.setRange(range)
  // The other key points away from the card, so it must answer false and leave the card for the
  // next line.
  expect(store.takeBack(key === 'Delete' ? 'Backspace' : 'Delete')).toBe(false)
  expect(store.takeBack(key)).toBe(true)
  await settle()
  const link = editor.oEditor.body.querySelector('a')!
  expect([link.href, link.textContent, getCard()]).toEqual([URL, RICH.title, null])
  // Still one call after settling: the link that came back was not looked up again, or it would
  // turn into a card at once.
  expect(ask).toHaveBeenCalledTimes(1)
})

test('another address makes a bare card at once, and a full one with the title that somebody gave it', async () => {
  write(LINK, Promise.resolve(RICH))
  await settle()
  const other = 'https://other.example/'
  const { promise, resolve } = createAnswer()
  vi.spyOn(LinkPreviewFetcher, 'get').mockReturnValue(promise)
  const change = store.updatePreview(getCard()!, other, 'Mine')
  // Checked before the answer is resolved: the new address and title are there already, and the
  // old page's site name has gone, so that it can't describe the wrong page.
  expect(getCard()!.dataset).toMatchObject({ linkPreviewUrl: other, linkPreviewTitle: 'Mine' })
  expect(getCard()!.dataset.linkPreviewSiteName).toBe(undefined)
  resolve({ ...RICH, url: other })
  await change
  // The answer adds its site name, but its own title gives way to "Mine".
  expect(getCard()!.dataset).toMatchObject({ linkPreviewTitle: 'Mine', linkPreviewSiteName: 'Chest' })
})

test('a card is the same one when its page has answered: what somebody has opened for it meanwhile still concerns it', async () => {
  write(LINK, Promise.resolve(RICH))
  await settle()
  const answers = [createAnswer(), createAnswer()]
  const ask = vi.spyOn(LinkPreviewFetcher, 'get')
  for (const { promise } of answers) ask.mockReturnValueOnce(promise)
  const first = store.updatePreview(getCard()!, 'https://wrong.example/', '')
  // Held across the first answer and used for the second update. If the answer put a new element
  // in its place, that update would change a node outside the field and the next check would fail.
  const card = getCard()!
  answers[0].resolve({ ...RICH, url: 'https://wrong.example/' })
  await first
  const second = store.updatePreview(card, 'https://right.example/', '')
  expect(getCard()!.dataset.linkPreviewUrl).toBe('https://right.example/')
  // Comes while the second update still waits, for the same address. Its title has to outlast the
  // pending answer, which brings a different one.
  const third = store.updatePreview(getCard()!, 'https://right.example/', 'Mine')
  answers[1].resolve({ ...RICH, url: 'https://right.example/' })
  await Promise.all([second, third])
  expect(getCard()!.dataset).toMatchObject({ linkPreviewTitle: 'Mine', linkPreviewSiteName: 'Chest' })
})
