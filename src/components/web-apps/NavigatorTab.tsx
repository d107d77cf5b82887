/*
 * Draws a tab as two buttons, one that selects it and one that closes it. Which tab is in front is
 * known to navigatorsStore alone, so a click changes the store and the tab keeps no state.
 * Wrappers such as IframeNavigatorTab supply the name.
 */
import { observer } from 'mobx-react-lite'
import type { ReactNode, Ref } from 'react'
import type { NavigatorTab as TabStore } from 'src/stores/web-apps/navigators-store'
import { useSession } from '../contexts'
import { classNames } from '../UI/class-names'
import { IconButton } from '../UI/IconButton/IconButton'
import text from '../UI/theme/text.module.css'
import { useTranslation } from '../UI/use-translation'
import styles from './NavigatorTabs.module.css'

/**
 * The type parameter lets a wrapper read the fields of its own kind of store.
 */
export type NavigatorTabProps<Store> = {
  navigatorStore: Store
  /** In the list of all tabs. */
  vertical?: boolean
  onSelect?: () => void
}

type Props = NavigatorTabProps<TabStore> & {
  name: string
  icon?: ReactNode
  /** Between the name and the button that closes the tab. */
  children?: ReactNode
  ref?: Ref<HTMLDivElement>
}

/** One tab: its name brings it to the front. */
export const NavigatorTab = observer(function NavigatorTab(props: Props) {
  const { navigatorStore: tab, name, icon, children, onSelect, ref } = props
  const t = useTranslation()
  const { cActiveTab, setActiveTabId, closeTab } = useSession().navigatorsStore
  // Compared by identity, so the prop must be the very object that the store holds, not a copy
  // with the same id.
  const isActive = cActiveTab === tab
  // The closing button stands beside the name's button and not inside it, so closing a tab doesn't
  // also select it.
  return (
    <div ref={ref} className={classNames(styles.tab, isActive && styles.active)}>
      <button
        type="button"
        aria-current={isActive || undefined}
        title={name}
        className={styles.name}
        onClick={() => {
          // The store is told first, so `onSelect` runs after the tab has been chosen.
          setActiveTabId(tab.id)
          onSelect?.()
        }}
      >
        {icon}
        <span className={text.cut}>{name}</span>
      </button>
      {children}
      <IconButton
        icon="times"
        iconSize={16}
        box={28}
        label={t('content.labels.navigator_close_tab')}
        onClick={() => closeTab(tab.id)}
      />
    </div>
  )
})
