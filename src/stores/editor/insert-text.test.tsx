/*
 * Pastes foreign HTML into an EditorStore whose site reads, purifier and session are small fakes,
 * and compares the text that the editor holds afterwards. The fake of readForeign notes each
 * address in `asked` and then waits for `answering`: so a test can hold a paste half-way, write in
 * the field or move the clock, and let it go on. Both variables outlive a test, so whoever holds
 * up the reads has to let them go again.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { Environment } from 'src/core/environment/environment'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { parseHtml } from './draft-html'
import { EditorStore } from './editor-store'
import { insertForeignHtml } from './insert-text'
import { createTestField } from './test-field'

const PNG = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')
/**
 * The second one answers, but with a page: it is asked for and still leaves only its words.
 * Addresses that are not in here get null, as from a site without an answer.
 */
const site = new Map<string, BlobPart>([
  ['https://nodules.example/figure', Buffer.concat([PNG, Buffer.alloc(500)])],
  ['https://nodules.example/gone', '<title>Not found</title>'.repeat(30)],
])
const asked: string[] = []
let answering = Promise.resolve()
// Vitest lifts this above the imports. That works because `site`, `asked` and `answering` are
// touched only when the function is called, not when the mock is set up.
vi.mock('src/api/foreign-site', () => ({
  readForeign: async (url: string) => {
    asked.push(url)
    await answering
    const content = site.get(url)
    return content
      ? {
          url,
          type: url.endsWith('figure') ? 'image/png' : 'text/html; charset=utf-8',
          content: new Blob([content]),
          isCut: false,
        }
      : null
  },
}))
// Hands the elements back as they are, so the tests see what the steps before the purifier made;
// its rules play no part here.
vi.mock('dompurify', () => ({ default: { sanitize: (element: Element) => element.innerHTML } }))

const files = {
  writeEditorFileChunk: async () => '',
  getEditorFile: async () => new Blob(),
  getEditorFileHash: (name: string) => `hash of ${name}`,
  getEditorFileUrl: async (name: string) => `blob:${name}`,
  getEditorFileNames: async () => [],
  getExpectedFilePath: async () => undefined,
  deleteEditorFile: async () => undefined,
}
const session = {
  db: { files, File: { read: { dirByHash: async () => undefined } } },
  userSettingsStore: { oGenerateThumb: false, oSendImagesInOriginalResolution: true },
  communicationStore: { oIsInitialized: true, cUnsentQmails: [] },
}
let editor: EditorStore
beforeEach(() => {
  editor = new EditorStore({} as RootStore, session as unknown as SessionStore)
})
afterEach(() => {
  editor.oEditor?.close()
  editor.destroy()
})

/** The text with the names of its files. */
function read() {
  // Works on a parsed copy, so the draft keeps its tiles. In what is expected, "[Figure.png]" thus
  // means an attached file, and a bare "Figure" that only the words are left.
  const body = parseHtml(editor.oContent)
  for (const tile of body.querySelectorAll<HTMLElement>('[data-url]')) tile.replaceWith(`[${tile.dataset.name}]`)
  return body.textContent.replaceAll('\u00A0', ' ').trim()
}

it('pictures of a pasted page come along in an app; of others there are their words, and nobody learns who reads', async () => {
  const isWeb = vi.spyOn(Environment, 'isWeb', 'get')
  onTestFinished(() => isWeb.mockRestore())
  // The spies are pictures that nobody sees: one by its attributes, one by a width below a point,
  // one hidden itself and one within something hidden.
  const page =
    '<p>before <img src="https://nodules.example/figure" alt="Figure 1"> after ' +
    '<img src="https://nodules.example/gone" alt="(no figure)"> <img src="https://nodules.example/smile" alt="👍">' +
    ['width="1" height="1"', 'style="width: .75pt"', 'style="display: none"']
      .map(looks => `<img src="https://nodules.example/spy" ${looks}>`)
      .join('') +
    '<span style="display: none"><img src="https://nodules.example/spy"></span></p>'
  isWeb.mockReturnValue(true)
  await insertForeignHtml(editor, page)
  expect([read(), asked]).toEqual(['before Figure 1 after (no figure) 👍', []])
  editor.restore('', new Map())
  isWeb.mockReturnValue(false)
  await insertForeignHtml(editor, page)
  expect(read()).toBe('before [Figure 1.png] after (no figure) 👍')
  // The web round added nothing to this list. The smile is missing because its words have neither
  // letters nor digits, the spies because they are points or hidden.
  expect(asked).toEqual(['https://nodules.example/figure', 'https://nodules.example/gone'])
})

it('a picture without any content leaves its place to no other one', async () => {
  const [empty, figure] = ['empty.gif', 'figure.png'].map((name, i) => ({ name, blob: new Blob(i ? [PNG] : []) }))
  const saved = await editor._editorFilesStore.savePictures([empty, null, figure])
  // Tiles are found by the number of their picture, so a failed one must stay as a gap: otherwise
  // the next picture would slip into its place.
  expect(saved.map(picture => picture?.file.name)).toEqual([undefined, undefined, 'figure.png'])
})

it('sites that do not answer hold up a pasted text only for a while', async () => {
  const isWeb = vi.spyOn(Environment, 'isWeb', 'get').mockReturnValue(false)
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  let giveUp = () => {}
  answering = new Promise(resolve => (giveUp = resolve))
  // If the wait below fails, nobody calls `giveUp`, and later tests would hang on this promise.
  onTestFinished(() => {
    answering = Promise.resolve()
    isWeb.mockRestore()
    clock.mockRestore()
  })
  asked.length = 0
  const pictures = Array.from({ length: 30 }, (_, i) => `<img src="https://silent.example/${i}" alt="Figure">`)
  const inserting = insertForeignHtml(editor, `<p>Findings ${pictures.join(' ')}</p>`)
  await vi.waitUntil(() => asked.length === 6)
  // The paste began at 0, so its patience ended at 15,000. The clock has to move before the six
  // reads end: otherwise their free places would go to further pictures.
  clock.mockReturnValue(20_000)
  giveUp()
  await inserting
  expect([asked.length, read().slice(0, 15)]).toEqual([6, 'Findings Figure'])
})

it('numbers that a blank picture keeps apart stay apart', async () => {
  vi.spyOn(BaseStore, 'emitWarning').mockReturnValue()
  const row = '<tr><td>Na 13<img src="https://nodules.example/blank" alt="">140</td></tr>'
  // One row stays a table; 101 are more than the 100 allowed and come as plain lines. On either
  // way, 13 and 140 must not become 13140.
  for (const count of [1, 101]) {
    editor.restore('', new Map())
    await insertForeignHtml(editor, `<table>${row.repeat(count)}</table>`)
    expect(read()).toMatch(/^Na 13 140/)
  }
})

it('of a table that is too large, the lines come, with a gap where nobody saw a value', async () => {
  const warn = vi.spyOn(BaseStore, 'emitWarning').mockReturnValue()
  const rows = Array.from(
    { length: 101 },
    (_, i) => `<tr><td>Na</td><td style="visibility: hidden">9</td><td><s>${i}</s></td></tr>`,
  )
  await insertForeignHtml(editor, `<table>${rows.join('')}</table>`)
  // Four blanks stand for the border of a column. Two strokes side by side therefore show that the
  // hidden 9 is gone while its column is still there.
  const lines = Array.from(parseHtml(editor.oContent).children, ({ textContent }) => textContent.replace(/\s{4}/g, '|'))
  expect([lines.length, lines[7]]).toEqual([101, 'Na||7\u0336'])
  expect(warn.mock.lastCall?.[0].message).toBe('flash.warnings.table_too_large')
})

const FIGURE = '<img src="https://nodules.example/figure" alt="Figure">'

// The second text is typed behind the first while the picture is on its way. A single line joins
// the sentence where it was pasted, with the blanks it needs. Where typing has made 50 out of 5
// and 0, the paste goes behind the whole line instead, and several paragraphs become lines of
// their own.
it.each([
  ['Take ', ' daily', `<p>5 mg ${FIGURE}</p>`, 'Take 5 mg [Figure.png] daily|Bye'],
  ['Take', ' daily', `<p>5 mg ${FIGURE}</p>`, 'Take 5 mg [Figure.png] daily|Bye'],
  ['Take 5', '0 mg', `<p>Findings ${FIGURE}</p>`, 'Take 50 mg Findings [Figure.png]|Bye'],
  ['Take 5', '0 mg', `<p>A</p><p>B ${FIGURE}</p>`, 'Take 50 mg|A|B [Figure.png]|Bye'],
])('"%s", a paste, "%s": what takes a while tears nothing apart', async (before, after, html, lines) => {
  const isWeb = vi.spyOn(Environment, 'isWeb', 'get').mockReturnValue(false)
  onTestFinished(() => isWeb.mockRestore())
  editor.restore(`<p>${before}</p><p>Bye</p>`, new Map())
  const field = createTestField()
  editor.setEditor(field)
  const text = field.body.querySelector('p')!.firstChild as Text
  const putCaret = (place: number) => {
    const caret = document.createRange()
    caret.setStart(text, place)
    field.setRange(caret)
  }
  putCaret(before.length)
  let answer = () => {}
  answering = new Promise(resolve => (answer = resolve))
  asked.length = 0
  // The caret is kept during this very call, by a default parameter, so what is typed from here on
  // doesn't move the place.
  const inserting = insertForeignHtml(editor, html)
  await vi.waitUntil(() => asked.length)
  text.appendData(after)
  putCaret(before.length + 2)
  answer()
  await inserting
  const body = parseHtml(editor.oContent)
  for (const tile of body.querySelectorAll<HTMLElement>('[data-url]')) tile.replaceWith(`[${tile.dataset.name}]`)
  const shown = Array.from(body.children, line => line.textContent.replaceAll('\u00A0', ' ').trim())
  expect(shown.join('|')).toBe(lines)
})

// Characters 5 to 9 are "5 mg". Left alone, they are replaced; once a 2 has made them "25 mg",
// they are somebody's new text, so they stay and the paste stands before them.
it.each([
  ['goes on elsewhere', '', 'Take 10 mg daily'],
  ['has written within it', '2', 'Take 10 mg 25 mg daily'],
])('a selected dose and a pasted one that takes a while, when somebody %s', (_, written, expected) => {
  editor.restore('<p>Take 5 mg daily</p>', new Map())
  const field = createTestField()
  editor.setEditor(field)
  const line = field.body.querySelector('p')!.firstChild as Text
  const select = (start: number, end: number) => {
    const range = document.createRange()
    range.setStart(line, start)
    range.setEnd(line, end)
    field.setRange(range)
  }
  select(5, 9)
  const insert = editor.keepCaret()
  line.insertData(5, written)
  select(line.length, line.length)
  insert('10 mg')
  expect(read()).toBe(expected)
})

it('what is on its way while its place is lost, as by undoing, goes behind the line of the caret', () => {
  editor.restore('<p>Dear Ben</p><p>Take 50 mg</p><p>Bye</p>', new Map())
  const field = createTestField()
  editor.setEditor(field)
  const putCaret = (node: Node, place: number) => {
    const caret = document.createRange()
    caret.setStart(node, place)
    field.setRange(caret)
  }
  putCaret(field.body, 0) // where browsers put it when all of the text is replaced
  const insert = editor.keepCaret()
  // Between the 5 and the 0: inserted right there, the text would tear the dose apart.
  putCaret(field.body.children[1].firstChild!, 6)
  insert('Findings')
  expect(Array.from(field.body.childNodes, line => line.textContent!.replaceAll('\u00A0', ' '))).toEqual([
    ...['Dear Ben', 'Take 50 mg Findings', 'Bye'],
  ])
})
