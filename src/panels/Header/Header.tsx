/*
 * Draws the bar at the top through a portal, with or without a session. The menu button is there
 * in both cases; an active session adds the avatar and the panel openers, and without one the logo
 * and the connection state remain.
 */
import { observer } from 'mobx-react-lite'
import type { MouseEvent } from 'react'
import { useRoot } from 'src/components/contexts'
import { Logo } from 'src/components/UI/Logo/Logo'
import { Portal, PortalTarget } from 'src/components/UI/Portal/Portal'
import type { SessionStore } from 'src/stores/session/session-store'
import { BurgerMenu } from './BurgerMenu'
import { ConnectionState } from './ConnectionState'
import styles from './Header.module.css'
import { OwnAvatar } from './OwnAvatar'
import { PanelOpeners } from './PanelOpeners'
import { useScrollable } from './use-scrollable'

export const Header = observer(function Header() {
  const { sessionsStore, oMainMenu, closeMainMenu } = useRoot()
  const session = sessionsStore.cActiveSession
  // What an opener shows would lie below the open menu. The menu's own clicks arrive here too.
  const uncover = ({ currentTarget, target }: MouseEvent) => {
    // React passes clicks up through portals, so those in the menu get here although its elements
    // lie elsewhere in the page. The contains() check lets only clicks in the header itself close
    // the menu.
    if (oMainMenu && currentTarget.contains(target as Node)) closeMainMenu()
  }
  return (
    <Portal target={PortalTarget.Header}>
      <header className={styles.header} onClick={uncover}>
        <BurgerMenu />
        {session ? (
          <SessionPart session={session} />
        ) : (
          <>
            <Logo className={styles.logo} />
            <ConnectionState />
          </>
        )}
      </header>
    </Portal>
  )
})

const SessionPart = observer(function SessionPart({ session }: { session: SessionStore }) {
  // `strip` is attached to the openers and `scrollable` tells whether they overflow; the logo then
  // gives up its room to them.
  const [strip, scrollable] = useScrollable()
  return (
    <>
      {!scrollable && <Logo className={styles.logo} />}
      <OwnAvatar session={session} />
      <ConnectionState />
      <PanelOpeners ref={strip} session={session} />
    </>
  )
})
