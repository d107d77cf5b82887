import { type ReactNode, useRef } from 'react'
import { Button, ButtonTheme } from '../Button/Button'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import { useKeyPress } from '../use-key-press'
import { useTranslation } from '../use-translation'
import styles from './ConfirmControls.module.css'
import { isForDialog, markAnswered } from './shortcut-scope'

type Props = {
  /** The cancel button is there only with this. */
  onCancel?: () => void
  onSubmit?: () => void
  /** The submit button submits the form around it. */
  nativeSubmit?: boolean
  disabled?: boolean
  /** What is on its way can't be taken back. */
  cancelDisabled?: boolean
  /** Looks disabled but still reacts: a form shows its errors then. */
  pseudoDisabled?: boolean
  hideCancelButton?: boolean
  hideSubmitButton?: boolean
  /** Without a text a button shows its glyph. */
  cancelText?: ReactNode
  submitText?: ReactNode
  cancelIcon?: IconName
  submitIcon?: IconName
  /** Escape and Enter act; Enter may have another meaning in the dialog. */
  submitKeys?: boolean | 'Escape'
  className?: string
}

export function ConfirmControls(props: Props) {
  const { onCancel, onSubmit, nativeSubmit = true, disabled, cancelText, submitText, submitKeys = false } = props
  const t = useTranslation()
  const row = useRef<HTMLDivElement>(null)

  const answer = (action?: () => void) => (event: KeyboardEvent) => {
    if (!action || !row.current || !isForDialog(event, row.current)) return
    markAnswered(event)
    action()
  }
  useKeyPress('Escape', answer(onCancel ?? onSubmit), Boolean(submitKeys))
  useKeyPress('Enter', answer(onSubmit ? (disabled ? undefined : onSubmit) : onCancel), submitKeys === true)

  return (
    <div ref={row} className={classNames(styles.controls, props.className)}>
      {!props.hideCancelButton && onCancel && (
        <Button
          theme={ButtonTheme.Secondary}
          className={cancelText ? undefined : styles.glyph}
          label={cancelText ? undefined : t('buttons.cancel')}
          disabled={props.cancelDisabled}
          onClick={onCancel}
        >
          {cancelText || <Icon name={props.cancelIcon ?? 'times'} size={20} />}
        </Button>
      )}
      {!props.hideSubmitButton && (
        <Button
          type={nativeSubmit ? 'submit' : 'button'}
          className={submitText ? undefined : styles.glyph}
          label={submitText ? undefined : t('buttons.ok')}
          disabled={disabled}
          pseudoDisabled={props.pseudoDisabled}
          onClick={onSubmit}
        >
          {submitText || <Icon name={props.submitIcon ?? 'swift'} size={20} />}
        </Button>
      )}
    </div>
  )
}
