import { classNames } from '../class-names'
import { Icon } from '../Icon/Icon'
import styles from './Checkbox.module.css'

type Props = { value: boolean; partial?: boolean; className?: string }

/** The box of everything that can be ticked. It says nothing to screen readers: the control around it tells its state. */
export const Tick = ({ value, partial, className }: Props) => (
  <span className={classNames(styles.box, partial ? styles.partial : value && styles.on, className)}>
    {value && !partial && <Icon name="swift" size={16} />}
  </span>
)
