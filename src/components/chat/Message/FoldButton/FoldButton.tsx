import { classNames } from 'src/components/UI/class-names'
import type { IconName } from 'src/components/UI/Icon/Icon'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import styles from './FoldButton.module.css'

type Props = { icon: IconName; tooltipText: string; isOpen: boolean; onClick: () => void }

/** Below what it shows whole, or folds. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const FoldButton = ({ isOpen, ...button }: Props) => (
  <div className={classNames(styles.fold, isOpen && styles.opened)}>
    <IconButton box={28} faint expanded={isOpen} {...button} />
  </div>
)
