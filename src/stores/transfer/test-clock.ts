import { AsyncLocalStorage } from 'node:async_hooks'
import { vi } from 'vitest'

/** One run of the app on one device: what it has begun goes on in its name, waits while it sleeps, and ends with it. */
export type Process = { readonly deviceId: string; isOver: boolean; isAsleep: boolean }

const processes = new AsyncLocalStorage<Process>()

export const currentDeviceId = () => processes.getStore()?.deviceId ?? ''
export const runIn = <T>(process: Process, work: () => T): T => processes.run(process, work)

type Timer = { at: number; every: number | null; process: Process | undefined; work: () => unknown }

/** Of a period that is passed over, intervals are called so often at most: nobody waits for them. */
const CALLS_IN_PERIOD = 40

/** Time that goes on only when it is told to, for all processes of a test. */
export class TestClock {
  private readonly timers = new Map<number, Timer>()
  private count = 0
  private interval = 0

  constructor() {
    const add = (
      work: (...values: unknown[]) => unknown,
      wait: number | undefined,
      repeats: boolean,
      values: unknown[],
    ) => {
      const every = Math.max(Math.floor(wait || 0), repeats ? 1 : 0)
      const process = processes.getStore()
      this.timers.set(++this.count, {
        at: Date.now() + every,
        every: repeats ? every : null,
        process,
        work: () => work(...values),
      })
      return this.count
    }
    const remove = (id: number) => void this.timers.delete(id)
    vi.stubGlobal('setTimeout', (work: () => unknown, wait?: number, ...values: unknown[]) =>
      add(work, wait, false, values),
    )
    vi.stubGlobal('setInterval', (work: () => unknown, wait?: number, ...values: unknown[]) =>
      add(work, wait, true, values),
    )
    vi.stubGlobal('clearTimeout', remove)
    vi.stubGlobal('clearInterval', remove)
  }

  /** For a period of this length. */
  thin(period: number) {
    this.interval = period / CALLS_IN_PERIOD
  }

  /** Runs what is due next, up to `end`. False when nothing is. */
  step(end: number): boolean {
    let next: [number, Timer] | undefined
    for (const entry of this.timers) {
      const [id, timer] = entry
      if (timer.process?.isOver) this.timers.delete(id)
      else if (!timer.process?.isAsleep && timer.at <= end && (!next || timer.at < next[1].at)) next = entry
    }
    if (!next) return false
    const [id, timer] = next
    if (timer.at > Date.now()) vi.setSystemTime(timer.at)
    if (timer.every === null) this.timers.delete(id)
    else timer.at = Date.now() + Math.max(timer.every, this.interval)
    if (timer.process) runIn(timer.process, timer.work)
    else timer.work()
    return true
  }

  end() {
    this.timers.clear()
  }
}
