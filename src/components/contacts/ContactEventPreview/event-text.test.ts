/*
 * Checks the icon and the words for kinds of chat events, and where one day ends and the next
 * begins. A translator that returns keys and option values instead of sentences keeps the
 * expectations independent of any language.
 */
import { ComAccessStage, type LastEvent, LastEventType } from 'src/core/records/message-enums'
import { TimeZone } from 'src/core/time/time-zones'
import { expect, it } from 'vitest'
import { getEventPreview, isToday } from './event-text'

/**
 * Cuts off the prefix that the event keys share and appends the option values, so the file key
 * with { count: 2 } becomes 'file 2'. Keys without that prefix, such as content.no_answer, stay
 * whole.
 */
const say = (key: string, options?: object) =>
  [key.replace('content.descriptions.connection_event_', ''), ...Object.values(options ?? {})].join(' ')
const t = Object.assign(say, { text: say })

// A call of 372,000 ms lasted 6 minutes and 12 seconds, hence 06:12; with 0 a reason stands in its
// place. The last row is forced past the type checker to reach the default branch.
it.each<[LastEvent, string | undefined, string]>([
  [{ type: LastEventType.Text, data: { text: 'buttons.ok' } }, undefined, 'buttons.ok'],
  [{ type: LastEventType.File, data: { count: 2 } }, 'file', 'file 2'],
  [{ type: LastEventType.Multimedia }, 'multiMedia', 'multimedia'],
  [{ type: LastEventType.InCall, data: { duration: 372_000, declined: false } }, 'inCall', 'incoming_call 06:12'],
  [
    { type: LastEventType.InCall, data: { duration: 0, declined: false } },
    'inCall',
    'incoming_call content.canceled_call',
  ],
  [
    { type: LastEventType.OutCall, data: { duration: 0, declined: true } },
    'outCall',
    'outgoing_call content.canceled_call',
  ],
  [
    { type: LastEventType.OutCall, data: { duration: 0, declined: false } },
    'outCall',
    'outgoing_call content.no_answer',
  ],
  [{ type: LastEventType.ComAccess, data: { stage: ComAccessStage.New } }, 'hand', 'communication_requested'],
  [
    { type: LastEventType.ComAccess, data: { stage: ComAccessStage.Accepted } },
    'lockInactiveDisabled',
    'access_granted',
  ],
  [{ type: 'System' } as unknown as LastEvent, undefined, ''],
])('%j', (event, icon, text) => {
  expect(getEventPreview(event, t)).toEqual({ ...(icon && { icon }), text })
})

it.each([
  [TimeZone.UTC, 0],
  [TimeZone.M8, 8],
  [TimeZone.P10, -10],
])('a day ends at midnight in the zone %s', (zone, hours) => {
  // This is 23:59:40 by the clock of the zone. Date.UTC carries surplus hours over: 23 + 8 gives
  // 07:59:40 UTC on the next day. Ten seconds later it is still the same day there, thirty seconds
  // later it is 00:00:10.
  const before = Date.UTC(2026, 4, 12, 23 + hours, 59, 40)
  expect([10_000, 30_000].map(later => isToday(before, before + later, zone))).toEqual([true, false])
})
