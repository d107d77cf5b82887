import { Environment } from 'src/core/environment/environment'
import { Haptics } from 'src/core/plugins/haptics'

export type LongPressOptions = {
  /** Released before `debounce`. */
  onPress: () => void
  onLongPress: () => void
  /** Released after it. */
  onLongPressEnd: () => void
  /** Again and again while a long press with steps lasts, with 1, 2, 3 … */
  onLongPressIncrease?: (step: number) => void
  /** Milliseconds after which a press is long. */
  debounce?: number
  steps?: boolean
  maxSteps?: number
  /** Milliseconds between steps. */
  stepInterval?: number
}

const RELEASES = ['pointerup', 'pointercancel']

/** Follows a press that has just begun, wherever it is released. The returned function forgets it. */
export function followPress(getOptions: () => LongPressOptions): () => void {
  const { debounce = 600, steps = false, maxSteps = 5, stepInterval = 2000 } = getOptions()
  let isLong = false
  let stepTimer: ReturnType<typeof setInterval> | undefined
  const forget = () => {
    clearTimeout(timer)
    clearInterval(stepTimer)
    for (const release of RELEASES) document.removeEventListener(release, end)
  }
  const end = () => {
    forget()
    if (isLong) getOptions().onLongPressEnd()
    else getOptions().onPress()
  }
  const timer = setTimeout(() => {
    isLong = true
    if (Environment.isMobileApp) Haptics.impact({ style: 'MEDIUM' }).catch(() => undefined)
    getOptions().onLongPress()
    let step = 0
    if (!steps) return
    stepTimer = setInterval(() => {
      if (++step === maxSteps) clearInterval(stepTimer)
      getOptions().onLongPressIncrease?.(step)
    }, stepInterval)
  }, debounce)
  for (const release of RELEASES) document.addEventListener(release, end)
  return forget
}
