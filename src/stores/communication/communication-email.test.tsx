/*
 * Checks what a mail is made of: the text with file names in place of tiles, the attachments, the
 * linked message with its date, the direction of mixed text, and the lists of receivers. One
 * CommunicationEmail runs on a small fake session whose linked message, stored file and clock
 * setting are shared objects. Tests change these objects in place, and beforeEach puts them back.
 * Files are followed from id to hash to content, as in the app, while the media functions are
 * replaced so that contents show as type and size.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { TimeZone } from 'src/core/time/time-zones'
import { MediaService } from 'src/storage/media-service'
import { parseHtml } from '../editor/draft-html'
import type { SessionStore } from '../session/session-store'
import { CommunicationEmail } from './communication-email'
import { describeLists } from './selection-data'
import { serializeHtmlForQmail } from './stored-html'

// What it takes away, browsers show.
vi.mock('../chat/clean-content', () => ({ createContentElement: async (html: string) => parseHtml(html) }))

/**
 * Date.UTC counts months from 0, so 4 is May and the expected date reads 06.05.2030. There is no
 * senderId, so the user's own id has to stand in.
 */
const linked = { id: 'm0', type: MessageType.Editor, eHtml: '', createdAt: Date.UTC(2030, 4, 6, 14, 5) }
const settings = { oTimezone: TimeZone.UTC, oUse24HourTime: true }
const storedFile = { id: 'f9', name: 'old.pdf', type: 'application/pdf', hash: 'h9', dir: '2030-01-01' }

const email = new CommunicationEmail({
  userId: 'me',
  userSettingsStore: settings,
  db: {
    Message: { read: { single: async (id: string) => (id === linked.id ? linked : null) } },
    File: { read: { byMessageId: async () => [storedFile] } },
    files: {
      // f1 leads by hash h1 to e1, which has content; f2 leads by h2 to e2, which gives null.
      getEditorFile: async (id: string) => (id === 'e1' ? new Blob(['own']) : null), // the other one is lost
      getFileUrl: async (dir: string, hash: string) => `file:${dir}/${hash}`,
    },
  },
} as unknown as SessionStore)

// The fake session holds these very objects, so they are changed in place: a new object here would
// never reach the store under test.
beforeEach(() => {
  Object.assign(linked, { type: MessageType.Editor, eHtml: '<p>Old <span data-file="f9"></span></p>' })
  Object.assign(storedFile, { dir: '2030-01-01' })
  settings.oUse24HourTime = true
  // The type and size tell which blob arrived: 'own' has 3 bytes and comes from the composer,
  // 'older' has 5 and comes from the stored file.
  vi.spyOn(MediaService, 'getBase64FromBlob').mockImplementation(async blob => `${blob.type}, ${blob.size} bytes`)
  vi.spyOn(MediaService, 'getBlobFromUrl').mockResolvedValue(new Blob(['older']))
})

const compose = (html = '', linkedId?: string) =>
  email.compose({
    html,
    linkedId,
    fileIdToMetadata: new Map([
      ['f1', { name: 'a <b>.png', type: 'image/png', hash: 'h1' } as never],
      ['f2', { name: 'lost.png', type: 'image/png', hash: 'h2' } as never],
    ]),
    hashToFileContent: new Map([
      ['h1', { fileId: 'e1', thumb: null, mimeType: 'image/png' }],
      ['h2', { fileId: 'e2', thumb: null, mimeType: 'image/png' }],
    ]),
  })
const tile = (id: string) => `<span data-url="blob:1" data-file-id="${id}"></span>`

it('files are named in the text and attached once', async () => {
  const { emailText, attachments, linkedMessage } = await compose(`<p>${tile('f1')}${tile('f1')}</p>`)
  // The name is escaped in the text, but stays plain in the attachment below. The translation key
  // itself stands in the brackets.
  const name = '<b>a &lt;b&gt;.png (content.descriptions.email_attachment)</b>'
  expect(emailText).toBe(`<p>${name}${name}</p>`)
  // Two tiles of f1 give two names but a single attachment.
  expect(attachments).toEqual([
    { id: 'f1', name: 'a <b>.png', file: 'image/png, 3 bytes', inline: false, attachment: true },
  ])
  expect(linkedMessage).toBeUndefined()
})

it('a link card is a link there', async () => {
  const card =
    '<span data-link-preview-url="https://example.org/" data-link-preview-title="Nodules"><span>x</span></span>'
  const { emailText } = await compose(`<p>${card}</p>`)
  expect(emailText).toBe('<p><a href="https://example.org/" title="Nodules">Nodules</a></p>')
})

it.each([
  ['a line', '<p dir="rtl">بدلا من Ramipril أعط Bisoprolol</p><p>Ramipril خمسة</p>'],
  ['a list', '<ol dir="rtl"><li>خمسة</li> <li><b>عشرة</b></li></ol>'],
  ['a plan in a line of its own', '<blockquote><p dir="rtl">خمسة</p><p>1 - 0 - 2</p></blockquote>'],
  ['a line and a plan behind a break', '<p>\u202bبدلا من <b>Ramipril</b> أعط Bisoprolol\u202c<br>1 - 0 - 2</p>'],
  [
    'a point beside a plan',
    '<ul><li>\u202b<bdi>بدلا</bdi> من Ramipril أعط Bisoprolol\u202c</li><li>1 - 0 - 2</li></ul>',
  ],
  ['a line that a mark turns', '<p dir="rtl">\u200fRamipril במקום Bisoprolol</p>'],
  ['a line that begins with a name set apart', '<p dir="rtl"><bdi>Ramipril</bdi> במקום Bisoprolol</p>'],
])('%s has the order there that it has in the app', async (_, text) => {
  // The expected text loses its dir attributes and its embedding marks U+202B and U+202C before it
  // goes in, and composing must put back exactly these. U+200F is no part of the pattern, so it
  // stays in the input.
  expect((await compose(text.replaceAll(/ dir="rtl"|[\u202b\u202c]/g, ''))).emailText).toBe(text)
})

it('a plan within a text from the right has the order there that it has in the app', async () => {
  const { emailText } = await compose('<div dir="rtl"><p>1 - 0 - 2</p></div>')
  // The line runs left to right within a block from the right, so it is wrapped in U+202A and
  // U+202C; the block's own dir stays.
  expect(emailText).toBe('<div dir="rtl"><p>\u202a1 - 0 - 2\u202c</p></div>')
})

it.each([
  ['ltr', ['دواء', 'حبة']],
  ['rtl', ['Ramipril', '1']],
])('in a page from %s, a table begins in a mail where it begins in the app', async (page, cells) => {
  // The cells are written against the page's direction, so a table that took its direction from
  // them would fail here.
  document.documentElement.dir = page
  const html = `<p>سليم</p><table><tbody><tr>${cells.map(cell => `<td>${cell}</td>`).join('')}</tr></tbody></table>`
  const texts = [serializeHtmlForQmail(html), (await compose(html)).emailText]
  // Put back before the comparison, so that a mismatch doesn't leave the page turned for the tests
  // that follow.
  document.documentElement.dir = ''
  expect(texts.map(text => parseHtml(text).querySelector('table')!.dir)).toEqual([page, page])
})

it('the linked message goes along with its files', async () => {
  const { attachments, linkedMessage } = await compose(`<p>${tile('f1')}</p>`, 'm0')
  // The message's own files come first. The linked file gets the prefix Q-, which keeps f9 apart
  // from an own file with the same id.
  expect(attachments.map(({ id, file }) => [id, file])).toEqual([
    ['f1', 'image/png, 3 bytes'],
    ['Q-f9', 'application/pdf, 5 bytes'],
  ])
  expect(linkedMessage).toEqual({
    email_text: '<p>Old <b>old.pdf (content.descriptions.email_attachment)</b></p>',
    sender_id: 'me',
    date: '06.05.2030, 14:05',
  })
})

it.each([
  { name: 'a call', change: () => void (linked.type = MessageType.Call), text: /^$/ },
  { name: 'an empty one', change: () => void (linked.eHtml = '<p><br></p>'), text: /^$/ },
  {
    name: 'one with a file that nobody knows',
    // The stored files hold only f9. For f0 the span stays, but without its file id, and nothing
    // is attached.
    change: () => void (linked.eHtml = '<p>Old <span data-file="f0"></span></p>'),
    text: /^<p>Old <span><\/span><\/p>$/,
  },
])('of linked messages, $name', async ({ change, text }) => {
  change()
  const { attachments, linkedMessage } = await compose('', 'm0')
  expect(attachments).toEqual([])
  // A call or an empty message may give no linkedMessage at all, which counts as empty text here.
  expect(linkedMessage?.email_text ?? '').toMatch(text)
})

// Each case breaks one link of the chain: f2 has metadata but no readable content, an empty dir
// gives the stored file no URL, and a deleted message stops before its files are looked up.
it.each([
  { what: 'a file of the message', html: `<p>${tile('f2')}</p>`, error: "f2 can't be read" },
  { what: 'a file that is passed on', change: () => void (storedFile.dir = ''), error: 'f9 is not here' },
  { what: 'what is passed on', change: () => void (linked.type = MessageType.Deleted), error: 'm0 was deleted' },
])('no mail is made without $what', async ({ html, change, error }) => {
  // The first case has no change, as its tile alone makes it fail; the other two have no html, so
  // the default '' is composed.
  change?.()
  await expect(compose(html, 'm0')).rejects.toThrow(error)
})

it('the date follows the clock that the user reads', async () => {
  settings.oUse24HourTime = false
  expect((await compose('', 'm0')).linkedMessage?.date).toBe('06.05.2030, 2:05 PM')
})

it('who gets a blind copy is named in the list of blind copies only', async () => {
  const sendMail = vi.spyOn(RestApi, 'sendMessageOnEmail').mockResolvedValue({ success: true } as never)
  const contacts = new Map([
    [ListType.To, ['ben']],
    [ListType.Bcc, ['dora']],
  ])
  const emails = new Map([
    [ListType.Cc, ['clara@example.org']],
    [ListType.Bcc, ['emil@example.org']],
  ])
  const files = { fileIdToMetadata: new Map(), hashToFileContent: new Map() }
  await email.send(
    describeLists(contacts, emails),
    { html: '<p>Hello</p>', linkedId: 'm0', ...files },
    async () => true,
  )
  // The first argument of the first call is the mail; bcc is taken out so that the rest can be
  // searched for its names.
  const [{ bcc, ...others }] = sendMail.mock.calls[0]
  expect(bcc).toEqual({ ids: ['dora'], emails: ['emil@example.org'] })
  expect(others).toMatchObject({ to: { ids: ['ben'], emails: [] }, cc: { ids: [], emails: ['clara@example.org'] } })
  // Searching the whole remainder as text also covers the mail's text and the linked message, not
  // just to and cc.
  expect(JSON.stringify(others)).not.toMatch(/dora|emil/)
})
