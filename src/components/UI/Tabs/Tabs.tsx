import type { ReactNode } from 'react'
import type { TextKey } from 'src/core/i18n'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import text from '../theme/text.module.css'
import { useTranslation } from '../use-translation'
import styles from './Tabs.module.css'

type Props<T extends string> = {
  /** `text` is a translation key; `indicator` a counter after it. */
  tabs: readonly { id: T; icon: IconName; text: TextKey; indicator?: ReactNode }[]
  active: T
  onClick: (id: T) => void
  className?: string
}

export function Tabs<T extends string>({ tabs, active, onClick, className }: Props<T>) {
  const t = useTranslation()
  return (
    <div role="tablist" className={classNames(styles.tabs, className)}>
      {tabs.map(tab => (
        <button
          key={tab.id}
          type="button"
          role="tab"
          aria-selected={tab.id === active}
          className={classNames(styles.tab, tab.id === active && styles.active)}
          onClick={() => onClick(tab.id)}
        >
          <Icon name={tab.icon} size={20} />
          <span className={text.cut}>{t(tab.text)}</span>
          {tab.indicator}
        </button>
      ))}
    </div>
  )
}
