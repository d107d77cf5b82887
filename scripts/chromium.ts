import { Advice } from './advice.ts'
import { findProgram, installSystemPackages } from './system-packages.ts'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

const findChromium = () => process.env.CHROMIUM_PATH || findProgram(...NAMES)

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

/** Keeps Chromium from calling its maker's servers. */
export const CHROMIUM_FLAGS = [
  '--disable-gpu',
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
]
