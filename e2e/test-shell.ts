import { provideQuickest } from '../scripts/chromium.ts'
import { startShell } from '../shell/start.ts'

/** The desktop app in the browser without windows, which starts for a quarter less but shows no PDFs by itself. */
export const startTestShell = (options: Parameters<typeof startShell>[0]) =>
  startShell({ headless: true, browser: provideQuickest(), ...options })
