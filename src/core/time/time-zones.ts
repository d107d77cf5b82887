/** Fixed offsets from UTC, without daylight saving: M is west of it, P east. */
export enum TimeZone {
  M12 = 'M12',
  M11 = 'M11',
  M10 = 'M10',
  M9 = 'M9',
  M8 = 'M8',
  M7 = 'M7',
  M6 = 'M6',
  M5 = 'M5',
  M4 = 'M4',
  M3 = 'M3',
  M2 = 'M2',
  M1 = 'M1',
  UTC = 'UTC',
  P1 = 'P1',
  P2 = 'P2',
  P3 = 'P3',
  P4 = 'P4',
  P5 = 'P5',
  P6 = 'P6',
  P7 = 'P7',
  P8 = 'P8',
  P9 = 'P9',
  P10 = 'P10',
  P11 = 'P11',
  P12 = 'P12',
  P13 = 'P13',
  P14 = 'P14',
}

function describe(zone: TimeZone): { name: string; hoursOffset: number } {
  if (zone === TimeZone.UTC) return { name: 'UTC', hoursOffset: 0 }
  const hours = Number(zone.slice(1))
  const isWest = zone.startsWith('M')
  return { name: `UTC${isWest ? '-' : '+'}${String(hours).padStart(2, '0')}`, hoursOffset: isWest ? -hours : hours }
}

const ZONES = Object.values(TimeZone)

export const TIME_ZONES = Object.fromEntries(ZONES.map(zone => [zone, describe(zone)])) as Readonly<
  Record<TimeZone, { name: string; hoursOffset: number }>
>

export const TIME_ZONE_OPTIONS = ZONES.map(value => ({ label: TIME_ZONES[value].name, value }))

/** The zone whose offset the device has now; UTC where it isn't a whole number of hours. */
export function getLocalTimezone(now = new Date()): TimeZone {
  const hours = -now.getTimezoneOffset() / 60
  return ZONES.find(zone => TIME_ZONES[zone].hoursOffset === hours) ?? TimeZone.UTC
}
