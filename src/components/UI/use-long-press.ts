import { useEffect, useRef } from 'react'
import { followPress, type LongPressOptions } from './long-press'

/** Tells a short press from a long one; the returned function belongs to the control's `onPointerDown`. */
export function useLongPress(options: LongPressOptions): () => void {
  const latest = useRef(options)
  const forget = useRef<() => void>(undefined)
  useEffect(() => {
    latest.current = options
  })
  useEffect(() => () => forget.current?.(), [])
  return () => {
    forget.current?.()
    forget.current = followPress(() => latest.current)
  }
}
