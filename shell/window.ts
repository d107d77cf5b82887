/*
 * Answers the app's shell channels for a single Playwright page. Most handlers only hand channel
 * and payload to `record`; some then also act on the page, open an address or quit. Metrics come
 * from the system's process list, and screen capture is a screenshot of the page. The only state
 * kept between calls is the last badge icon.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'
import type { ProcessMetric, ShellChannel } from 'src/core/desktop/desktop-channels'
import { isOpenableUrl } from 'src/core/addresses/external-url'
import { orNothing } from 'src/core/failures/failures'
import type { Handlers } from './channels'

export type ShellCall = { channel: ShellChannel; payload: unknown }

type Options = {
  page: Page
  isDebug: boolean
  openExternal: (url: string) => void
  quit: () => void
  /** Keeps what a real window, tray or updater would do. */
  record: (call: ShellCall) => void
}

/** This process and all that came from it, as the system's own list shows them. */
async function getMetrics(): Promise<ProcessMetric[]> {
  // The `=` after each column leaves out the header line. `args` must stay last, as it may hold
  // spaces and the pattern below takes the rest of the line for it. Output beyond 16 MiB makes the
  // call fail.
  const { stdout } = await promisify(execFile)('ps', ['-eo', 'pid=,ppid=,rss=,pcpu=,args='], { maxBuffer: 1 << 24 })
  const rows = stdout.split('\n').flatMap(line => {
    const match = /^\s*(\d+)\s+(\d+)\s+(\d+)\s+([\d.]+)\s+(.*)$/.exec(line)
    return match ? [{ pid: +match[1], parent: +match[2], memory: +match[3], cpu: +match[4], command: match[5] }] : []
  })
  const own = new Set([process.pid])
  // Repeats until a pass adds nothing, since a child may be listed before its parent. With own
  // process 10 and the rows 30 (parent 20), 20 (parent 10), the first pass adds 20, the second 30,
  // and the third ends the loop.
  for (let before = 0; before !== own.size; ) {
    before = own.size
    for (const { pid, parent } of rows) if (own.has(parent)) own.add(pid)
  }
  return rows
    .filter(({ pid }) => own.has(pid))
    .map(({ pid, memory, cpu, command }) => ({
      pid,
      type: pid === process.pid ? 'Shell' : (/--type=([\w-]+)/.exec(command)?.[1] ?? 'Browser'),
      serviceName: /--utility-sub-type=([\w.]+)/.exec(command)?.[1],
      memory: { workingSetSize: memory },
      cpu: { percentCPUUsage: cpu },
    }))
}

/** Window, tray, badge, notifications and updates: there is one real window, the rest is recorded. */
export function createWindowHandlers({ page, isDebug, openExternal, quit, record }: Options) {
  // Records first and acts afterwards, so a call is on record even when its effect fails. The cast
  // is needed because one function stands in for handlers with different payloads.
  const recorded = <C extends ShellChannel>(channel: C, effect?: (payload: never) => unknown) =>
    (async (payload: never) => {
      record({ channel, payload })
      await effect?.(payload)
    }) as unknown as Handlers[C]
  const show = () => page.bringToFront()
  let icon: string | null = null

  return {
    RootStoreInitialized: recorded('RootStoreInitialized'),
    GetDebugState: () => isDebug,
    OpenURL: ({ url }) => {
      // Checked before recording: a refused address is neither recorded nor opened.
      if (!isOpenableUrl(url)) throw new Error('Address not allowed')
      record({ channel: 'OpenURL', payload: { url } })
      openExternal(url)
    },
    GetScreenCaptureSources: async ({ type }) => {
      if (type !== 'screen') return []
      // Without a picture the screen is still offered, with an empty image.
      const picture = await orNothing(() => page.screenshot({ type: 'jpeg', quality: 40, timeout: 5000 }))
      const image = picture ? `data:image/jpeg;base64,${picture.toString('base64')}` : ''
      return [{ id: 'screen:0', name: 'Entire screen', image, enabled: true, type }]
    },
    SetScreenCaptureSource: recorded('SetScreenCaptureSource'),
    GetScreenSharingAccessStatus: () => 'granted',
    RestoreWindow: recorded('RestoreWindow', show),
    // The page leaves the icon out where it is still the same.
    UpdateUnreadBadge: ({ count, base64 = icon }: { count: number; base64?: string | null }) => {
      // The default applies to undefined only. A count sent without an icon is recorded with the
      // last one, while null replaces it and is remembered in turn.
      icon = base64
      record({ channel: 'UpdateUnreadBadge', payload: { count, base64 } })
    },
    NewChatMessage: recorded('NewChatMessage'),
    ShowApp: recorded('ShowApp', show),
    ToggleFlashFrame: recorded('ToggleFlashFrame'),
    Quit: recorded('Quit', quit),
    QuitAndInstall: recorded('QuitAndInstall', quit),
    DownloadUpdate: recorded('DownloadUpdate'),
    UpdateTranslations: recorded('UpdateTranslations'),
    ClearPartitionCache: recorded('ClearPartitionCache'),
    GetMetrics: async () => ({ metrics: await getMetrics() }),
  } satisfies Partial<Handlers>
}
