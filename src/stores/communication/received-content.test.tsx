/*
 * Checks which received content findRefusal turns away, and with which reason. Small builders vary
 * one valid payload from Anna to Ben, so that each case differs from an accepted one in the point
 * it tests. The first table covers files, addressees and calls, the second covers tables whose
 * markup is short but whose grid is huge.
 */
import { expect, it } from 'vitest'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { makePayload } from '../transfer/test-forgery'
import { findRefusal } from './received-content'

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']
/**
 * Not an own device: for an internal one findRefusal returns null right after the markup and call
 * checks, and the later rules would go untested.
 */
const FROM_ANNA = { deviceId: 'phone', internal: false, userId: ANNA } as const

const forOthers = makePayload({})
forOthers.receivers = [{ listType: ListType.To, contactId: CLARA }]
const makeCall = (people: number, events: number) => {
  // Everybody shares this list, so the total is people times events: 100 by 100 gives 10,000, just
  // within the limit, and 1 by 10,001 is one too many.
  const happened = Array.from({ length: events }, (_, time) => ({ type: 0, time }))
  // Below 2^53, so each sum is exact and gives a separate key of 16 digits.
  const cHistory = Object.fromEntries(Array.from({ length: people }, (_, i) => [String(5e15 + i), happened]))
  return makePayload({ type: MessageType.Call, cHistory }, [], true)
}
const file = { id: 'f', hash: 'a', type: 'text/plain', bytes: new Uint8Array(1) }
const attached = makePayload({}, [file])
const hide = (eHtml: string) => ({ ...attached, message: { ...attached.message, eHtml } })
const [row] = attached.files
const lay = (content: string) => makePayload({ eHtml: `<table>${content}</table>` })
/**
 * Five rows by ten columns; repeated 2000 times it makes 10,000 rows and 100,000 places, which
 * must still pass.
 */
const GROUPED = `<tr><td rowspan="5"></td><td colspan="9"></td></tr>${'<tr><td></td></tr>'.repeat(4)}`
const times = (count: number, html: string) => html.repeat(count)

it.each([
  ['a message with a file', attached, null],
  [
    'a huge file that calls itself small the second time',
    { ...attached, files: [{ ...row, size: 1e12 }, row] },
    'its files are too large',
  ],
  ['a file without a place in the text', hide('Hello'), 'nobody would see its files'],
  [
    'a file in a hidden place, which the chat shows all the same',
    hide('<i hidden><span data-file="f"></span></i>'),
    null,
  ],
  ['a file in a place that no chat keeps', hide('<x data-file="f"></x>'), 'nobody would see its files'],
  ['a file in a cell', hide('<table><tr><td><p><span data-file="f"></span></p></td></tr></table>'), null],
  ['a file in a line without letters', hide('<p style="font-size: 0"><span data-file="f"></span></p>'), null],
  ['a message to the user', makePayload({}), null],
  ['a message to somebody else, which no chat would show', forOthers, 'it is for somebody else'],
  ['a quoted message to somebody else', { ...forOthers, child: true }, null],
  ['a table of 10000 rows, of which some belong together', lay(times(2000, GROUPED)), null],
  ['a quoted call', makeCall(100, 100), null],
  ['a call of 101 people', makeCall(101, 0), 'its call would hold up the app'],
  ['a call that never ends', makeCall(1, 10_001), 'its call would hold up the app'],
])('%s', (_, payload, refusal) => {
  expect(findRefusal(payload, FROM_ANNA, 1000, BEN)).toBe(refusal)
})

// The first case needs only 2000 cells and 1001 rows for about two million places; the fifth gets
// there with 20 col tags, 20,000 columns by 100 rows.
it.each([
  `<tr>${times(2000, '<td></td>')}</tr>${times(1000, '<tr></tr>')}`,
  `<tr>${times(5000, '<td colspan="1000"></td>')}</tr>`,
  times(1000, '<tr><td colspan="1000" rowspan="1000"></td></tr>'),
  `<tr>${times(100, '<td rowspan="65534"></td>')}</tr>`,
  `<colgroup>${times(20, '<col span="1000">')}</colgroup>${times(100, '<tr></tr>')}`,
  `<tr>${times(20_000, '<td></td>')}</tr>`,
])('a table of millions of empty places is not taken (%#)', content => {
  expect(findRefusal(lay(content), FROM_ANNA, 1000, BEN)).toBe('its markup would hold up the app')
})
