/** A rate limiter for what others bring about: each of them has `atOnce` turns, and then one in each pause. */
export class Pace {
  /** When the next turn would come had the pause always been kept. */
  private readonly due = new Map<string, number>()

  constructor(
    private readonly atOnce: number,
    private readonly pauseMs: number,
    private readonly now = () => performance.now(),
  ) {}

  /** Takes a turn and answers 0, or answers how long it is until there is one. */
  take(who: string): number {
    const now = this.now()
    for (const [other, due] of this.due) {
      if (due > now) break
      this.due.delete(other)
    }
    const due = Math.max(this.due.get(who) ?? 0, now)
    const wait = due - now - (this.atOnce - 1) * this.pauseMs
    if (wait > 0) return wait
    this.due.delete(who) // those who came last stand last
    this.due.set(who, due + this.pauseMs)
    return 0
  }
}
