/*
 * Lays the open tabs side by side as long as the measured width of the strip has room for them.
 * When it has not, the strip keeps just the active tab, and a counter button opens a popup that
 * lists all of them vertically. Both places render the same `Tab`, which chooses the webview or
 * the iframe variant by `isWebview`. Tabs and active tab are read from the session's store inside
 * the observer, so opening, closing or switching a tab decides anew what is shown.
 */
import { observer } from 'mobx-react-lite'
import { isWebview, type NavigatorTab } from 'src/stores/web-apps/navigators-store'
import { useSession } from '../contexts'
import { classNames } from '../UI/class-names'
import { PopupActions } from '../UI/PopupActions/PopupActions'
import { Tooltip } from '../UI/Tooltip/Tooltip'
import { useTranslation } from '../UI/use-translation'
import { useWidth } from '../UI/use-width'
import { IframeNavigatorTab } from './IframeNavigatorTab'
import styles from './NavigatorTabs.module.css'
import { WebviewNavigatorTab } from './WebviewNavigatorTab'

/**
 * The room reckoned for one tab when deciding how many fit.
 */
const TAB_WIDTH_PX = 204

/** The open web applications: as many as there is room for, or the one in front and the number of all. */
export const NavigatorTabs = observer(function NavigatorTabs() {
  const t = useTranslation()
  const { oTabs, cActiveTab } = useSession().navigatorsStore
  const [strip, width] = useWidth()
  // At 500 px, floor(500 / 204) = 2 tabs fit, so a third one makes the strip crowded. The lower
  // bound of 1 keeps a single tab in the strip at any width, even 0.
  const isCrowded = oTabs.length > Math.max(1, Math.floor(width / TAB_WIDTH_PX))
  // The active tab is found by identity. If none is active, a crowded strip is empty and the
  // counter remains as the way to the tabs.
  const shown = isCrowded ? oTabs.filter(tab => tab === cActiveTab) : oTabs
  return (
    <>
      <nav ref={strip} className={styles.strip} aria-label={t('buttons.navigator')}>
        {shown.map(tab => (
          <Tab key={tab.id} tab={tab} />
        ))}
      </nav>
      {isCrowded && (
        <PopupActions
          hasFields
          renderOpener={(isOpen, toggle) => (
            <Tooltip text={t('content.labels.navigator_tabs', { count: oTabs.length })}>
              <button
                type="button"
                aria-label={t('content.labels.navigator_tabs', { count: oTabs.length })}
                aria-haspopup="dialog"
                aria-expanded={isOpen}
                className={classNames(styles.counter, isOpen && styles.open)}
                onClick={toggle}
              >
                <span className={styles.count}>{oTabs.length}</span>
              </button>
            </Tooltip>
          )}
        >
          {close => (
            <div className={styles.list}>
              {oTabs.map(tab => (
                <Tab key={tab.id} tab={tab} vertical onSelect={close} />
              ))}
            </div>
          )}
        </PopupActions>
      )}
    </>
  )
})

/**
 * `vertical` and `onSelect` come from the popup's list, where choosing a tab also closes the
 * popup; the strip leaves both out.
 */
type Props = { tab: NavigatorTab; vertical?: boolean; onSelect?: () => void }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const Tab = ({ tab, ...props }: Props) =>
  isWebview(tab) ? (
    <WebviewNavigatorTab navigatorStore={tab} {...props} />
  ) : (
    <IframeNavigatorTab navigatorStore={tab} {...props} />
  )
