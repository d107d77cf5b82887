type Entry = { type: 'Timeout' | 'Interval'; callback: () => unknown; since: number; ms: number }

const TICK = 1000

function reportFailure(name: string, error: unknown) {
  console.error(`Timer ${name} failed`, error)
}

/** Named, coarse timers on one shared ticker: a second registration under a name replaces the first. */
export class TimerRegistry {
  static readonly subscriptions = new Map<string, Entry>()
  static timer: ReturnType<typeof setInterval> | null = null

  static timeout(name: string, callback: () => unknown, ms: number) {
    TimerRegistry.add(name, { type: 'Timeout', callback, since: Date.now(), ms })
  }

  static interval(name: string, callback: () => unknown, ms: number) {
    TimerRegistry.add(name, { type: 'Interval', callback, since: Date.now(), ms })
  }

  static remove(name: string) {
    TimerRegistry.subscriptions.delete(name)
    if (TimerRegistry.subscriptions.size || TimerRegistry.timer === null) return
    clearInterval(TimerRegistry.timer)
    TimerRegistry.timer = null
  }

  private static add(name: string, entry: Entry) {
    TimerRegistry.timer ??= setInterval(TimerRegistry.tick, TICK)
    TimerRegistry.subscriptions.set(name, entry)
  }

  private static tick() {
    for (const name of [...TimerRegistry.subscriptions.keys()]) {
      const entry = TimerRegistry.subscriptions.get(name)
      if (!entry || Date.now() - entry.since < entry.ms) continue
      // Before the call: the callback may set a timer of the same name, which must stay.
      if (entry.type === 'Timeout') TimerRegistry.remove(name)
      TimerRegistry.call(name, entry)
      entry.since = Date.now()
    }
  }

  /** One failing callback must not stop the others. */
  private static call(name: string, { callback }: Entry) {
    try {
      const result = callback()
      if (result instanceof Promise) result.catch(error => reportFailure(name, error))
    } catch (error) {
      reportFailure(name, error)
    }
  }
}
