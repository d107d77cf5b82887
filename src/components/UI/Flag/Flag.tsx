import { classNames } from '../class-names'
import styles from './Flag.module.css'

/** `name` is an upper-case country code, or the code of a region with a flag of its own. */
export function Flag({ name, className }: { name: string; className?: string }) {
  return <img className={classNames(styles.flag, className)} src={`img/flags/${name}.svg`} alt={name} loading="lazy" />
}
