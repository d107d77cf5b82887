import { formatDuration } from '../language/formatters'

const SECOND = 1000

type Options = {
  /** It ends by itself when it has counted so many milliseconds, pauses left out. */
  maxTime?: number
  onEnd?: () => void
}

/** Counts time with pauses, and tells each second that has passed, in a covered window too. */
export class StopWatch {
  /** Before the last pause. */
  private counted = 0
  private startedAt = 0
  private isActive = false
  private timer: ReturnType<typeof setTimeout> | undefined
  private readonly listeners = new Set<() => void>()

  constructor(private readonly options: Options = {}) {}

  /** From now, or from a moment that has passed: milliseconds since 1970. */
  start = (startTime = Date.now()) => {
    this.counted = Date.now() - startTime
    this.resume()
  }

  togglePause = () => {
    if (this.isActive) this.pause()
    else this.resume()
  }

  stop = () => {
    this.pause()
    this.counted = 0
    this.tell()
  }

  getDuration = () => this.counted + (this.isActive ? performance.now() - this.startedAt : 0)

  getText = () => formatDuration(this.getDuration())

  subscribe = (listener: () => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  private tell() {
    for (const listener of this.listeners) listener()
  }

  private resume() {
    this.startedAt = performance.now()
    this.isActive = true
    this.tick()
  }

  private pause() {
    this.counted = this.getDuration()
    this.isActive = false
    clearTimeout(this.timer)
  }

  private tick = () => {
    clearTimeout(this.timer)
    const { maxTime = Infinity, onEnd } = this.options
    const total = this.getDuration()
    this.tell()
    if (total >= maxTime) {
      this.pause()
      onEnd?.()
    } else this.timer = setTimeout(this.tick, Math.min(SECOND - (total % SECOND), maxTime - total))
  }
}
