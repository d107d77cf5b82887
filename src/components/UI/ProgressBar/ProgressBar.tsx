import styles from './ProgressBar.module.css'

export function ProgressBar({ progress }: { progress: number }) {
  return (
    <div role="progressbar" aria-label="%" aria-valuenow={Math.round(progress)} className={styles.bar}>
      <div className={styles.fill} style={{ width: `${progress}%` }} />
    </div>
  )
}
