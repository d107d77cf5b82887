import { reaction } from 'mobx'
import type { CallStore } from './call-store'

type Needs = '_session' | 'cIsIncoming' | 'cIsHolded' | 'declineCall' | 'closeCall'

/** A call that nobody takes, or that waits for too long, ends by itself. */
export function limitCall(call: Pick<CallStore, Needs>): (() => void)[] {
  const { userSettingsStore } = call._session
  const limit = (isWaiting: () => boolean, getLimit: () => number, end: () => void) => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const stopWatching = reaction(
      isWaiting,
      waits => {
        clearTimeout(timer)
        if (waits) timer = setTimeout(end, getLimit())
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
