import type { MouseEvent, ReactNode } from 'react'
import { classNames } from '../class-names'
import { Icon } from '../Icon/Icon'
import { Indicator } from '../Indicator/Indicator'
import { useTranslation } from '../use-translation'
import styles from './ListOpener.module.css'

type Props = {
  children: ReactNode
  /** Something of the list is chosen. */
  active?: boolean
  opens?: 'menu' | 'dialog'
  isOpen?: boolean
  onClick: (event: MouseEvent) => void
  /** Takes back what is chosen. */
  onReset?: () => void
}

/** The text with an arrow that opens a list of filters; stands in a popup's `renderOpener`. */
export function ListOpener({ children, active, opens = 'menu', isOpen, onClick, onReset }: Props) {
  const t = useTranslation()
  return (
    <span className={styles.box}>
      <button
        type="button"
        aria-haspopup={opens}
        aria-expanded={isOpen}
        className={classNames(styles.opener, active && styles.active)}
        onClick={onClick}
      >
        {children}
        <Icon name={isOpen ? 'arrowUp' : 'arrowDown'} size={16} />
      </button>
      {active && onReset && (
        <Indicator label={t('buttons.delete')} className={styles.reset} onClick={onReset}>
          <Icon name="times" size={12} />
        </Indicator>
      )}
    </span>
  )
}
