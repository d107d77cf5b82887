import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { RootContext } from './components/contexts'
import { OpenUrlContext } from './components/UI/ExternalLink/use-open-url'
import { DebugSection } from './core/base/debug'
import { desktopApi } from './core/desktop/desktop-api'
import { Environment } from './core/environment/environment'
import { pdfPages } from './core/media/uploaded-file-reader'
import { App } from './panels/App/App'
import { InterfaceStyler } from './panels/App/InterfaceStyler'
import { createOpenUrl } from './panels/App/open-url'
import { loadPrivateWindow } from './panels/App/private-window'
import { DatabaseService } from './storage/database-service'
import { DuplicateInstanceProbe } from './storage/duplicate-instance-probe'
import { AppFiles } from './storage/files-api'
import { getFollowableUrl, INVITE_LINK_CHANNEL } from './stores/links/app-links'
import { RootStore } from './stores/root-store'

declare global {
  /** For a look from the developer console. */
  var root: RootStore | undefined
}

const AFTER_START_MS = 1000

pdfPages.render = async (file, id) => (await import('./storage/media/pdf-pages')).getPdfPages(file, id)

const loadStartScreens = () => import('./components/start-screens')

const step = (name: string) => globalThis.INIT_LOGGER?.log(name)

function removeSplash() {
  document.getElementById('dashboard')?.remove()
  document.getElementById('dashboard-styles')?.remove()
}

/** Where somebody has forbidden sites to store anything, already the question fails. */
function isStorageRefused(): boolean {
  try {
    return !localStorage
  } catch {
    return true
  }
}

/** False when this tab may not run: it can store nothing, or another one runs already. */
async function settleInBrowser(page: Root): Promise<boolean> {
  if (isStorageRefused()) {
    const { BrowserRefusesStorage } = await loadStartScreens()
    removeSplash()
    page.render(<BrowserRefusesStorage />)
    return false
  }
  if (await DuplicateInstanceProbe.isOnlyInstance()) {
    await DuplicateInstanceProbe.deleteAtEnd()
    return true
  }
  const link = await getFollowableUrl(location.href, { type: 'Public', locale: 'en' })
  if (link) {
    const channel = new BroadcastChannel(INVITE_LINK_CHANNEL)
    channel.postMessage(location.href)
    channel.close()
  }
  const { BrowserDuplicatedInstance, ForwardedToMainTab } = await loadStartScreens()
  removeSplash()
  page.render(link ? <ForwardedToMainTab /> : <BrowserDuplicatedInstance />)
  return false
}

async function warn(page: Root) {
  const { BrowserNotSupported } = await loadStartScreens()
  removeSplash()
  page.render(<BrowserNotSupported onContinue={() => start(page)} />)
}

async function start(page: Root) {
  if (Environment.isWeb) {
    if (!(await settleInBrowser(page))) return
    await DatabaseService.initializeWeb()
  }
  if (Environment.isIosApp) await (await import('./storage/iphone-start')).startOnIphone()
  const debugState = Environment.isDesktopApp && (await desktopApi.getDebugState())
  step('getDebugState')
  await AppFiles.createAppDir()
  step('createAppDir')
  await Environment.setDeviceId(AppFiles.getDeviceIdHaystack, AppFiles.saveDeviceIdHaystack)
  step('setDeviceId')
  const publicDb = await DatabaseService.openPublicDb(Environment.deviceId, Environment.platform)
  step('openPublicDb')
  // So that each store tells of its beginning.
  if (debugState) (await import('./stores/debug/debug-logs')).debugLogs.start(DebugSection.DebugMessages)
  const root = new RootStore(publicDb, debugState)
  globalThis.root = root
  root.sessionsStore.prepareWindow = () => Promise.all([loadPrivateWindow(), root.settingsStore.completeTexts()])
  await root.initialize()
  // At once, so that nobody sees an empty window between the splash and the app.
  flushSync(() =>
    page.render(
      <RootContext value={root}>
        <OpenUrlContext value={createOpenUrl(root)}>
          <InterfaceStyler />
          <App />
        </OpenUrlContext>
      </RootContext>,
    ),
  )
  removeSplash()
  step('root.render')
  setTimeout(root.socketApi.connect) // once the page is drawn
  // What somebody needs to sign in comes first.
  setTimeout(() => {
    root.settingsStore.completeTranslations().catch(error => console.error('Translations:', error))
  }, AFTER_START_MS)
}

function failOnSplash(error: unknown) {
  console.error('Start failed:', error)
  // Until the app is there, only the splash can speak, and in its own words: the others may be what is missing.
  const text = document.querySelector<HTMLElement>('#dashboard .text')
  if (text) text.textContent = text.dataset.failure ?? ''
}

function open() {
  step('js start')
  const element = document.getElementById('root')
  if (!element) return
  const page = createRoot(element)
  step('createRoot')
  if (Environment.isWeb && !Environment.isSupportedBrowser) {
    warn(page).catch(failOnSplash)
  } else start(page).catch(failOnSplash)
}

open()
