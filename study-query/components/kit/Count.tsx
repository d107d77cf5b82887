/*
 * Shows a number in bold, with the look of a count.
 */
import styles from './Count.module.css'

export const Count = ({ children }: { children: number }) => <b className={styles.count}>{children}</b>
