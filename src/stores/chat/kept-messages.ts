/** The times of the first and the last message in sight. */
export type InSight = { newest: number; oldest: number }

/** With more than so many beyond what is in sight, some are let go; not one by one. */
const MAX_BEYOND = 400
const KEPT_BEYOND = 300

/** Which part of the messages, given by their times from the newest on, is kept. Without a view it is their beginning. */
export function findKept(times: readonly number[], inSight: InSight | null): [start: number, end: number] {
  const above = inSight ? times.filter(time => time > inSight.newest).length : 0
  const below = times.length - (inSight ? times.filter(time => time >= inSight.oldest).length : 0)
  return [
    above > MAX_BEYOND ? above - KEPT_BEYOND : 0,
    below > MAX_BEYOND ? times.length - below + KEPT_BEYOND : times.length,
  ]
}
