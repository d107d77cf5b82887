/*
 * Draws the controls in a select's line: a translated clear button that passes presses to
 * `onClick`, and an arrow that follows `isOpen`. The arrow is a plain icon, so it handles no
 * presses itself.
 */
import type { ReactNode } from 'react'
import { Icon } from '../Icon/Icon'
import { InputButtonIcon } from '../InputButtonIcon/InputButtonIcon'
import { useTranslation } from '../use-translation'
import styles from './Select.module.css'

export function IndicatorsContainer({ children }: { children: ReactNode }) {
  return <span className={styles.indicators}>{children}</span>
}

export function ClearIndicator({ onClick }: { onClick: () => void }) {
  const t = useTranslation()
  return <InputButtonIcon iconName="times" label={t('content.labels.reset_input')} onClick={onClick} />
}

export function DropdownIndicator({ isOpen }: { isOpen: boolean }) {
  return <Icon name={isOpen ? 'arrowUp' : 'arrowDown'} size={20} />
}
