/*
 * Provides the head of a panel in two independent parts: a row that takes any content, and a
 * heading for its title. The row doesn't close anything itself; it only passes the press on to
 * `onClose`.
 */
import type { ReactNode, Ref } from 'react'
import { Button } from '../Button/Button'
import { classNames } from '../class-names'
import text from '../theme/text.module.css'
import { useTranslation } from '../use-translation'
import styles from './SubHeader.module.css'

/**
 * Without `onClose` the row has no close button.
 */
type Props = { children?: ReactNode; onClose?: () => void; className?: string; ref?: Ref<HTMLDivElement> }

/** The head row of a panel. */
export function SubHeader({ children, onClose, className, ref }: Props) {
  const t = useTranslation()
  return (
    <div ref={ref} className={classNames(styles.subHeader, className)}>
      {children}
      {onClose && <Button icon="times" label={t('buttons.close')} className={styles.close} onClick={onClose} />}
    </div>
  )
}

/** The name of what a panel shows. */
export function PanelTitle({ children, className }: { children: ReactNode; className?: string }) {
  return <h2 className={classNames(styles.title, text.cut, className)}>{children}</h2>
}
