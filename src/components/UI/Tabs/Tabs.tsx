/*
 * Draws a row of tabs and reports which one was pressed. It keeps no state: `active` comes from
 * the parent, and a press changes nothing until the parent passes a new id. The active tab alone
 * can be reached with the Tab key, and key presses within the row go to `stepFocus`.
 */
import type { TextKey } from 'src/core/language/i18n'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import { formatBadgeCount } from '../Indicator/format-badge-count'
import { Indicator } from '../Indicator/Indicator'
import { stepFocus } from '../step-focus'
import text from '../theme/text.module.css'
import { useTranslation } from '../use-translation'
import styles from './Tabs.module.css'

export type Tab<T extends string> = {
  /**
   * Must be unique in the row, as it is also the React key.
   */
  id: T
  icon: IconName
  text: TextKey
  /**
   * Missing or 0 shows no badge.
   */
  count?: number
  /** What is counted waits for the user: red in place of grey. */
  communication?: boolean
}

type Props<T extends string> = {
  tabs: readonly Tab<T>[]
  /**
   * Should be the id of one of the tabs; if none matches, each has `tabIndex` -1 and the Tab key
   * skips the row.
   */
  active: T
  onClick: (id: T) => void
  className?: string
}

/** The sign-in loads them: Ariakit's would add 18 KB to that. */
export function Tabs<T extends string>({ tabs, active, onClick, className }: Props<T>) {
  const t = useTranslation()
  return (
    <div
      role="tablist"
      className={classNames(styles.tabs, className)}
      onKeyDown={event => stepFocus(event, '[role=tab]')}
    >
      {tabs.map(tab => (
        <button
          key={tab.id}
          type="button"
          role="tab"
          aria-selected={tab.id === active}
          tabIndex={tab.id === active ? 0 : -1}
          className={classNames(styles.tab, tab.id === active && styles.active)}
          onClick={() => onClick(tab.id)}
        >
          <span className={styles.title}>
            <Icon name={tab.icon} size={20} />
            <span className={text.cut}>{t(tab.text)}</span>
          </span>
          {Boolean(tab.count) && (
            <Indicator communication={tab.communication}>{formatBadgeCount(tab.count!)}</Indicator>
          )}
        </button>
      ))}
    </div>
  )
}
