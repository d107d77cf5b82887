/*
 * Shows an opener and, while `rect` is set, a popup anchored to it through a portal. `rect` is
 * both the anchor and the open state: opening measures the wrapper, closing sets it to null.
 * Presses, the down arrow, hovering and `forceToShow` share `open`, and the ways of closing share
 * `close`. An effect reports the state to `onToggle` on mounting and after each change.
 */
import {
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { Button } from '../Button/Button'
import { classNames } from '../class-names'
import type { IconName } from '../Icon/Icon'
import { Portal, PortalTarget } from '../Portal/Portal'
import { FloatActions, type FloatActionsProps } from './FloatActions'
import styles from './PopupActions.module.css'

const HOVER_OPEN_DELAY = 300

type Toggle = (event?: SyntheticEvent | Event) => void

type Props = Pick<FloatActionsProps, 'hasFields' | 'horizontal' | 'getPopupClassName'> & {
  /** The rows of the menu, see `ActionButton`; what has fields closes by the given function. */
  children: (close: () => void) => ReactNode
  renderOpener?: (isOpen: boolean, toggle: Toggle) => ReactNode
  openerIcon?: IconName
  openerTooltipText?: string
  openerClassName?: string
  /** Highlighted while closed too. */
  openerActive?: boolean
  disabled?: boolean
  showOnHover?: boolean
  /** Opens as soon as it turns true. */
  forceToShow?: boolean
  onToggle?: (isOpen: boolean) => void
  onClose?: () => void
  className?: string
}

/** A button that opens a menu; the menu stays where it opened. */
export function PopupActions(props: Props) {
  const { renderOpener, showOnHover, forceToShow, onToggle, onClose } = props
  const [element, setElement] = useState<HTMLDivElement | null>(null)
  // Memoized because `FloatActions` has this object among the dependencies of an effect; a new one
  // per render would attach its listeners again each time.
  const openerRef = useMemo(() => ({ current: element }), [element])
  const [rect, setRect] = useState<DOMRect | null>(null)
  const [isHovered, setHovered] = useState(false)
  const id = useId()
  const hoverTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isOpen = rect !== null

  const open = (byHovering = false) => {
    setRect(element?.getBoundingClientRect() ?? null)
    setHovered(byHovering)
  }
  const close = () => {
    setRect(null)
    onClose?.()
  }
  // The opener is passed on as `openerRef`, so a press on it doesn't count as outside. Otherwise
  // the press would close the popup and the click would open it again.
  const toggle: Toggle = event => {
    event?.stopPropagation()
    if (isOpen || !element) close()
    else open()
  }

  const openNow = useEffectEvent(open)
  // Depends on the flag and the element alone: a popup that the user closes stays closed while the
  // flag is still true.
  useLayoutEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- the place is known once the element is laid out
    if (forceToShow && element) openNow()
  }, [forceToShow, element])

  const report = useEffectEvent((state: boolean) => onToggle?.(state))
  useEffect(() => {
    // After a click during the delay, the timer would open the popup a second time and mark it as
    // hovered.
    if (isOpen) clearTimeout(hoverTimer.current)
    report(isOpen)
  }, [isOpen])
  useEffect(() => () => clearTimeout(hoverTimer.current), [])

  const hover = showOnHover && {
    onMouseEnter: () => {
      // The last argument reaches `open` as `byHovering`, which leaves the focus where it is.
      if (!isOpen) hoverTimer.current = setTimeout(open, HOVER_OPEN_DELAY, true)
    },
    // React passes events along its own tree, so moving from the opener into the portalled popup
    // isn't leaving.
    onMouseLeave: () => {
      clearTimeout(hoverTimer.current)
      if (isOpen) close()
    },
  }

  const openByKey = (event: KeyboardEvent) => {
    // Keys from the popup bubble up to here too; while it is open, the arrows belong to its rows.
    if (isOpen || event.key !== 'ArrowDown' || event.defaultPrevented) return
    event.preventDefault()
    open()
  }

  return (
    <div
      id={id}
      ref={setElement}
      className={classNames(styles.actions, (isOpen || props.openerActive) && styles.active, props.className)}
      onKeyDown={openByKey}
      {...hover}
    >
      {renderOpener ? (
        renderOpener(isOpen, toggle)
      ) : (
        <Button
          icon={props.openerIcon ?? 'dots'}
          tooltipText={props.openerTooltipText}
          className={props.openerClassName}
          active={isOpen || props.openerActive}
          expanded={isOpen}
          opens={props.hasFields ? 'dialog' : 'menu'}
          disabled={props.disabled}
          onClickEvent={toggle}
        />
      )}
      {rect && (
        <Portal target={PortalTarget.Actions}>
          <FloatActions
            actionsRect={rect}
            onClose={close}
            openerRef={openerRef}
            leavesFocus={isHovered}
            getPopupClassName={props.getPopupClassName}
            hasFields={props.hasFields}
            horizontal={props.horizontal}
            labelledBy={id}
          >
            {props.children(close)}
          </FloatActions>
        </Portal>
      )}
    </div>
  )
}
