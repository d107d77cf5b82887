/*
 * Checks the arithmetic behind the bars of the call history and the order of its participants,
 * with small round times so that the percentages can be worked out by head.
 */
import { CallHistoryEventType } from 'src/core/records/record-enums'
import { expect, it } from 'vitest'
import { getFrame, getSegments, sortParticipants } from './call-timeline'

const { Start, Stop } = CallHistoryEventType
/**
 * Types alternate from a start, so events(1000, 1200, 1500) is in, out, in.
 */
const events = (...times: number[]) => times.map((time, i) => ({ type: i % 2 ? Stop : Start, time }))
/**
 * Only the first and last event count: it starts at 1000 and is 1000 long, so 100 units make 10
 * per cent.
 */
const frame = getFrame(events(1000, 1500, 1800, 2000))

it.each([
  [
    'in, out and in again',
    events(1000, 1200, 1500, 2000),
    [
      [0, 20, true],
      [20, 30, false],
      [50, 50, true],
    ],
  ],
  ['beyond both ends of the frame', events(900, 2100), [[-10, 120, true]]],
  ['only come', events(1000), []],
])('somebody was %s', (_, history, segments) => {
  expect(getSegments(history, frame).map(({ left, width, inCall }) => [left, width, inCall])).toEqual(segments)
})

it('nothing is drawn where the caller was never there for a while', () => {
  expect(getSegments(events(1000, 2000), getFrame())).toEqual([])
  expect(getSegments(events(1000, 2000), getFrame(events(1000)))).toEqual([])
})

it.each([
  ['c', 'b', 'cba'],
  ['b', 'b', 'bac'],
])('%s called and the user is %s: %s', (ownerId, localId, order) => {
  // The values don't matter, as only ids are compared; those of equal rank keep this order.
  const participants = new Map(['a', 'b', 'c'].map(id => [id, 0]))
  expect(
    sortParticipants(participants, ownerId, localId)
      .map(([id]) => id)
      .join(''),
  ).toBe(order)
})
