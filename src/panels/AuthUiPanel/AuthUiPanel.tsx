/*
 * Shows signing in, registering, confirming and support in one panel. The auth store's mode picks
 * the view from VIEWS and the header above it: support has a back button and a title, the other
 * modes share the tabs. The store goes down through AuthStoreContext. Keys on the store's id and
 * on the mode decide when fields are mounted anew.
 */
import { observer } from 'mobx-react-lite'
import { type ComponentType, useState } from 'react'
import { Login } from 'src/components/auth/Login'
import { SignUp, SignUpConfirm, Support } from 'src/components/auth/late-steps'
import { AuthStoreContext, useRoot } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import type { IconName } from 'src/components/UI/Icon/Icon'
import { PanelTitle, SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { Tabs } from 'src/components/UI/Tabs/Tabs'
import { catchFocus } from 'src/components/UI/use-borrowed-focus'
import { useTranslation } from 'src/components/UI/use-translation'
import type { TextKey } from 'src/core/language/i18n'
import { AuthMode } from 'src/stores/auth/auth-mode'
import { PanelContent } from '../PanelContent/PanelContent'
import styles from './AuthUiPanel.module.css'

/** `onOpenChange`: a view with more than one column of fields needs more room. */
const VIEWS: Record<AuthMode, ComponentType<{ onOpenChange: (isOpen: boolean) => void }>> = {
  [AuthMode.Login]: Login,
  [AuthMode.Register]: SignUp,
  [AuthMode.Support]: Support,
  [AuthMode.Confirm]: SignUpConfirm,
}

/**
 * Two of the four modes have a tab. Support is left by its own back button, which sets Login;
 * Confirm has the tabs above it without being one of them.
 */
const tabs: { id: AuthMode; icon: IconName; text: TextKey }[] = [
  { id: AuthMode.Login, icon: 'login', text: 'headers.sections.log_in_section' },
  { id: AuthMode.Register, icon: 'registration', text: 'headers.sections.registration_section' },
]

export const AuthUiPanel = observer(function AuthUiPanel() {
  const t = useTranslation()
  const { oAuthStore, sessionsStore, leaveAuth } = useRoot()
  // Holds the mode that asked for room, not a plain yes or no. If Register asks for it and the
  // mode turns to Login, the two no longer match and the panel is narrow at once, with nothing to
  // reset.
  const [wideView, setWideView] = useState<AuthMode | null>(null)
  // Stands after the hooks, which have to run even when there is no store.
  if (!oAuthStore) return null
  const { oAuthMode, setAuthMode, chooseMode } = oAuthStore
  // The column around the view is keyed by the mode, so a change of mode makes a new element and
  // the catchFocus ref is called with it. Without that key the element would be reused and the ref
  // not called again.
  const View = VIEWS[oAuthMode]
  // Somebody already signed in can close the panel and go back to their session. Without an active
  // session there is nothing to go back to, and no handler is passed.
  const onClose = sessionsStore.cActiveSession ? leaveAuth : undefined
  return (
    <AuthStoreContext value={oAuthStore}>
      <div className={classNames(styles.window, wideView === oAuthMode && styles.wide)}>
        {oAuthMode === AuthMode.Support ? (
          <SubHeader className={styles.head} onClose={onClose}>
            <Button
              icon="arrowLeft"
              lightShadow
              label={t('buttons.back')}
              onClick={() => setAuthMode(AuthMode.Login)}
            />
            <PanelTitle>{t('headers.sections.problems_logging_in')}</PanelTitle>
          </SubHeader>
        ) : (
          <SubHeader className={classNames(styles.tabbed, onClose && styles.closable)} onClose={onClose}>
            <Tabs className={styles.tabs} tabs={tabs} active={oAuthMode} onClick={chooseMode} />
          </SubHeader>
        )}
        {/* A new store is a new sign-in: nothing typed before stays. */}
        <PanelContent key={oAuthStore._id} useColumn>
          <div key={oAuthMode} ref={catchFocus} tabIndex={-1} className={styles.column}>
            <View onOpenChange={isOpen => setWideView(isOpen ? oAuthMode : null)} />
          </div>
        </PanelContent>
      </div>
    </AuthStoreContext>
  )
})
