/*
 * Shows the open web pages under a head with their controls. The session's navigatorsStore is the
 * shared state: the panel mounts one TabPage for a tab, while the head and its menu act on the
 * active tab through listSteps and the store's own requests. The head measures its width and hands
 * the steps it has no room for to the menu, so a step stands in one of the two places. What needs
 * the desktop app is disabled elsewhere.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Bookmarks } from 'src/components/web-apps/Bookmarks'
import { useSession } from 'src/components/contexts'
import { NavigatorTabs } from 'src/components/web-apps/NavigatorTabs'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { Button } from 'src/components/UI/Button/Button'
import type { IconName } from 'src/components/UI/Icon/Icon'
import { Placeholder } from 'src/components/UI/Placeholder/Placeholder'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import { useWidth } from 'src/components/UI/use-width'
import { Environment } from 'src/core/environment/environment'
import type { TextKey } from 'src/core/language/i18n'
import { PanelId } from 'src/core/base/panel-id'
import { isWebview, type NavigatorsStore } from 'src/stores/web-apps/navigators-store'
import { FullscreenButton } from '../FullscreenButton'
import { PanelContent } from '../PanelContent/PanelContent'
import styles from './NavigatorUiPanel.module.css'
import { TabPage } from './TabPage'

/** Below this, some steps move from the head into its menu. */
const WIDE_PX = 560

/**
 * The text is a translation key and also serves as the React key, so two entries of one list must
 * not share it. The handler may be missing, as it is when there is no page to act on.
 */
type Step = { icon: IconName; text: TextKey; disabled: boolean; onClick?: () => void }
/** A text says why it can't be chosen. */
type Action = Omit<Step, 'disabled'> & { disabled: boolean | string }

/** What can be done with the page in front. */
function listSteps({ cActiveTab: tab }: NavigatorsStore): Step[] {
  // Null without a tab and also for a tab that isn't a webview. Back, forward and home are then
  // disabled, while refresh still works on such a tab, because its handler comes from the tab
  // itself.
  const web = isWebview(tab) ? tab : null
  // The order counts: a narrow head keeps the first entry and moves the rest into its menu.
  return [
    { icon: 'arrowLeft', text: 'content.labels.navigator_prev', disabled: !web?.oState.canPrev, onClick: web?.prev },
    { icon: 'arrowRight', text: 'content.labels.navigator_next', disabled: !web?.oState.canNext, onClick: web?.next },
    { icon: 'webHome', text: 'content.labels.navigator_home', disabled: !web?.oHomeUrl, onClick: web?.navigateToHome },
    {
      icon: 'refresh',
      text: 'content.labels.navigator_refresh',
      disabled: !tab || web?.oHomeUrl === '',
      onClick: tab?.reload,
    },
  ]
}

/** Other web applications beside the chat, one tab each. */
export const NavigatorUiPanel = observer(function NavigatorUiPanel() {
  const { navigatorsStore, panelsStore } = useSession()
  const { oTabs, cActiveTab } = navigatorsStore
  const [wasShown, setShown] = useState(false)
  // Setting state while rendering makes React render again at once, and the check of wasShown ends
  // that after one round. It isn't set back, so hiding the panel later doesn't unmount the pages.
  if (panelsStore.cNavigatorIsVisible && !wasShown) setShown(true) // until then nobody needs the pages to load
  // Tabs in the background stay mounted, too; a change of tab alters isActive and leaves the
  // page's element where it is.
  return (
    <>
      <Head />
      {oTabs.length ? (
        <div className={styles.pages}>
          {wasShown && oTabs.map(tab => <TabPage key={tab.id} tab={tab} isActive={tab === cActiveTab} />)}
        </div>
      ) : (
        <NoTabs />
      )}
    </>
  )
})

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function NoTabs() {
  const t = useTranslation()
  return (
    <PanelContent>
      <Placeholder
        icon="webGateway"
        title={t('content.descriptions.no_web_apps_title')}
        description={t('content.descriptions.no_web_apps_desc')}
      />
    </PanelContent>
  )
}

/**
 * At 400 px the head shows one step and its menu gets the other three; at 560 px it shows all four
 * and the menu gets none. The button for a new tab follows another rule: the desktop app has it at
 * any width, a browser shows it disabled and only when the head is wide.
 */
const Head = observer(function Head() {
  const t = useTranslation()
  const { navigatorsStore } = useSession()
  const [head, width] = useWidth()
  const isWide = width >= WIDE_PX
  const steps = listSteps(navigatorsStore)
  return (
    <SubHeader ref={head} className={styles.head}>
      {steps.slice(0, isWide ? undefined : 1).map(({ text, ...step }) => (
        <Button key={text} {...step} tooltipText={t(text)} />
      ))}
      <NavigatorTabs />
      {(isWide || Environment.isDesktopApp) && (
        <Button
          icon="plus"
          tooltipText={t('content.labels.navigator_new_tab')}
          disabled={!Environment.isDesktopApp}
          onClick={() => navigatorsStore.createTab()}
        />
      )}
      <PopupActions hasFields openerIcon="star" openerTooltipText={t('content.descriptions.navigator_bookmarks')}>
        {close => <Bookmarks onClose={close} />}
      </PopupActions>
      <PopupActions openerTooltipText={t('buttons.more_options')}>
        {() => <Actions steps={isWide ? [] : steps.slice(1)} />}
      </PopupActions>
      <FullscreenButton panel={PanelId.WebApps} />
    </SubHeader>
  )
})

/**
 * Gets the steps that didn't fit into the head and puts them before its own rows; the list is
 * empty when the head is wide.
 */
const Actions = observer(function Actions({ steps }: { steps: readonly Step[] }) {
  const t = useTranslation()
  const { navigatorsStore: store } = useSession()
  const { cActiveTab, requestClearAllCache, requestClearActiveTabCache } = store
  // False leaves a row enabled; a text disables it and gives the reason.
  const needsShell = Environment.isDesktopApp ? false : t('content.descriptions.desktop_app_only')
  const rows: Action[] = [
    ...steps,
    {
      icon: 'shield',
      text: 'content.labels.navigator_private_tab',
      disabled: needsShell,
      onClick: () => store.createTab(undefined, true),
    },
    {
      icon: 'trashcan',
      text: 'content.labels.clear_all_web_cache',
      disabled: needsShell,
      onClick: requestClearAllCache,
    },
    {
      icon: 'trashcan',
      text: 'content.labels.clear_active_web_cache',
      disabled: !isWebview(cActiveTab) || !cActiveTab.oState.url,
      onClick: requestClearActiveTabCache,
    },
  ]
  // Two rows have the same icon, so the text has to tell them apart as the key.
  return rows.map(({ icon, text, disabled, onClick }) => (
    <ActionButton key={text} icon={icon} disabled={disabled} onClick={onClick}>
      {t(text)}
    </ActionButton>
  ))
})
