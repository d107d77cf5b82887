import { execFile } from 'node:child_process'
import { mkdir } from 'node:fs/promises'
import { resolve } from 'node:path'
import { startShell } from './start'

const { APP_URL = 'http://localhost:4510', SHELL_DATA_DIR = '.data/shell', CHOSEN_FOLDER, DEBUG_MESSAGES } = process.env

/** The system's own program for opening addresses; no command line is put together, so nothing in one can break out. */
const OPENERS: Partial<Record<NodeJS.Platform, string[]>> = {
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
  darwin: ['open'],
}
const [opener, ...openerArgs] = OPENERS[process.platform] ?? ['xdg-open']

// There is no system dialog here: this folder stands for the person's choice.
const folder = resolve(CHOSEN_FOLDER ?? `${SHELL_DATA_DIR}/chosen`)
await mkdir(folder, { recursive: true, mode: 0o700 })

const shell = await startShell({
  url: APP_URL,
  dataDir: SHELL_DATA_DIR,
  isDebug: !!DEBUG_MESSAGES,
  chooseFolder: async () => folder,
  openExternal: url => {
    execFile(opener, [...openerArgs, url], error => error && console.error(`Could not open ${url}`))
  },
})
console.log(`The desktop shell shows ${APP_URL} and keeps its data in ${resolve(SHELL_DATA_DIR)}`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void shell.close())
await shell.closed
process.exit(0)
