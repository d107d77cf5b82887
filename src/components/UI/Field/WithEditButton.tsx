import type { ReactNode } from 'react'
import { InputButtonIcon } from '../InputButtonIcon/InputButtonIcon'
import { useTranslation } from '../use-translation'
import styles from './WithEditButton.module.css'

type Props = {
  onClick?: () => void
  /** What the button does, where "Edit" could mean several fields. */
  label?: string
  disabled?: boolean
  children: ReactNode
}

/** Data that is changed in a dialog of its own: the button beside the field opens it. */
export function WithEditButton({ onClick, label, disabled, children }: Props) {
  const t = useTranslation()
  if (!onClick) return children
  return (
    <div className={styles.row}>
      {children}
      <InputButtonIcon
        iconName="edit"
        label={label ?? t('buttons.edit')}
        active
        disabled={disabled}
        onClick={onClick}
      />
    </div>
  )
}
