import { useSyncExternalStore } from 'react'
import type { StopWatch } from 'src/core/time/stop-watch'

type Props = { watch: StopWatch; className?: string }

/** Shows how much time has passed; whoever has the watch starts and pauses it. */
export const Timer = ({ watch, className }: Props) => (
  <time role="timer" className={className}>
    {useSyncExternalStore(watch.subscribe, watch.getText)}
  </time>
)
