import type { MouseEventHandler, ReactNode, Ref } from 'react'
import { classNames } from '../class-names'
import { ErrorMessage } from '../ErrorMessage/ErrorMessage'
import styles from './Field.module.css'
import { errorId, labelText } from './field-props'

type Props = {
  /** The native element's id. */
  id?: string
  label?: string
  required?: boolean
  error?: string
  disabled?: boolean
  /** The label stands above the text. */
  filled: boolean
  /** Turns the field red without a text below it. */
  invalid?: boolean
  className?: string
  /** At the right end of the line: the field's own buttons and what the host adds. */
  buttons?: ReactNode
  /** Hangs on the line: a list, a calendar. */
  layer?: ReactNode
  lineRef?: Ref<HTMLDivElement>
  onLinePress?: MouseEventHandler<HTMLDivElement>
  children: ReactNode
}

/** The look that all fields share: text on a line with upturned ends, the label in it or above it, the error below. */
export function Field({ id, label, required, error, disabled, filled, invalid, className, ...rest }: Props) {
  const text = labelText(label, required)
  return (
    <div
      className={classNames(
        styles.field,
        filled && styles.filled,
        (error || invalid) && styles.invalid,
        disabled && styles.disabled,
        className,
      )}
    >
      {text && (
        <label htmlFor={id} className={styles.label}>
          {text}
        </label>
      )}
      <div ref={rest.lineRef} className={styles.line} onMouseDown={rest.onLinePress}>
        {rest.children}
        {rest.buttons}
        {rest.layer}
      </div>
      {error && <ErrorMessage id={errorId(id)} className={styles.error} message={error} />}
    </div>
  )
}
