/*
 * Draws one tab as a button with an icon, an optional label and up to two badges, entirely from
 * its props.
 */
import { classNames } from '../../../../UI/class-names'
import { Icon, type IconName } from '../../../../UI/Icon/Icon'
import { formatBadgeCount } from '../../../../UI/Indicator/format-badge-count'
import { Indicator } from '../../../../UI/Indicator/Indicator'
import tabs from '../../../../UI/Tabs/Tabs.module.css'
import text from '../../../../UI/theme/text.module.css'
import styles from './ScopeTab.module.css'

type Props = {
  iconName: IconName
  label?: string
  /**
   * The active tab gets no click handler, so choosing it again does not reach the caller.
   */
  active?: boolean
  /** How much there is. */
  indicator?: string | null
  /** How much waits for the user. */
  comIndicator?: string | null
  onClick: () => void
}

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ScopeTab({ iconName, label, active, indicator, comIndicator, onClick }: Props) {
  // The two badges are independent and can stand side by side, with what waits for the user first.
  // They arrive as text: null or empty text hides a badge, anything else is turned into a number
  // and formatted.
  return (
    <button
      type="button"
      role="tab"
      aria-selected={Boolean(active)}
      className={classNames(tabs.tab, active && tabs.active)}
      onClick={active ? undefined : onClick}
    >
      <span className={styles.title}>
        <Icon name={iconName} size={20} />
        {label && <span className={text.cut}>{label}</span>}
      </span>
      {comIndicator && <Indicator communication>{formatBadgeCount(Number(comIndicator))}</Indicator>}
      {indicator && <Indicator>{formatBadgeCount(Number(indicator))}</Indicator>}
    </button>
  )
}
