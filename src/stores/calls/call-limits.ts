import { reaction } from 'mobx'
import type { CallStore } from './call-store'

type Needs = '_session' | 'cIsIncoming' | 'cIsHolded' | 'declineCall' | 'closeCall' | 'setIsOverdue'

const LATE_MS = 5000
/** By then a device that has slept is connected again. */
const WAKING_MS = 20_000

/** A call that nobody takes, or that waits for too long, ends by itself. */
export function limitCall(call: Pick<CallStore, Needs>): (() => void)[] {
  const { userSettingsStore } = call._session
  const limit = (isWaiting: () => boolean, getLimit: () => number, end: () => void) => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const start = (ms: number) => {
      const due = Date.now() + ms
      // What was due while the device slept may have been answered on another one: the back end says so first.
      const finish = () => {
        if (Date.now() - due < LATE_MS) return end()
        call.setIsOverdue(true)
        timer = setTimeout(end, WAKING_MS)
      }
      timer = setTimeout(finish, ms)
    }
    const stopWatching = reaction(
      isWaiting,
      waits => {
        clearTimeout(timer)
        if (waits) start(getLimit())
      },
      { fireImmediately: true },
    )
    return () => {
      stopWatching()
      clearTimeout(timer)
    }
  }
  return [
    limit(
      () => call.cIsIncoming,
      () => userSettingsStore.oTerminateIncomingCallAfter,
      () => call.declineCall(true),
    ),
    limit(
      () => call.cIsHolded,
      () => userSettingsStore.oTerminateHeldCallAfter,
      () => call.closeCall(),
    ),
  ]
}
