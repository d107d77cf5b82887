import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { getReadingDirection } from 'src/core/reading-direction'
import { focusFirst, useDismiss } from './layers'
import { placePopup } from './place-popup'
import styles from './Popup.module.css'

type Props = { anchor: HTMLElement; label: string; onClose: () => void; children: ReactNode }

/** Hangs on what opened it, outside of anything that scrolls. */
export function Popup({ anchor, label, onClose, children }: Props) {
  const popup = useRef<HTMLDivElement>(null)
  useDismiss(popup, onClose)

  useLayoutEffect(() => {
    const element = popup.current!
    const place = () => {
      const { offsetWidth: width, offsetHeight: height } = element
      const room = { width: document.documentElement.clientWidth, height: window.innerHeight }
      const { left, top } = placePopup(
        anchor.getBoundingClientRect(),
        { width, height },
        room,
        getReadingDirection() < 0,
      )
      Object.assign(element.style, { left: `${left}px`, top: `${top}px` })
    }
    place()
    focusFirst(element)
    const observer = new ResizeObserver(place)
    observer.observe(element)
    observer.observe(document.documentElement)
    return () => {
      observer.disconnect()
      if (element.contains(document.activeElement) || document.activeElement === document.body) anchor.focus()
    }
  }, [anchor])

  return createPortal(
    <div ref={popup} role="dialog" aria-label={label} className={styles.popup}>
      {children}
    </div>,
    document.body,
  )
}
