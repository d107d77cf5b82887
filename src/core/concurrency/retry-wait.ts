const LONGEST_JITTER_MS = 60_000
/** By then even a millisecond has become the longest. After days it would be infinite, of which nothing is no number. */
const MOST_DOUBLINGS = 16

/**
 * How long to wait after so many failures in a row. The random part doubles with each: so a server that thousands wait for
 * can get up again.
 */
export const pickRetryWait = (failures: number, delayMs: number, jitterMs: number, random = Math.random): number =>
  delayMs + Math.floor(random() * Math.min(jitterMs * 2 ** Math.min(failures, MOST_DOUBLINGS), LONGEST_JITTER_MS))
