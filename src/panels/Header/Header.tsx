import { observer } from 'mobx-react-lite'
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
  const session = useRoot().sessionsStore.cActiveSession
  return (
    <Portal target={PortalTarget.Header}>
      <header className={styles.header}>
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
