/*
 * Checks the pure functions that put a message under a day, tell how far it has got, and merge
 * what is heard of a receiver. Day titles are compared against a fixed noon, so the machine's date
 * has no part in them, except in the one test that fakes both the clock and the time zone. The
 * tests of progress share one neutral state and override just the facts that a row is about; a
 * row's first column completes the title of the test.
 */
import { DeliverStatus, MessageType } from 'src/core/records/message-enums'
import { CallHistoryEventType } from 'src/core/records/record-enums'
import { getLocalTimezone, TimeZone } from 'src/core/time/time-zones'
import type { ReceiverStatus } from 'src/storage/records'
import { describe, expect, it, vi } from 'vitest'
import { getDayTitle, isCompleted, isDelegated, isFailed, mergeReceiverStatus } from './message-state'

const HOUR = 3_600_000
const NOON = Date.UTC(2026, 4, 12, 12)

// Thirteen hours before noon is 23:00 UTC on May 11, eleven after it 23:00 on May 12. In a zone
// ahead of UTC both fall on the next date, so one moment gets two titles.
it.each([
  ['late yesterday evening', -13, TimeZone.UTC, 'Monday, May 11, 2026'],
  ['the same moment, where it was today', -13, TimeZone.P2, 'today'],
  ['tonight, where it is tomorrow', 11, TimeZone.P2, 'Wednesday, May 13, 2026'],
])('the day of %s', (_, hours, timezone, title) => {
  const shown = getDayTitle(NOON + hours * HOUR, NOON, timezone, 'en')
  expect(shown).toBe(title === 'today' ? 'content.descriptions.today_title' : title)
})

// Both moments are in summer time, now is in winter time. The second, 22:30 UTC, is 00:30 on the
// 27th by its own offset; with the present offset of one hour it would be 23:30 on the 26th and
// miss today.
it('the day of a message from before the clocks changed is that of its own clock', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2024, 9, 27, 12) })
  const titles = ['2024-10-26T23:30+02:00', '2024-10-27T00:30+02:00'].map(time =>
    getDayTitle(Date.parse(time), Date.now(), getLocalTimezone(), 'en'),
  )
  vi.useRealTimers()
  vi.unstubAllEnvs()
  expect(titles).toEqual(['Saturday, October 26, 2024', 'content.descriptions.today_title'])
})

// Dates end at 8.64e15 ms, so 1e16 gives an invalid one. Formatting that would throw a RangeError
// instead of leaving the head empty.
it('a message of an impossible day stands under none', () => {
  expect([1e16, Number.NaN].map(time => getDayTitle(time, NOON, TimeZone.UTC, 'en'))).toEqual(['', ''])
})

const there = { deliverTime: 5 }
const { Delegated, Failed } = DeliverStatus
const state = {
  message: { type: MessageType.Editor, cDuration: undefined as number | undefined },
  isOutgoing: true,
  partnerId: null as string | null,
  statuses: new Map<string, ReceiverStatus>(),
  participants: new Map(),
  hasAllFiles: true,
  isAccepted: false,
}

describe('a sent message', () => {
  it.each<[string, Record<string, ReceiverStatus>, string | null, string]>([
    ['has reached everybody', { anna: there, ben: there }, null, 'completed'],
    ['is still on its way to one', { anna: there, ben: {} }, null, ''],
    ['has reached the person whom the chat is with', { anna: there, ben: {} }, 'anna', 'completed'],
    ['has not reached that person', { anna: there, ben: {} }, 'ben', ''],
    ['waits on another device', { anna: { deliverStatus: Delegated } }, 'anna', 'delegated'],
    ['was delivered by another device', { anna: { deliverStatus: Delegated, ...there } }, 'anna', 'completed'],
    ['could not reach one', { anna: there, ben: { deliverStatus: Failed } }, null, 'failed'],
    ['could not reach an e-mail address', { 'ben@example.org': { deliverStatus: Failed } }, null, 'failed'],
    ['could not reach somebody else', { anna: there, ben: { deliverStatus: Failed } }, 'anna', 'completed'],
  ])('%s', (_, statuses, partnerId, expected) => {
    const sent = { ...state, partnerId, statuses: new Map(Object.entries(statuses)) }
    // All three are asked of each row, so the single expected name also says that the other two
    // are false; an empty one expects none.
    const found = { completed: isCompleted(sent), delegated: isDelegated(sent), failed: isFailed(sent) }
    expect(Object.entries(found).flatMap(([name, is]) => (is ? name : []))).toEqual(expected ? [expected] : [])
  })
})

/**
 * The contact can be null because isCompleted reads nothing but the history.
 */
const joined = new Map([['anna', { contact: null as never, history: [{ type: CallHistoryEventType.Start, time: 1 }] }]])
const call = { type: MessageType.Call, cDuration: undefined }
it.each<[string, Partial<typeof state>, boolean]>([
  ['a received message without all of its files', { isOutgoing: false, hasAllFiles: false }, false],
  ['a received message with all of its files', { isOutgoing: false }, true],
  ['a call that this person joined', { message: call, partnerId: 'anna', participants: joined }, true],
  ['a call that this person never joined', { message: call, partnerId: 'ben', participants: joined }, false],
  ['a call that nobody answered', { message: call, isOutgoing: false, partnerId: 'anna' }, false],
  ['a call that lasted', { message: { ...call, cDuration: 5 } }, true],
  ['a request', { message: { type: MessageType.ComAccess, cDuration: undefined } }, false],
  ['a granted request', { message: { type: MessageType.ComAccess, cDuration: undefined }, isAccepted: true }, true],
])('%s is finished: %s', (_, facts, expected) => {
  expect(isCompleted({ ...state, ...facts })).toBe(expected)
})

// A delivery time on either side sets the status to null, and the smaller time stays: of 5 and 9
// it is 5. The last row has no time, so the failure stands beside the duration.
it.each<[news: string, known: ReceiverStatus, news: ReceiverStatus, expected: ReceiverStatus]>([
  ['a delivery ends a failure', { deliverStatus: Failed }, there, { ...there, deliverStatus: null }],
  ['a later failure undoes no delivery', there, { deliverStatus: Failed }, { ...there, deliverStatus: null }],
  ['of two deliveries the first one counts', there, { deliverTime: 9 }, { ...there, deliverStatus: null }],
  ['the rest adds up', { deliverStatus: Failed }, { duration: 3 }, { deliverStatus: Failed, duration: 3 }],
])('%s', (_, known, news, expected) => {
  expect(mergeReceiverStatus(known, news)).toEqual(expected)
})
