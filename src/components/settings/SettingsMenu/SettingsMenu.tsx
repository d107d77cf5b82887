import { observer } from 'mobx-react-lite'
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { BUILD_CONFIG } from 'src/core/environment/build-config'
import { Environment } from 'src/core/environment/environment'
import { SessionContext, useRoot } from '../../contexts'
import { classNames } from '../../UI/class-names'
import { ExternalLink } from '../../UI/ExternalLink/ExternalLink'
import { Icon } from '../../UI/Icon/Icon'
import { PortalTarget } from '../../UI/Portal/Portal'
import { PanelTitle, SubHeader } from '../../UI/SubHeader/SubHeader'
import { Tooltip } from '../../UI/Tooltip/Tooltip'
import { useBorrowedFocus } from '../../UI/use-borrowed-focus'
import { useKeyPress } from '../../UI/use-key-press'
import { useTranslation } from '../../UI/use-translation'
import { listMenu, type Place, SETTINGS_MENU_ITEMS, type SettingsMenuEntry, type SettingsMenuItem } from './menu-items'
import { Sessions } from './Sessions'
import styles from './SettingsMenu.module.css'
import { SettingsMenuButton } from './SettingsMenuButton'
import { VersionText } from './VersionText'

/** On the scrolling area of a settings page; pages look it up to scroll it. */
export const SCROLLABLE_MENU_PANEL = 'scrollableMenuPanel'

/** What the menu covers is out of reach for the keyboard too, from the moment when it is there. */
function useCoveredWindow() {
  useLayoutEffect(() => {
    const panels = document.querySelector('main')
    panels?.toggleAttribute('inert', true)
    return () => void panels?.toggleAttribute('inert', false)
  }, [])
}

/**
 * The main menu: accounts, settings, and the page of the chosen item beside the list. The header stays in reach, and
 * Escape closes the menu from there, too; Ariakit's dialog would hear it from the menu's own button alone.
 */
export const SettingsMenu = observer(function SettingsMenu() {
  const t = useTranslation()
  const root = useRoot()
  const session = root.sessionsStore.cActiveSession
  const menu = useRef<HTMLDivElement>(null)
  useBorrowedFocus(menu)
  useCoveredWindow()
  const [openItem, setOpenItem] = useState<SettingsMenuItem | null>(null)
  // Another account has other settings.
  const [shownFor, setShownFor] = useState(session)
  if (shownFor !== session) {
    setShownFor(session)
    setOpenItem(null)
  }
  const place: Place = { root, session, environment: Environment }
  const groups = listMenu(place)
  const { Page, Dialog } = groups.flatMap(({ entries }) => entries).find(({ item }) => item === openItem) ?? {}

  const choose = ({ item, getAction }: SettingsMenuEntry) => {
    const action = getAction?.(place)
    if (!action) return setOpenItem(item === openItem ? null : item)
    // The feature itself tells the user what went wrong.
    const run = async () => action()
    run().catch(error => console.error(`Menu, ${item}:`, error))
    root.closeMainMenu()
  }
  useKeyPress('Escape', ({ target }) => {
    // The header stays in reach; a dialog above the menu answers for itself.
    const inReach = [menu.current, document.getElementById(PortalTarget.Header)]
    if (!inReach.some(element => element?.contains(target as Node))) return
    if (openItem) setOpenItem(null)
    else root.closeMainMenu()
  })

  return (
    <>
      <div className={styles.overlay} onClick={root.closeMainMenu} />
      <div
        ref={menu}
        role="dialog"
        aria-label={t('buttons.menu')}
        tabIndex={-1}
        className={classNames(styles.menu, Page && styles.withPage)}
      >
        <div className={styles.list}>
          <Sessions />
          <nav aria-label={t('buttons.menu')} className={styles.items}>
            {groups.map(({ title, entries }) => (
              <section key={title}>
                <h3 className={styles.group}>{t(title)}</h3>
                {entries.map(entry => (
                  <Tooltip
                    key={entry.item}
                    text={entry.disabled ? t('content.descriptions.panel_in_progress') : undefined}
                    className={styles.explained}
                  >
                    <SettingsMenuButton
                      icon={SETTINGS_MENU_ITEMS[entry.item].icon}
                      text={t(entry.getText?.(place) ?? SETTINGS_MENU_ITEMS[entry.item].text)}
                      active={entry.item === openItem}
                      disabled={entry.disabled}
                      indicator={entry.hasIndicator?.(place)}
                      onClick={() => choose(entry)}
                    />
                  </Tooltip>
                ))}
              </section>
            ))}
          </nav>
          <footer className={styles.footer}>
            <VersionText />
            <ExternalLink url={BUILD_CONFIG.WEB_URL}>© {new Date().getFullYear()} Quorl</ExternalLink>
          </footer>
        </div>
        {openItem && Page && (
          <PageFrame key={openItem} label={t(SETTINGS_MENU_ITEMS[openItem].text)}>
            <SubHeader onClose={() => setOpenItem(null)}>
              <Icon name={SETTINGS_MENU_ITEMS[openItem].icon} size={20} className={styles.pageIcon} />
              <PanelTitle>{t(SETTINGS_MENU_ITEMS[openItem].text)}</PanelTitle>
            </SubHeader>
            <div className={classNames(SCROLLABLE_MENU_PANEL, styles.content)}>
              <SessionContext value={session}>
                <Page />
              </SessionContext>
            </div>
          </PageFrame>
        )}
      </div>
      {Dialog && <Dialog onClose={() => setOpenItem(null)} />}
    </>
  )
})

/** The keyboard goes on in the page, and back to its item in the list afterwards. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
function PageFrame({ label, children }: { label: string; children: ReactNode }) {
  const page = useRef<HTMLDivElement>(null)
  useBorrowedFocus(page)
  return (
    <div ref={page} role="region" aria-label={label} tabIndex={-1} className={styles.page}>
      {children}
    </div>
  )
}
