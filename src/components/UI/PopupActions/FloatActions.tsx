import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { classNames } from '../class-names'
import { useBorrowedFocus } from '../use-borrowed-focus'
import { useClickOutside } from '../use-click-outside'
import styles from './FloatActions.module.css'
import { type ActionsRect, placePopup } from './place-popup'

type Props = {
  /** The anchor, in window coordinates. */
  actionsRect: ActionsRect
  onClose: () => void
  /** Presses in it are not outside. */
  openerRef?: RefObject<HTMLElement | null>
  getPopupClassName?: (opensUp: boolean, alignedRight: boolean) => string | undefined
  children?: ReactNode
}

/** A popup that fits has no limits, and doesn't clip what opens from inside it. */
function limitTo(room: { width: number; height: number }, popup: HTMLElement) {
  popup.style.maxHeight = popup.style.maxWidth = popup.style.minWidth = ''
  popup.classList.remove(styles.scrolls)
  const { width, height } = popup.getBoundingClientRect()
  if (height > room.height) popup.style.maxHeight = `${room.height}px`
  if (width > room.width) Object.assign(popup.style, { maxWidth: `${room.width}px`, minWidth: '0' })
  popup.classList.toggle(styles.scrolls, height > room.height || width > room.width)
}

export function FloatActions({ actionsRect, onClose, openerRef, getPopupClassName, children }: Props) {
  const view = { width: document.documentElement.clientWidth, height: window.innerHeight }
  const { opensUp, alignedRight, position, room } = placePopup(actionsRect, view)

  // Dialogs and popups that were opened from inside lie elsewhere on the page, but their presses pass through here.
  const pressedInside = useRef<EventTarget>(null)
  const notePress = ({ target }: SyntheticEvent) => {
    pressedInside.current = target
  }
  const [popup] = useClickOutside<HTMLDivElement, HTMLElement>(pressed => {
    if (pressed !== pressedInside.current) onClose()
  }, openerRef)
  useBorrowedFocus(popup, before => Boolean(openerRef?.current?.contains(before)))

  useLayoutEffect(() => {
    if (popup.current) limitTo({ width: room.width, height: room.height }, popup.current)
  }, [popup, room.height, room.width])

  const close = useEffectEvent(onClose)
  useEffect(() => {
    const handleBlur = () => close()
    const handleScroll = ({ target }: Event) => {
      const moved = target instanceof Node && !target.contains(popup.current) && !popup.current?.contains(target)
      if (moved) close()
    }
    window.addEventListener('blur', handleBlur)
    window.addEventListener('scroll', handleScroll, true)
    return () => {
      window.removeEventListener('blur', handleBlur)
      window.removeEventListener('scroll', handleScroll, true)
    }
  }, [popup])

  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    event.stopPropagation()
    onClose()
  }

  return (
    <div
      ref={popup}
      tabIndex={-1}
      style={position}
      className={classNames(styles.popup, getPopupClassName?.(opensUp, alignedRight))}
      onClick={event => event.stopPropagation()}
      onMouseDownCapture={notePress}
      onTouchStartCapture={notePress}
      onKeyDown={handleKeyDown}
    >
      {children}
    </div>
  )
}
