import { observer } from 'mobx-react-lite'
import { useRoot } from 'src/components/contexts'
import { SettingsMenu } from 'src/components/SettingsMenu/SettingsMenu'
import { Button } from 'src/components/UI/Button/Button'
import { Indicator } from 'src/components/UI/Indicator/Indicator'
import { Portal, PortalTarget } from 'src/components/UI/Portal/Portal'
import { useTranslation } from 'src/components/UI/use-translation'

export const BurgerMenu = observer(function BurgerMenu() {
  const t = useTranslation()
  const { oMainMenu, openMainMenu, closeMainMenu, updatesStore, sessionsStore } = useRoot()
  // With one session its own openers show what waits.
  const unread = sessionsStore.oSessions.size > 1 ? sessionsStore.cUnreadMessagesCount : 0
  const count = unread + (updatesStore.oUpdate ? 1 : 0)
  return (
    <>
      <Button
        icon="menu"
        label={t('buttons.menu')}
        active={oMainMenu}
        expanded={oMainMenu}
        indicator={count > 0 && <Indicator communication>{count}</Indicator>}
        onClickEvent={event => {
          event.stopPropagation()
          if (oMainMenu) closeMainMenu()
          else openMainMenu()
        }}
      />
      {oMainMenu && (
        <Portal target={PortalTarget.Menu}>
          <SettingsMenu />
        </Portal>
      )}
    </>
  )
})
