/*
 * Shows the app's version and counts taps on it: the tenth calls `toggleDebugger` and starts again
 * at zero.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { capitalize, Environment } from 'src/core/environment/environment'
import { useRoot } from '../../contexts'

const DEBUG_TAP_COUNT = 10
const DEBUG_TAP_RESET_MS = 2000

/** Taps in a row show the debug views, also where there is no keyboard. */
export const VersionText = observer(function VersionText() {
  const root = useRoot()
  // A ref, because counting needs no new render.
  const taps = useRef({ count: 0, reset: undefined as ReturnType<typeof setTimeout> | undefined })
  useEffect(() => {
    // The object stays the same throughout, so the cleanup finds the latest timer in it.
    const { current } = taps
    return () => clearTimeout(current.reset)
  }, [])
  const countTap = () => {
    const { current } = taps
    // Each tap restarts the wait, so the limit applies between two taps, not to all ten.
    clearTimeout(current.reset)
    current.count++
    if (current.count === DEBUG_TAP_COUNT) {
      current.count = 0
      root.toggleDebugger()
    } else {
      current.reset = setTimeout(() => {
        current.count = 0
      }, DEBUG_TAP_RESET_MS)
    }
  }
  return (
    <span onClick={countTap} onTouchStart={countTap}>
      version: {Environment.appVersion} {capitalize(Environment.envType)}
    </span>
  )
})
