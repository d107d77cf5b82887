/*
 * Builds a question or notice on top of `Modal`: glyph, title, description, free content and the
 * `ConfirmControls` that answer it. Buttons, keys, the overlay and an optional timer all end in
 * the same two callbacks, and closing is left to the owner. Whether the user asked for the dialog
 * is decided first, because it governs the focus, the overlay and how the description is
 * announced.
 */
import { type ReactNode, useEffect, useEffectEvent, useId } from 'react'
import { classNames } from '../class-names'
import { ConfirmControls } from '../ConfirmControls/ConfirmControls'
import { hasContent } from '../has-content'
import { Icon, type IconName } from '../Icon/Icon'
import { Modal, type ModalProps } from '../Modal/Modal'
import { useIsAsked } from '../own-press'
import styles from './ConfirmModal.module.css'

type PassedOn =
  'className' | 'boxClassName' | 'transparentOverlay' | 'fullHeight' | 'fullWidth' | 'disablePortal' | 'comesByItself'

export type ConfirmModalProps = Pick<ModalProps, PassedOn> & {
  title?: ReactNode
  description?: ReactNode
  /** After the description and before the content. */
  beforeContent?: ReactNode
  children?: ReactNode
  /** The glyph; the first one set wins. */
  warning?: boolean
  error?: boolean
  info?: boolean
  onCancel?: () => void
  onConfirm?: () => void
  hideCancelButton?: boolean
  hideSubmitButton?: boolean
  disabled?: boolean
  /** Looks disabled, but keeps the focus and still reacts: `onConfirm` has to look. */
  pseudoDisabled?: boolean
  /** Escape and Enter act on the dialog; Enter may have another meaning in it. */
  submitKeys?: boolean | 'Escape'
  cancelIcon?: IconName
  submitIcon?: IconName
  /** In place of the glyph. */
  cancelText?: string
  /** Confirms by itself after this many milliseconds. */
  autoCloseTimeout?: number
  nonClickableOverlay?: boolean
  alignLeft?: boolean
  noSidePaddings?: boolean
  contentClassName?: string
}

/**
 * With both `warning` and `error` set the result is 'warning'; with none set there is no glyph.
 */
function glyphOf({ warning, error, info }: ConfirmModalProps): IconName | null {
  if (warning) return 'warning'
  if (error) return 'error'
  return info ? 'information' : null
}

export function ConfirmModal(props: ConfirmModalProps) {
  const { title, description, children, onCancel, onConfirm, autoCloseTimeout, submitKeys = true } = props
  const id = useId()
  const isAsked = useIsAsked(props.comesByItself)
  const glyph = glyphOf(props)
  // One callback is enough for the row, unless both buttons are hidden. Without the row Escape and
  // Enter do nothing here either, since `ConfirmControls` is what listens for them.
  const hasControls = Boolean(onCancel || onConfirm) && !(props.hideCancelButton && props.hideSubmitButton)
  // Stays undefined without a description, so that no aria attribute points to an element that
  // isn't rendered.
  const textId = hasContent(description) ? `${id}-text` : undefined
  // The title names the dialog; without one the description does. In that case it is not used as
  // the description too, or it would be read twice. With neither, both ids are undefined.
  const labelledBy = hasContent(title) ? id : textId
  const describedBy = labelledBy === textId ? undefined : textId

  // Calls the `onConfirm` of the latest render, so a parent that passes a new function each time
  // doesn't restart the timer.
  const confirm = useEffectEvent(() => onConfirm?.())
  useEffect(() => {
    // Compared with undefined because 0 is a valid time. The cleanup stops the timer when the
    // dialog goes away or the time changes.
    if (autoCloseTimeout === undefined) return
    const timer = setTimeout(() => confirm(), autoCloseTimeout)
    return () => clearTimeout(timer)
  }, [autoCloseTimeout])

  // A click on the overlay cancels, or confirms where there is no `onCancel`. An unasked dialog
  // gets no `onClose` and no automatic focus on the input, so a stray click or key meant for
  // something else can't answer it.
  return (
    <Modal
      className={props.className}
      boxClassName={classNames(styles.box, props.noSidePaddings && styles.noSidePaddings, props.boxClassName)}
      transparentOverlay={props.transparentOverlay}
      fullHeight={props.fullHeight}
      fullWidth={props.fullWidth}
      disablePortal={props.disablePortal}
      comesByItself={!isAsked}
      labelledBy={labelledBy}
      describedBy={isAsked ? undefined : describedBy} // else the field below says it
      onClose={props.nonClickableOverlay || !isAsked ? undefined : (onCancel ?? onConfirm)}
    >
      {/* Takes the keys away from whatever had the focus, without raising a phone's keyboard. */}
      <input
        className={styles.focusTaker}
        readOnly
        autoFocus={isAsked}
        tabIndex={-1}
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
      />
      {glyph && <Icon name={glyph} size={40} className={classNames(styles.glyph, glyph === 'error' && styles.error)} />}
      {hasContent(title) && (
        <h2 id={id} className={styles.title}>
          {title}
        </h2>
      )}
      {hasContent(description) && (
        <div id={textId} className={classNames(styles.description, props.alignLeft && styles.alignLeft)}>
          {description}
        </div>
      )}
      {props.beforeContent}
      {hasContent(children) && <div className={classNames(styles.content, props.contentClassName)}>{children}</div>}
      {hasControls && (
        <ConfirmControls
          className={styles.controls}
          nativeSubmit={false}
          onCancel={onCancel}
          onSubmit={onConfirm}
          disabled={props.disabled}
          pseudoDisabled={props.pseudoDisabled}
          hideCancelButton={props.hideCancelButton}
          hideSubmitButton={props.hideSubmitButton}
          cancelIcon={props.cancelIcon}
          submitIcon={props.submitIcon}
          cancelText={props.cancelText}
          submitKeys={submitKeys}
        />
      )}
    </Modal>
  )
}
