/*
 * Draws one row of the main menu with icon, label and an optional indicator; what a click does is
 * left to the caller.
 */
import { classNames } from '../../UI/class-names'
import { Icon, type IconName } from '../../UI/Icon/Icon'
import { Indicator } from '../../UI/Indicator/Indicator'
import text from '../../UI/theme/text.module.css'
import styles from './SettingsMenu.module.css'

type Props = {
  icon: IconName
  /**
   * Renamed to `label` inside the component, where `text` is already the imported style module.
   */
  text: string
  indicator?: boolean
  active?: boolean
  disabled?: boolean
  onClick: () => void
}

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function SettingsMenuButton({ icon, text: label, indicator, active, disabled, onClick }: Props) {
  // An inactive row passes `undefined` so that React omits `aria-current`; `false` would be
  // written out as an attribute value.
  return (
    <button
      type="button"
      disabled={disabled}
      aria-current={active || undefined}
      className={classNames(styles.item, active && styles.active)}
      onClick={onClick}
    >
      <Icon name={icon} size={20} />
      <span className={text.cut}>{label}</span>
      {indicator && <Indicator communication className={styles.indicator} />}
    </button>
  )
}
