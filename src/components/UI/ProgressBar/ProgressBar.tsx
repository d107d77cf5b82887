/*
 * Draws a bar and announces its progress in percent: 33.4 is read out as 33, but fills 33.4% of
 * the width.
 */
import { useTranslation } from '../use-translation'
import styles from './ProgressBar.module.css'

export function ProgressBar({ progress }: { progress: number }) {
  const t = useTranslation()
  return (
    <div
      role="progressbar"
      aria-label={t('content.labels.loading')}
      aria-valuenow={Math.round(progress)}
      className={styles.bar}
    >
      <div className={styles.fill} style={{ width: `${progress}%` }} />
    </div>
  )
}
