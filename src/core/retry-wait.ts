const LONGEST_JITTER_MS = 60_000

/**
 * How long to wait after so many failures in a row. The random part doubles with each: so a server that thousands wait for
 * can get up again.
 */
export const pickRetryWait = (failures: number, delayMs: number, jitterMs: number, random = Math.random): number =>
  delayMs + Math.floor(random() * Math.min(jitterMs * 2 ** failures, LONGEST_JITTER_MS))
