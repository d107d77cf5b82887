import { AsyncLocalStorage } from 'node:async_hooks'
import { vi } from 'vitest'

type Step = () => void

const running = new AsyncLocalStorage<Processor>()

/** What runs the code of one device, of several in a test. Whatever is due while it sleeps happens when it wakes. */
export class Processor {
  private due: Set<Step> | null = null

  /** Whose code it is that asks. */
  static get current() {
    return running.getStore()
  }

  /** For what others cause: it happens on the device that waits for it. */
  static bind(): (step: Step) => void {
    const { current } = Processor
    return step => (current ? current.run(step) : step())
  }

  get isAsleep() {
    return this.due !== null
  }

  run(step: Step) {
    if (this.due) this.due.add(step)
    else running.run(this, step)
  }

  sleep() {
    this.due ??= new Set()
  }

  wake() {
    const steps = this.due
    this.due = null
    for (const step of steps ?? []) if (steps?.has(step)) this.run(step)
  }

  forget(step: Step) {
    this.due?.delete(step)
  }
}

/** Timers belong to the device whose code has set them. */
export function shareTimers() {
  const timers = new Map<unknown, Step>()
  for (const [set, clear] of [
    ['setTimeout', 'clearTimeout'],
    ['setInterval', 'clearInterval'],
  ] as const) {
    const [start, stop] = [globalThis[set], globalThis[clear]]
    vi.stubGlobal(set, (callback: Step, ms?: number) => {
      const { current } = Processor
      if (!current) return start(callback, ms)
      const timer = start(() => current.run(callback), ms)
      timers.set(timer, () => current.forget(callback))
      return timer
    })
    vi.stubGlobal(clear, (timer?: ReturnType<typeof setTimeout>) => {
      timers.get(timer)?.()
      timers.delete(timer)
      stop(timer)
    })
  }
}
