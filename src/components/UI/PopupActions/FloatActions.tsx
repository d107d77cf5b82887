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
import { ActionsMenu } from './ActionsMenu'
import styles from './FloatActions.module.css'
import { type ActionsRect, placePopup } from './place-popup'

export type FloatActionsProps = {
  /** The anchor, in window coordinates. */
  actionsRect: ActionsRect
  onClose: () => void
  /** Presses in it are not outside. */
  openerRef?: RefObject<HTMLElement | null>
  /** Keys stay with whoever writes: it opened by hovering. */
  leavesFocus?: boolean
  getPopupClassName?: (opensUp: boolean, alignedRight: boolean) => string | undefined
  /** Holds fields or pictures instead of rows of actions: no menu, Tab goes from one to the next. */
  hasFields?: boolean
  /** The rows stand beside each other, as tools do: left and right go through them. */
  horizontal?: boolean
  /** The id of the element that names the popup, or the name itself. */
  labelledBy?: string
  label?: string
  /** `ActionButton`, `ActionSubmenu` and `Separator`. */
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

/**
 * The popup by itself: `PopupActions` opens it from a button, `ContextMenu` at the pointer. Its rows are Ariakit's. The
 * library's popover places a box of its own around them: on a phone, the viewer's tools would be 242 pixels wide, not
 * as wide as the window. Each menu would take 9 ms to open instead of 6.
 */
export function FloatActions(props: FloatActionsProps) {
  const { actionsRect, onClose, openerRef, getPopupClassName, hasFields, children } = props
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
  const focusedInside = useRef<EventTarget>(null)
  const noteFocus = ({ target }: SyntheticEvent) => {
    focusedInside.current = target
  }
  useBorrowedFocus(popup, !props.leavesFocus)
  useLayoutEffect(() => {
    // Who works with keys goes on at the first row.
    if (popup.current?.matches(':focus-visible')) popup.current.querySelector<HTMLElement>('[role^=menuitem]')?.focus()
  }, [popup])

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
    // A dialog has opened by itself, such as that of a call: nothing may lie over it.
    const handleFocus = ({ target }: FocusEvent) => {
      const dialog = target instanceof Element && target.closest('[aria-modal=true]')
      if (dialog && target !== focusedInside.current && !dialog.contains(openerRef?.current ?? null)) close()
    }
    document.addEventListener('focusin', handleFocus)
    window.addEventListener('blur', handleBlur)
    window.addEventListener('scroll', handleScroll, true)
    return () => {
      document.removeEventListener('focusin', handleFocus)
      window.removeEventListener('blur', handleBlur)
      window.removeEventListener('scroll', handleScroll, true)
    }
  }, [popup, openerRef])

  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    event.stopPropagation()
    onClose()
  }

  const box = {
    ref: popup,
    tabIndex: -1,
    'aria-labelledby': props.labelledBy,
    'aria-label': props.label,
    style: position,
    className: classNames(
      styles.popup,
      props.horizontal && styles.horizontal,
      getPopupClassName?.(opensUp, alignedRight),
    ),
    onClick: (event: SyntheticEvent) => event.stopPropagation(),
    onMouseDownCapture: notePress,
    onTouchStartCapture: notePress,
    onFocusCapture: noteFocus,
    onKeyDown: handleKeyDown,
  }
  return hasFields ? (
    <div role="dialog" {...box}>
      {children}
    </div>
  ) : (
    <ActionsMenu {...box} horizontal={props.horizontal} onClose={onClose}>
      {children}
    </ActionsMenu>
  )
}
