import { labelled } from 'src/core/language/i18n'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { classNames } from 'src/components/UI/class-names'
import { useTranslation } from 'src/components/UI/use-translation'
import { getReadingDirection } from 'src/core/language/reading-direction'
import styles from './CallTiles.module.css'
import { countBeyond } from './count-beyond'

/** Everybody in small. Whoever is beyond an edge is counted there, and a press leads to them. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function Strip({ count, children }: { count: number; children: ReactNode }) {
  const t = useTranslation()
  const list = useRef<HTMLDivElement>(null)
  const [beyond, setBeyond] = useState({ before: 0, after: 0 })
  const look = () => {
    if (!list.current) return
    const next = countBeyond(list.current, count)
    setBeyond(known => (known.before === next.before && known.after === next.after ? known : next))
  }
  useEffect(() => {
    const observer = new ResizeObserver(look) // also looks at once
    observer.observe(list.current!)
    return () => observer.disconnect()
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- somebody who comes or goes changes no size
  }, [count])
  const showMark = (number: number, way: -1 | 1) =>
    number > 0 && (
      <button
        type="button"
        className={classNames(styles.beyond, way < 0 && styles.before)}
        aria-label={labelled(t('content.labels.call_tiles'), `+${number}`)}
        onClick={() => {
          const { clientWidth, clientHeight } = list.current!
          const part = way * 0.75 // of the two directions, the strip scrolls in one
          list.current!.scrollBy(part * clientWidth * getReadingDirection(), part * clientHeight)
        }}
      >
        <bdi dir="ltr">+{number}</bdi>
      </button>
    )
  return (
    <div className={styles.strip}>
      <div ref={list} className={styles.list} onScroll={look}>
        {children}
      </div>
      {showMark(beyond.before, -1)}
      {showMark(beyond.after, 1)}
    </div>
  )
}
