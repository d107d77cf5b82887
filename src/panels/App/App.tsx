/*
 * Decides what fills the window and renders it. App reads the environment and the stores, hands
 * both to chooseScreen, and returns either a page that replaces everything (the way on in the
 * browser, or the busy device) or Frame, with the update screen over it when one is due. Frame
 * puts the first notification and the header above a main area that holds either the sign-in or
 * the window of the active session. The modals and the debug viewer are imported dynamically, so
 * their code is asked for apart from this module.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { SessionContext, useRoot } from 'src/components/contexts'
import { fetched } from 'src/components/UI/fetched'
import { Guard } from 'src/components/UI/Guard/Guard'
import { Notification } from 'src/components/UI/Notification/Notification'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import { ErrorQueue } from 'src/core/failures/error-queues'
import { PanelId } from 'src/core/base/panel-id'
import { AuthUiPanel } from '../AuthUiPanel/AuthUiPanel'
import { Header } from '../Header/Header'
import { PanelRenderer } from '../PanelRenderer/PanelRenderer'
import styles from './App.module.css'
import { ContinueInBrowser } from './ContinueInBrowser'
import { announcesUpdate, chooseScreen } from './choose-screen'
import { privateWindow } from './private-window'
import { UpdateScreen } from './UpdateScreen'

const DeviceBusyModal = fetched(
  async () => (await import('src/components/start-screens/DeviceBusyModal')).DeviceBusyModal,
)

const StateViewer = fetched(async () => (await import('src/components/StateViewer/StateViewer')).StateViewer)

const StoreNotice = fetched(async () => (await import('./StoreNotice')).StoreNotice)

const UrlParserErrorsModal = fetched(
  async () => (await import('src/components/links/UrlParserErrorsModal/UrlParserErrorsModal')).UrlParserErrorsModal,
)

/** What fills the window. */
export const App = observer(function App() {
  const { isWeb, isMobileApp } = Environment
  const { updatesStore, socketApi, oUrlParserManagerStore, stopAskingBeforeUnload, debugStore, sessionsStore } =
    useRoot()
  // Goes one way: nothing here sets it back to false, so signing out later doesn't bring the
  // invitation page back while App stays mounted. It is also set during rendering below; React
  // then renders again at once, and the check for `!continuedInBrowser` is what ends that loop.
  const [continuedInBrowser, setContinuedInBrowser] = useState(false)
  const invited = Boolean(oUrlParserManagerStore.oUrlComParserStore)
  // Whoever is signed in here has long gone on in the browser: no page that opens a link covers what they do.
  if (invited && sessionsStore.oSessions.size > 0 && !continuedInBrowser) setContinuedInBrowser(true)
  const deviceBlocked = socketApi.oDeviceBlocked
  // An invited visitor on the web with no session gets 'continueInBrowser' until the button sets
  // the flag. A running call wins over that and gives 'frame'.
  const screen = chooseScreen({ isWeb, isMobileApp, invited, continuedInBrowser, deviceBlocked }, updatesStore)
  if (screen === 'continueInBrowser') return <ContinueInBrowser onClick={() => setContinuedInBrowser(true)} />
  if (screen === 'deviceBusy') return <DeviceBusyModal onReload={stopAskingBeforeUnload} />
  // Both 'frame' and 'update' end here. Frame keeps its place in the tree, so its state survives
  // when the update screen comes or goes.
  return (
    <>
      <Frame />
      {screen === 'update' && <UpdateScreen />}
      {debugStore && <StateViewer />}
    </>
  )
})

const Frame = observer(function Frame() {
  const { sessionsStore, settingsStore, updatesStore, oAuthStore, oUrlParserManagerStore } = useRoot()
  // Its userId is the key of the Guard below: another account, or none, mounts everything inside
  // anew, and no component state passes from one account to the next.
  const session = sessionsStore.cActiveSession
  // A plain object, not an observable: filling it later doesn't render Frame again.
  // loadPrivateWindow has to be done before a session becomes active, or the main area stays empty
  // until something else changes.
  const { Private } = privateWindow
  const { oUpdate, hasCall } = updatesStore
  return (
    <>
      <FirstNotification />
      <Header />
      {announcesUpdate(Environment.isMobileApp, oUpdate, settingsStore.oUpdateInformedVersion, hasCall) && (
        <StoreNotice />
      )}
      {oUrlParserManagerStore.cMergedValidateErrors.length > 0 && <UrlParserErrorsModal />}
      <main className={styles.window}>
        <Guard key={session?.userId}>
          {!session && oAuthStore && (
            <PanelRenderer panel={PanelId.Auth}>
              <AuthUiPanel />
            </PanelRenderer>
          )}
          {session && Private && (
            <SessionContext value={session}>
              <Private />
            </SessionContext>
          )}
        </Guard>
      </main>
    </>
  )
})

const FirstNotification = observer(function FirstNotification() {
  const t = useTranslation()
  const { errors, firstError, firstErrorNotificationType, shiftError } = useRoot().notificationsStore
  if (!firstError) return null
  // The notification on show isn't counted: three flash errors give 2. Without a flash queue the
  // fallback of 1 gives 0.
  const waiting = (errors.get(ErrorQueue.Flash)?.length ?? 1) - 1
  return (
    <Notification type={firstErrorNotificationType} isFlash={firstError.flash} waiting={waiting} onClose={shiftError}>
      {t.text(firstError.message, firstError.options)}
    </Notification>
  )
})
