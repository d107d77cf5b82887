/*
 * Feeds messages of each kind to `buildLastEvent` and compares the whole event. Expected texts
 * begin with a space because each piece of text that doesn't continue a number gets one in front,
 * which also explains the double spaces.
 */
import { expect, it } from 'vitest'
import { AttachmentType } from 'src/core/media/file-types'
import { ComAccessStage, LastEventType, MessageType } from 'src/core/records/message-enums'
import { buildLastEvent } from './last-event'
import type { MessageRecord } from './records'

const { Image, Svg, PDF, Spreadsheet, Audio } = AttachmentType
const text = (value: string) => ({ type: LastEventType.Text, data: { text: value } })
const multimedia = { type: LastEventType.Multimedia }

// The row with 30 and 40 letters stops before "c": 31 characters are below the limit of 50, 72 are
// past it. The 5000 empty tags take 35,000 characters, so "late" is found only when the source is
// read beyond its first 20,000. Rows without `files` stand for a caller that doesn't hand them
// over, which differs from an empty list.
it.each([
  { eHtml: '<p>Hello</p>', files: [], event: text(' Hello') },
  { eHtml: '<p>Hello</p>', event: text(' Hello') },
  { eHtml: '<p>M&uuml;ller &amp; <i>Co</i></p>', files: [], event: text(' Müller &  Co') },
  {
    eHtml: `<p>${'a'.repeat(30)}</p><p>${'b'.repeat(40)}</p><p>c</p>`,
    files: [],
    event: text(` ${'a'.repeat(30)} ${'b'.repeat(40)}`),
  },
  { eHtml: '<p>Insulin 1<b>0</b></p><p>5<i>,</i>5 at night</p>', event: text(' Insulin 10 5,5 at night') },
  { eHtml: '<div>10</div><b>5</b><br>3', event: text(' 10 5 3') },
  { eHtml: '<p>10<sup>5</sup> <s>3</s></p>', event: text(' 10⁵ 3\u0336') },
  { eHtml: '<p>\u200f2\u200f1 <span style="font-family: symbol">m</span>g</p>', event: text(' \u200f21  μ g') },
  { eHtml: 'Take <span dir="rtl">2<bdi>1 mg </bdi></span>× daily', event: text(' Take  2  1 mg  × daily') },
  { eHtml: '<p dir="rtl">נטילה <bdi dir="ltr">.5</bdi> מ"ג</p>', event: text(' נטילה  \u200e.5  מ"ג') },
  { eHtml: '<b>10</b> <i>5</i>', event: text(' 10  5') },
  { eHtml: '<style>p {}</style><p hidden>not</p>now', event: text(' now') },
  { eHtml: `<p>${'<i></i>'.repeat(5000)}</p>late`, event: text(' late') },
  { eHtml: '<a href="x">link</a>', files: [], event: multimedia },
  { eHtml: '<a href="x">link</a><img src="x" onerror="globalThis.ran = true">', files: [], event: multimedia },
  { files: [Image, Image], event: { type: LastEventType.Image, data: { count: 2 } } },
  { files: [Audio], event: { type: LastEventType.Audio, data: { count: 1 } } },
  { files: [PDF, Spreadsheet, Svg], event: { type: LastEventType.File, data: { count: 3 } } },
  { files: [Image, Image, PDF], event: multimedia },
  { eHtml: 'Hello', files: [Image], event: multimedia },
  { type: MessageType.Call, senderId: '1', event: { type: LastEventType.MissedCall } },
  {
    type: MessageType.Call,
    senderId: '1',
    cDeclined: true,
    event: { type: LastEventType.InCall, data: { duration: 0, declined: true } },
  },
  { type: MessageType.Call, event: { type: LastEventType.OutCall, data: { duration: 0, declined: false } } },
  { type: MessageType.ComAccess, event: { type: LastEventType.ComAccess, data: { stage: ComAccessStage.New } } },
  { type: MessageType.Deleted, event: text('') },
])('sums up $type $eHtml $files', ({ event, files, ...message }) => {
  // Rows that name no type are editor messages.
  const record = { type: MessageType.Editor, ...message } as MessageRecord
  // `files` stays undefined where a row leaves it out.
  const attachments = files?.map(attachmentType => ({ attachmentType }))
  expect(buildLastEvent({ ...record, files: attachments })).toEqual(event)
  // The `onerror` handler in one row would set this property if parsing brought the markup to
  // life.
  expect(globalThis).not.toHaveProperty('ran')
})
