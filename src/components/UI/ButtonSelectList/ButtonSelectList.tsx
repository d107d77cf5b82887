/*
 * Shows options as a radio group in which each row can be reached by Tab, and reports the chosen
 * value; the caller keeps it and passes it back.
 */
import type { KeyboardEvent } from 'react'
import styles from '../ActionButton/ActionButton.module.css'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import text from '../theme/text.module.css'

type Props<T> = {
  /**
   * Values must also differ as strings, which serve as keys.
   */
  options: readonly { value: T; label: string; icon?: IconName }[]
  value?: T
  onChange: (value: T) => void
}

/**
 * A div doesn't answer to keys by itself, so Enter and Space become a click.
 */
function pressByKey(event: KeyboardEvent<HTMLElement>) {
  if (event.key !== 'Enter' && event.key !== ' ') return
  // Otherwise Space would scroll the page.
  event.preventDefault()
  event.currentTarget.click()
}

export function ButtonSelectList<T>({ options, value, onChange }: Props<T>) {
  return (
    <div role="radiogroup">
      {options.map(option => (
        <div
          key={String(option.value)}
          role="radio"
          aria-checked={option.value === value}
          tabIndex={0}
          className={classNames(styles.row, styles.choice, option.value === value && styles.active)}
          onClick={() => onChange(option.value)}
          onKeyDown={pressByKey}
        >
          {option.icon && <Icon name={option.icon} size={20} />}
          <span className={text.cut}>{option.label}</span>
        </div>
      ))}
    </div>
  )
}
