/** Ten calls at once, then one each five seconds: no hand rings the same person faster, however often it redials. */
const MAX_AT_ONCE = 10
const PAUSE_MS = 5000

/** Keeps programs from ringing somebody without end. */
export function createRingPace(now: () => number) {
  /** Of each two people: when the one may ring the other again had they always kept the pause. */
  const due = new Map<string, number>()
  return {
    /** Takes down that it rings, unless that would be too much. */
    mayRing(fromId: string, toId: string): boolean {
      const pair = `${fromId} ${toId}`
      const next = Math.max(due.get(pair) ?? 0, now()) + PAUSE_MS
      const isSlow = next <= now() + MAX_AT_ONCE * PAUSE_MS
      if (isSlow) due.set(pair, next)
      return isSlow
    },
    forgetOld() {
      for (const [pair, time] of due) if (time <= now()) due.delete(pair)
    },
  }
}
