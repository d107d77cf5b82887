/*
 * Checks the rows that makeQmailRows builds from one message, its files and its addressees. With
 * at least one receiver there is a single set of rows; with none, a second set is derived from the
 * first, with prefixed ids for the message and its files.
 */
import { expect, it } from 'vitest'
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import { ListType } from 'src/core/records/record-enums'
import { makeQmailRows } from './qmail-rows'
import { describeLists } from './selection-data'

const file = {
  hash: 'h1',
  name: 'a.png',
  size: 100,
  type: 'image/png',
  attachmentType: AttachmentType.Image,
  thumb: ThumbKind.None,
  dir: '2030-01-01',
}
const qmail = {
  id: 'm1',
  now: 1000,
  html: '<p>ä<span data-file="f1"></span><span data-file="f2"></span></p>',
  files: new Map([
    ['f1', file],
    ['f2', file],
  ]),
  linkedId: 'm0',
  invitation: false,
}
/** Letters take two bytes here and there, and both files have one content. */
const eSize = qmail.html.length + 1 + 100

it('everybody gets a row, contacts a chat too; nobody has the message yet', () => {
  const selectionData = describeLists(
    new Map([
      [ListType.To, ['a']],
      [ListType.Cc, []],
      [ListType.Bcc, ['b']],
    ]),
    new Map([[ListType.Cc, ['x@y.z']]]),
  )
  const lastEvent = { type: 'Multimedia' }
  // Mail addresses come before contacts among the receivers, whatever their list type, and only
  // contacts get a chat. The empty Cc list of contacts adds nothing.
  expect(makeQmailRows({ ...qmail, selectionData, invitation: true })).toEqual([
    {
      message: expect.objectContaining({ id: 'm1', createdAt: 1000, read: true, linkedId: 'm0', subtype: 1, eSize }),
      chats: ['a', 'b'].map(contactId => ({ contactId, updatedAt: 1000, lastEvent })),
      receivers: [
        { messageId: 'm1', email: 'x@y.z', listType: ListType.Cc },
        { messageId: 'm1', contactId: 'a', listType: ListType.To },
        { messageId: 'm1', contactId: 'b', listType: ListType.Bcc },
      ],
      files: ['f1', 'f2'].map(id => ({ ...file, id, messageId: 'm1' })),
    },
  ])
})

it('a note to oneself comes back as an unread message with files of its own', () => {
  const [own, twin, ...others] = makeQmailRows({ ...qmail, selectionData: describeLists(new Map(), new Map()) })
  expect(others).toEqual([])
  expect([own.chats, own.receivers, twin.chats, twin.receivers].flat()).toEqual([])
  // The twin is built from a few picked fields, so linkedId 'm0' is not carried over. Its
  // createdAt is 1000 + 1, which sorts it after the own message. The size is copied, not measured
  // again, though the two prefixes make this HTML six bytes longer.
  expect(twin.message).toEqual({
    id: 'SI-m1',
    type: 'Editor',
    createdAt: 1001,
    savedAt: 1000,
    draft: false,
    read: false,
    eHtml: '<p>ä<span data-file="SI-f1"></span><span data-file="SI-f2"></span></p>',
    eSize,
  })
  expect(twin.files.map(({ id, messageId }) => [id, messageId])).toEqual([
    ['SI-f1', 'SI-m1'],
    ['SI-f2', 'SI-m1'],
  ])
})
