import { Advice } from './advice.ts'
import { findProgram, installSystemPackages } from './system-packages.ts'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

const findChromium = () => process.env.CHROMIUM_PATH || findProgram(...NAMES)

const WINDOWLESS = 'chromium-headless-shell'

/** The same browser without what draws its windows, which pages for tests cost a tenth less in. */
export const findWindowless = () => (process.env.CHROMIUM_PATH ? undefined : findProgram(WINDOWLESS))

/** Installs it where this process may. Elsewhere the tests run in Chromium itself. */
export function provideWindowless() {
  if (process.env.CHROMIUM_PATH || findWindowless()) return
  try {
    installSystemPackages([WINDOWLESS], 'A quicker browser for tests')
  } catch (error) {
    if (!(error instanceof Advice)) throw error
  }
}

/** The path of Chromium, which is installed first where it is missing and this process may. */
export function provideChromium(): string {
  const found = findChromium()
  if (found) return found
  try {
    installSystemPackages(['chromium'], 'A browser')
  } catch (error) {
    throw new Advice(`${(error as Error).message}\nOr name an installed one in CHROMIUM_PATH.`)
  }
  const installed = findChromium()
  if (!installed) throw new Advice('Chromium was installed but is not on the PATH. Name it in CHROMIUM_PATH.')
  return installed
}

/** Where a test needs no windows. */
export const provideQuickest = () => findWindowless() ?? provideChromium()

/** Of several such lists Chromium heeds only the last one: whatever is to be off stands in this one. */
const DISABLED_FEATURES = [
  // They call its maker's servers.
  'AimEnabled',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PreconnectToSearch',
  // Pages of the address bar, which cost each new window as much as the app's own start.
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxPopup',
  // Keeps one more process ready for each page that is opened.
  'SpareRendererForSitePerProcess',
  // Two windows are two devices: they must find each other on a machine without a network.
  'WebRtcHideLocalIpsWithMdns',
]

/** Keeps Chromium from calling its maker's servers and from work that nobody sees. */
export const CHROMIUM_FLAGS = [
  `--disable-features=${DISABLED_FEATURES.join()}`,
  '--disable-gpu',
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
]
