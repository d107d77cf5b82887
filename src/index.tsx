import { App as NativeApp } from '@capacitor/app'
import { type Root, createRoot } from 'react-dom/client'
import { RootContext } from './components/contexts'
import { BrowserDuplicatedInstance } from './components/StartScreens/BrowserDuplicatedInstance'
import { BrowserNotSupported } from './components/StartScreens/BrowserNotSupported'
import { ForwardedToMainTab } from './components/StartScreens/ForwardedToMainTab'
import { desktopApi } from './core/desktop-api'
import { Environment } from './core/environment'
import { App } from './panels/App/App'
import { InterfaceStyler } from './panels/App/InterfaceStyler'
import { DatabaseService } from './storage/database-service'
import { DuplicateInstanceProbe } from './storage/duplicate-instance-probe'
import { AppFiles } from './storage/files-api'
import { INVITE_LINK_CHANNEL, getComInvitationUrl } from './stores/links/com-invitation'
import { RootStore } from './stores/root-store'

const step = (name: string) => globalThis.INIT_LOGGER?.log(name)

function removeSplash() {
  document.getElementById('dashboard')?.remove()
  document.getElementById('dashboard-styles')?.remove()
}

/** False when this tab may not run: another one does already. */
async function settleInBrowser(page: Root): Promise<boolean> {
  if (!Environment.isSupportedBrowser) {
    removeSplash()
    await new Promise<void>(resolve => page.render(<BrowserNotSupported onContinue={resolve} />))
  }
  if (await DuplicateInstanceProbe.isOnlyInstance()) return true
  const invitation = await getComInvitationUrl(location.href, { type: 'Public', locale: 'en' })
  if (invitation) {
    const channel = new BroadcastChannel(INVITE_LINK_CHANNEL)
    channel.postMessage(location.href)
    channel.close()
  }
  removeSplash()
  page.render(invitation ? <ForwardedToMainTab /> : <BrowserDuplicatedInstance />)
  return false
}

/** iOS may start the app in the background, where it can't reach its files yet. */
async function waitUntilActive() {
  try {
    if ((await NativeApp.getState()).isActive) return
    await new Promise<void>((resolve, reject) => {
      const listener = NativeApp.addListener('appStateChange', ({ isActive }) => {
        if (!isActive) return
        listener.then(handle => handle.remove()).catch(console.error)
        resolve()
      })
      listener.catch(reject)
    })
  } catch (error) {
    console.error('App state:', error)
  }
}

async function start() {
  step('js start')
  const element = document.getElementById('root')
  if (!element) return
  const page = createRoot(element)
  step('createRoot')
  if (Environment.isWeb) {
    if (!(await settleInBrowser(page))) return
    await DatabaseService.initializeWeb()
  }
  if (Environment.isIosApp) await waitUntilActive()
  const debugState = Environment.isDesktopApp && (await desktopApi.getDebugState())
  step('getDebugState')
  await AppFiles.createAppDir()
  AppFiles.cleanOldGuests()
  step('createAppDir')
  await Environment.setDeviceId(AppFiles.getDeviceIdHaystack, AppFiles.saveDeviceIdHaystack)
  step('setDeviceId')
  const publicDb = await DatabaseService.openPublicDb(Environment.deviceId, Environment.platform)
  step('openPublicDb')
  const root = new RootStore(publicDb, debugState)
  Object.assign(globalThis, { root })
  await root.initialize()
  removeSplash()
  page.render(
    <RootContext value={root}>
      <InterfaceStyler />
      <App />
    </RootContext>,
  )
  step('root.render')
}

start().catch(error => console.error('Start failed:', error))
