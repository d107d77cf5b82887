import { Popover, usePopoverStore } from '@ariakit/react/popover'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { findFirst } from './first-field'
import styles from './Popup.module.css'

type Props = { anchor: HTMLElement; label: string; onClose: () => void; children: ReactNode }

/** Hangs on what opened it, outside of anything that scrolls. */
export function Popup({ anchor, label, onClose, children }: Props) {
  const popover = usePopoverStore({ open: true, setOpen: isOpen => isOpen || onClose(), placement: 'bottom-start' })
  const first = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    popover.setAnchorElement(anchor)
    // Ariakit would take what has the focus: in Safari no pressed button has it, and in an open list the option.
    popover.setDisclosureElement(anchor)
  }, [popover, anchor])
  return (
    <Popover
      store={popover}
      portal
      fixed
      overlap
      flip="top-start"
      gutter={2}
      initialFocus={first}
      // A calendar that is there at once has put it on the chosen day.
      autoFocusOnShow={target => !target?.closest('[role=dialog]')?.contains(document.activeElement)}
      ref={box => {
        first.current = box && findFirst(box)
      }}
      aria-label={label}
      className={styles.popup}
    >
      {children}
    </Popover>
  )
}
