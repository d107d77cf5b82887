/*
 * Steps through numbered pages with two arrow buttons and a text between them that screen readers
 * announce when it changes. The parent owns the page: a click only reports the neighbour worked
 * out in this render.
 */
import { Icon } from '../Icon/Icon'
import { TransparentButton } from '../TransparentButton/TransparentButton'
import { useTranslation } from '../use-translation'
import styles from './PageSelector.module.css'

type Props = { current: number; total: number; onChange: (page: number) => void }

/** Pages count from 1; before the first comes the last. */
export function PageSelector({ current, total, onChange }: Props) {
  const t = useTranslation()
  // With a total of 5, page 1 goes back to 5 and page 5 on to 1.
  const previous = current > 1 ? current - 1 : total
  const next = current < total ? current + 1 : 1
  return (
    <div className={styles.selector}>
      <TransparentButton className={styles.button} label={t('buttons.previous')} onClick={() => onChange(previous)}>
        <Icon name="arrowLeft" size={20} />
      </TransparentButton>
      <span aria-live="polite">
        {current} / {total}
      </span>
      <TransparentButton className={styles.button} label={t('buttons.next')} onClick={() => onChange(next)}>
        <Icon name="arrowRight" size={20} />
      </TransparentButton>
    </div>
  )
}
