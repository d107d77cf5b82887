/*
 * Checks the bounds of chat periods in a zone with daylight saving, so that days of 23 and 25
 * hours count too. A row gives the period, the present moment and the limits in UTC; the upper
 * limit is the following midnight, from which one millisecond is taken before comparing.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type ChatPeriodState, getPeriodBounds, NO_PERIOD, StaticPeriod } from './chat-period'

const zone = process.env.TZ
beforeAll(() => {
  // Clocks go forward on 29 March and back on 25 October 2026.
  process.env.TZ = 'Europe/Berlin'
})
afterAll(() => {
  process.env.TZ = zone
  // Assigning undefined to an environment variable stores the text undefined, so a zone that was
  // unset before has to be deleted.
  if (zone === undefined) delete process.env.TZ
})

it.each<[Partial<ChatPeriodState>, string, string | null, string | null]>([
  [{ static: StaticPeriod.Today }, '2026-03-29T10:00Z', '2026-03-28T23:00Z', '2026-03-29T22:00Z'],
  [{ static: StaticPeriod.Days3 }, '2026-03-30T10:00Z', '2026-03-27T23:00Z', '2026-03-30T22:00Z'],
  [{ static: StaticPeriod.Week }, '2026-10-25T22:30Z', '2026-10-18T22:00Z', '2026-10-25T23:00Z'],
  [{ static: StaticPeriod.Year }, '2026-05-12T10:00Z', '2025-05-12T22:00Z', '2026-05-12T22:00Z'],
  [{ from: '2026-10-25', to: '2026-10-25' }, '2026-12-01T10:00Z', '2026-10-24T22:00Z', '2026-10-25T23:00Z'],
  [{ to: '2026-03-29' }, '2026-12-01T10:00Z', null, '2026-03-29T22:00Z'],
  [{ from: '2026-03-29' }, '2026-12-01T10:00Z', '2026-03-28T23:00Z', null],
])('%j at %s: from %s until just before %s', (period, now, from, until) => {
  expect(getPeriodBounds({ ...NO_PERIOD, ...period }, new Date(now))).toEqual({
    from: from && Date.parse(from),
    to: until && Date.parse(until) - 1,
  })
})

it('no period has no bounds', () => {
  expect(getPeriodBounds(NO_PERIOD)).toBeUndefined()
})
