import { expect, it } from 'vitest'
import { MessageType } from 'src/core/message-enums'
import { ListType } from 'src/core/record-enums'
import { makePayload } from '../transfer/test-forgery'
import { findRefusal } from './received-content'

const [ANNA, BEN, CLARA] = ['1000000000000001', '2000000000000002', '3000000000000003']
const FROM_ANNA = { deviceId: 'phone', internal: false, userId: ANNA } as const

const forOthers = makePayload({})
forOthers.receivers = [{ listType: ListType.To, contactId: CLARA }]
const makeCall = (people: number, events: number) => {
  const happened = Array.from({ length: events }, (_, time) => ({ type: 0, time }))
  const cHistory = Object.fromEntries(Array.from({ length: people }, (_, i) => [String(5e15 + i), happened]))
  return makePayload({ type: MessageType.Call, cHistory }, [], true)
}
const file = { id: 'f', hash: 'a', type: 'text/plain', bytes: new Uint8Array(1) }
const attached = makePayload({}, [file])
const hide = (eHtml: string) => ({ ...attached, message: { ...attached.message, eHtml } })
const [row] = attached.files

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
  ['a quoted call', makeCall(100, 100), null],
  ['a call of 101 people', makeCall(101, 0), 'its call would hold up the app'],
  ['a call that never ends', makeCall(1, 10_001), 'its call would hold up the app'],
])('%s', (_, payload, refusal) => {
  expect(findRefusal(payload, FROM_ANNA, 1000, BEN)).toBe(refusal)
})
