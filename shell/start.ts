import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir, userInfo } from 'node:os'
import { join, resolve } from 'node:path'
import { chromium } from 'playwright-core'
import { BUILD_CONFIG } from 'src/core/environment/build-config'
import { callSQLite, type SQLiteCall } from 'src/storage/engine/plugin'
import { CHROMIUM_FLAGS, provideChromium } from '../scripts/chromium'
import { providePrivateFolder } from '../scripts/private-files'
import { BRIDGE_PATH, createBridge } from './bridge'
import { createChosenFolders } from './chosen-folders'
import { createDicomFolders } from './dicom-folders'
import { createDisk } from './disk'
import { createFileAddresses } from './file-addresses'
import { createForeignSites } from './foreign-sites'
import type { fetchPublicSite } from './public-sites'
import { forwardTo } from './forward'
import { createFileSaving, saveDownload } from './save-files'
import { createNativeEngine } from './sqlite/index'
import { createUserFiles } from './user-files'
import { followWebViews } from './web-views'
import { createWindowHandlers, type ShellCall } from './window'

type ShellOptions = {
  /** Where the app is served, over http on this device. */
  url: string
  /** Everything that the shell keeps: files, databases, the browser's profile. */
  dataDir: string
  headless?: boolean
  /** The path of the browser that shows the app, where it isn't Chromium itself. */
  browser?: string
  /** Switches the collecting of debug messages on from the start. */
  isDebug?: boolean
  /** Stands for the system's folder dialog; nothing means cancelled. */
  chooseFolder?: () => Promise<string | undefined>
  openExternal?: (url: string) => void
  /** Reads what a link leads to. */
  fetchSite?: typeof fetchPublicSite
  downloadsDir?: string
}

const PLATFORMS: Partial<Record<NodeJS.Platform, string>> = { win32: 'Windows64', darwin: 'Mac', linux: 'LinuxDEB' }

/** What the shell keeps in its data folder. */
const OWN_NAMES = ['profile', 'QUORL', 'databases', 'drafts', 'chosen-folders.json', 'chosen']

const hasScreen = process.platform !== 'linux' || !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

/**
 * Stands for the desktop shell: Chromium shows the app in a window of its own, and this process gives it files,
 * databases and folders. The window opens the app under its usual address, but its connections to it end here first:
 * so the shell's own addresses have the app's origin, and the app's strict policy needs no exception.
 */
export async function startShell(options: ShellOptions) {
  const { dataDir, headless = !hasScreen, isDebug = false, chooseFolder = async () => undefined } = options
  const target = new URL(options.url)
  if (target.protocol !== 'http:') throw new Error(`The shell shows apps served over http only, not ${options.url}`)

  providePrivateFolder(dataDir, OWN_NAMES)
  const server = createServer()
  await new Promise<void>((done, fail) => server.once('error', fail).listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  const context = await chromium
    .launchPersistentContext(resolve(dataDir, 'profile'), {
      executablePath: options.browser ?? provideChromium(),
      headless,
      viewport: null,
      colorScheme: null,
      ignoreDefaultArgs: ['--enable-automation'],
      args: [
        ...CHROMIUM_FLAGS,
        '--app=data:text/html,<title>Quorl</title>',
        `--host-resolver-rules=MAP ${target.hostname}:${target.port || 80} 127.0.0.1:${port}`,
        '--auto-select-desktop-capture-source=Entire screen',
      ],
    })
    .catch(error => {
      server.close()
      throw error
    })
  const [page] = context.pages()
  const allowed = ['camera', 'microphone', 'notifications', 'clipboard-read', 'clipboard-write']
  await context.grantPermissions(allowed, { origin: target.origin })

  const calls: ShellCall[] = []
  const root = resolve(dataDir, 'QUORL', BUILD_CONFIG.ENV)
  const disk = createDisk(resolve(dataDir, 'drafts'))
  // Only now: the browser's profile has let nobody else in, so no other shell is writing here.
  await disk.clearDrafts()
  const databases = createNativeEngine({ directory: resolve(dataDir, 'databases') })
  const addresses = createFileAddresses(target.origin, root)
  const files = createUserFiles({ root, disk, addresses })
  const folders = createChosenFolders(resolve(dataDir, 'chosen-folders.json'), disk, chooseFolder)
  const dicom = createDicomFolders({
    folders,
    disk,
    appFiles: root,
    emit: (event, payload) => bridge.emit(event, payload),
  })
  const bridge = createBridge(target.origin, {
    ...files.handlers,
    ...createFileSaving(folders, disk, files.messageFile),
    ...dicom.handlers,
    ...createForeignSites(options.fetchSite),
    ...createWindowHandlers({
      page,
      isDebug,
      openExternal: options.openExternal ?? (() => undefined),
      // The answer still reaches the page.
      quit: () => {
        setTimeout(() => void close(), 100)
      },
      record: call => calls.push(call),
    }),
    SQLite: call => callSQLite(databases, call as SQLiteCall),
  })

  const app = forwardTo(target)
  server.on('request', (request, response) => {
    // A foreign page that has made its own name point to this device reaches nothing.
    if (request.headers.host !== target.host) {
      response.writeHead(403).end()
      return
    }
    if (request.url === BRIDGE_PATH) {
      bridge.receive(request, response).catch(() => response.destroy()) // the page has gone in the middle
      return
    }
    void addresses.handle(request, response, dicom.checkInboxFile).then(isOwn => {
      if (!isOwn) app.request(request, response)
    })
  })
  server.on('upgrade', (request, socket, head) => {
    if (request.headers.host !== target.host) socket.destroy()
    else if (request.url === BRIDGE_PATH) bridge.upgrade(request, socket, head)
    else app.upgrade(request, socket, head)
  })

  let closing: Promise<void> | undefined
  function close(): Promise<void> {
    closing ??= (async () => {
      await context.close()
      dicom.close()
      await bridge.close()
      await databases.end()
      server.close()
      server.closeAllConnections()
    })()
    return closing
  }
  const closed = new Promise<void>(done => context.once('close', () => done())).then(close)
  page.once('close', () => void close())
  // A page that keeps its window open asks in its own words.
  page.on('dialog', dialog => {
    dialog.dismiss().catch(() => undefined)
  })
  page.on('download', download => {
    saveDownload(download, options.downloadsDir ?? join(homedir(), 'Downloads')).catch(console.error)
  })

  const facts = {
    origin: target.origin,
    path: BRIDGE_PATH,
    token: bridge.token,
    localFiles: addresses.localPrefix,
    variables: { PLATFORM: PLATFORMS[process.platform] ?? 'LinuxDEB' },
    userName: userInfo().username,
  }
  const readScript = (name: string) => readFile(join(import.meta.dirname, name), 'utf8')
  const script = await readScript('page-bridge.js')
  // Into this page only, over the debugging pipe: the token appears in no address and on no command line.
  await page.addInitScript({ content: `{ const shell = ${JSON.stringify(facts)}\n${script}\n}` })
  await page.addInitScript({ content: `if (window.top === window) ${await readScript('page-webview.js')}` })
  followWebViews(page)
  await page.goto(target.href)

  return {
    page,
    /** Where the window's connections arrive. */
    address: `http://127.0.0.1:${port}`,
    /** What the page has asked of window, tray, badge, notifications and updates, in order. */
    calls,
    /** Sends the page an event, as the system or an updater would cause it. */
    emit: bridge.emit,
    /** As the window's button or the tray does it: the page is asked, and may keep the window open. */
    quit: () => page.close({ runBeforeUnload: true }),
    /** Resolves when the window was closed and everything is stored. */
    closed,
    close,
  }
}

export type Shell = Awaited<ReturnType<typeof startShell>>
