import type { ReactNode } from 'react'
import type { TextKey } from 'src/core/language/i18n'
import { useTranslation } from '../use-translation'
import { Guard } from './Guard'
import styles from './RowGuard.module.css'

type Props = {
  children: ReactNode
  /** What to say instead of the row. */
  text?: TextKey
  /** It is known already that the row can't be shown. */
  damaged?: boolean
}

/** One row of a list: when it can't be shown, a quiet line takes its place and the others stay. */
export function RowGuard({ children, text = 'content.descriptions.entry_not_shown', damaged }: Props) {
  const t = useTranslation()
  const line = <p className={styles.damaged}>{t(text)}</p>
  return damaged ? line : <Guard instead={line}>{children}</Guard>
}
