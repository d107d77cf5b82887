const MAX_TIME = Date.UTC(9999, 11, 31)

/** Whether a number of milliseconds is a date that every formatter can write, in each time zone. */
export const isPossibleTime = (time: unknown): time is number => typeof time === 'number' && Math.abs(time) <= MAX_TIME // also false for NaN

/** For the `dateTime` of a <time> element. */
export const writeIsoTime = (time: number): string | undefined =>
  isPossibleTime(time) ? new Date(time).toISOString() : undefined
