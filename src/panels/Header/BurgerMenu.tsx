/*
 * Draws the menu button with its badge and, while the root store says the menu is open, the
 * settings menu in a portal. The open state lives in the root store, not here, so the header can
 * close the menu as well. The badge is counted anew on each render and left out at zero.
 */
import { observer } from 'mobx-react-lite'
import { useRoot } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { fetched } from 'src/components/UI/fetched'
import { Guard } from 'src/components/UI/Guard/Guard'
import { Indicator } from 'src/components/UI/Indicator/Indicator'
import { Portal, PortalTarget } from 'src/components/UI/Portal/Portal'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import styles from './Header.module.css'
import { countMenuBadge } from './menu-badge'

/**
 * The dynamic import keeps the settings out of this module's static imports. The second function
 * draws the notice that stands in for them, or nothing if there is none.
 */
const SettingsMenu = fetched(
  async () => (await import('src/components/settings/SettingsMenu/SettingsMenu')).SettingsMenu,
  ({ notice }) => notice && <div className={styles.coming}>{notice}</div>,
)

export const BurgerMenu = observer(function BurgerMenu() {
  const t = useTranslation()
  const root = useRoot()
  const { oMainMenu, openMainMenu, closeMainMenu } = root
  const count = countMenuBadge(root, Environment)
  return (
    <>
      <Button
        icon="menu"
        label={t('buttons.menu')}
        active={oMainMenu}
        expanded={oMainMenu}
        indicator={count > 0 && <Indicator communication>{count}</Indicator>}
        onClickEvent={event => {
          // The header around this button closes an open menu on any click that reaches it.
          // Stopping the event here leaves the toggle as the only one to decide.
          event.stopPropagation()
          if (oMainMenu) closeMainMenu()
          else openMainMenu()
        }}
      />
      {oMainMenu && (
        <Portal target={PortalTarget.Menu}>
          <div className={styles.menu}>
            <Guard>
              <SettingsMenu />
            </Guard>
          </div>
        </Portal>
      )}
    </>
  )
})
