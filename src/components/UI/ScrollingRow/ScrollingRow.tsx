import { type ReactNode, useEffect, useRef, useState, type WheelEvent } from 'react'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { classNames } from '../class-names'
import { useTranslation } from '../use-translation'
import styles from './ScrollingRow.module.css'

/** Where the row fades out. */
const FADE_PX = 24

/** Whatever has changed its place; only the row moves, and nothing around it. */
function revealChosen(row: HTMLElement) {
  const chosen = row.querySelector('[aria-current]')?.getBoundingClientRect()
  if (!chosen) return
  const { left, right } = row.getBoundingClientRect()
  row.scrollLeft += Math.min(0, chosen.left - left - FADE_PX) + Math.max(0, chosen.right - right + FADE_PX)
}

/** Tools and filters in one row, whatever the width: it scrolls sideways, and fades out where there is more. */
export function ScrollingRow({ className, children }: { className?: string; children: ReactNode }) {
  const language = useTranslation()
  const row = useRef<HTMLDivElement>(null)
  const strip = useRef<HTMLDivElement>(null)
  const [more, setMore] = useState({ before: false, after: false })
  const look = () => {
    if (!row.current) return
    const { scrollLeft, scrollWidth, clientWidth } = row.current
    const [before, after] = [Math.abs(scrollLeft) > 1, scrollWidth - clientWidth - Math.abs(scrollLeft) > 1]
    setMore(known => (known.before === before && known.after === after ? known : { before, after }))
  }
  useEffect(() => {
    const observer = new ResizeObserver(() => {
      if (row.current) revealChosen(row.current)
      look()
    })
    for (const { current } of [row, strip]) if (current) observer.observe(current)
    return () => observer.disconnect()
  }, [language]) // another one may begin at the other side
  // A plain wheel turns one way only, and there is no scroll bar to drag.
  const scroll = ({ currentTarget, deltaX, deltaY }: WheelEvent) => {
    if (!deltaX) currentTarget.scrollLeft += deltaY * getReadingDirection()
  }
  return (
    <div className={classNames(styles.row, className)}>
      <div
        ref={row}
        className={classNames(styles.window, more.before && styles.before, more.after && styles.after)}
        onScroll={look}
        onWheel={scroll}
      >
        <div ref={strip} className={styles.strip}>
          {children}
        </div>
      </div>
    </div>
  )
}
