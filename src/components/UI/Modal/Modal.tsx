import { type KeyboardEvent, type MouseEvent, type ReactNode, useContext, useLayoutEffect, useRef } from 'react'
import { classNames } from '../class-names'
import { Portal, PortalTarget } from '../Portal/Portal'
import { useIsAsked } from '../own-press'
import { useBorrowedFocus } from '../use-borrowed-focus'
import { useSettled } from '../use-settled'
import { ModalLayerContext, PanelModalPortalContext } from './dialog-places'
import styles from './Modal.module.css'

export type ModalProps = {
  children: ReactNode
  /** Called when the overlay is clicked; without it the overlay does nothing. */
  onClose?: () => void
  transparentOverlay?: boolean
  /** As high as the container, but 320 to 720 pixels. */
  fullHeight?: boolean
  /** 90 % of the width, at least 320 pixels. */
  fullWidth?: boolean
  /** Render in place: the overlay then covers the nearest positioned ancestor. */
  disablePortal?: boolean
  className?: string
  boxClassName?: string
  /** Others bring it up, or (false) somebody here by a press that the page can't see; else the last press tells. */
  comesByItself?: boolean
  /** The id of the element that names the dialog, or the name itself. */
  labelledBy?: string
  describedBy?: string
  label?: string
}

const FOCUSABLE = 'a[href],button:not([disabled]),input:not([disabled],[tabindex="-1"]),select,textarea,[tabindex="0"]'

/** A window-wide dialog covers everything else, so Tab goes round inside it. */
function keepFocusInside(event: KeyboardEvent<HTMLElement>) {
  if (event.key !== 'Tab') return
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>(FOCUSABLE)]
  const [first, last] = event.shiftKey ? [stops.at(-1), stops[0]] : [stops[0], stops.at(-1)]
  if (!first || (document.activeElement !== last && stops.includes(document.activeElement as HTMLElement))) return
  event.preventDefault()
  first.focus()
}

/** What a panel's dialogs cover is out of reach for Tab and screen readers too. */
function useCoveredPanel(container: HTMLElement | null) {
  useLayoutEffect(() => {
    if (!container) return
    const cover = () => {
      const isCovered = container.querySelector('[role=dialog]') !== null
      let covered = container.previousElementSibling
      for (; covered; covered = covered.previousElementSibling) covered.toggleAttribute('inert', isCovered)
    }
    cover()
    // Others may go together with this one.
    return () => queueMicrotask(cover)
  }, [container])
}

/**
 * What opens without a press of the person here is no trap: it leaves the focus to what it doesn't cover, no key that was
 * meant for something else answers it, and its buttons wait until a press that is on its way has arrived.
 *
 * The sign-in loads it: Ariakit's dialog would add 19 KB to that.
 */
export function Modal(props: ModalProps) {
  const { onClose, disablePortal } = props
  const panelContainer = useContext(PanelModalPortalContext)
  const layer = useContext(ModalLayerContext)
  const pressedInside = useRef(false)
  const isPressed = useRef(false)
  const box = useRef<HTMLDivElement>(null)
  useCoveredPanel(disablePortal ? null : panelContainer)
  const coversWindow = !disablePortal && !panelContainer
  const isAsked = useIsAsked(props.comesByItself)
  const isSettled = useSettled(true, isAsked)
  // Gives the focus back to what is uncovered by then.
  useBorrowedFocus(box, ({ parentElement: overlay }, lender) => {
    if (isAsked || coversWindow) return true
    const isCovered = (disablePortal ? overlay?.offsetParent : panelContainer?.parentElement)?.contains(lender)
    if (!isCovered) overlay?.setAttribute('role', 'alert') // whoever hears the page would not notice
    return Boolean(isCovered)
  })

  /** The second press of a double click is meant for what has opened the dialog. */
  const keepAway = (event: MouseEvent) => {
    isPressed.current ||= event.detail < 2
    if (isPressed.current) return
    event.preventDefault()
    event.stopPropagation()
  }
  const handleClick = (event: MouseEvent) => {
    // Dialogs sit inside rows and forms of the component tree: their clicks are nobody else's.
    event.stopPropagation()
    const stays = pressedInside.current || event.target !== event.currentTarget
    pressedInside.current = false
    if (!stays && isSettled) onClose?.()
  }

  const overlay = (
    <fieldset role="presentation" disabled={!isSettled} data-unasked={isAsked ? undefined : ''} className={styles.all}>
      <div
        className={classNames(
          styles.overlay,
          coversWindow && styles.coversWindow,
          props.transparentOverlay && styles.transparent,
          onClose && styles.clickable,
          props.className,
        )}
        onMouseDownCapture={keepAway}
        onClickCapture={keepAway}
        onMouseDown={event => {
          pressedInside.current = event.target !== event.currentTarget
          if (pressedInside.current) return
          event.preventDefault() // else nothing would have the focus, and no key would reach the dialog
          box.current?.focus({ preventScroll: true })
        }}
        onClick={handleClick}
      >
        <div
          ref={box}
          role="dialog"
          aria-modal={coversWindow || undefined}
          aria-labelledby={props.labelledBy}
          aria-describedby={props.describedBy}
          aria-label={props.label}
          tabIndex={-1}
          className={classNames(
            styles.box,
            props.fullHeight && styles.fullHeight,
            props.fullWidth && styles.fullWidth,
            props.boxClassName,
          )}
          onKeyDown={coversWindow ? keepFocusInside : undefined}
        >
          {props.children}
        </div>
      </div>
    </fieldset>
  )
  if (disablePortal) return overlay
  return (
    <Portal target={PortalTarget.Modal} element={layer ?? panelContainer}>
      {overlay}
    </Portal>
  )
}
