// Runs a command of this project on a checkout in any state. Until the packages are there, Node's own modules must do.
import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

function packagesOf(lockFile) {
  try {
    return JSON.parse(readFileSync(lockFile, 'utf8')).packages
  } catch {
    return null
  }
}

function installPackages() {
  const wanted = packagesOf('package-lock.json')
  const installed = packagesOf('node_modules/.package-lock.json')
  // Optional packages of other systems stay out. Compared by content: copies and checkouts mix up the files' times.
  const isInstalled = ([path, { version, optional }]) =>
    !path || (installed[path] ? installed[path].version === version : optional)
  if (installed && Object.entries(wanted).every(isInstalled)) return

  // Whatever prepares a command is no part of its result.
  console.error('Installing packages …')
  // The one install script that matters builds better-sqlite3; the commands that need it see to that, tools included.
  const { status } = spawnSync(
    'npm',
    [installed ? 'install' : 'ci', '--ignore-scripts', '--no-audit', '--no-fund', '--loglevel=error'],
    {
      stdio: ['inherit', 2, 2],
      shell: process.platform === 'win32',
    },
  )
  if (status) process.exit(status)
}

if (!process.stdout.isTTY) process.env.NO_COLOR ??= '1'

const [command, ...args] = process.argv.slice(2)
installPackages()
const { register } = await import('tsx/esm/api')
register()
process.argv.splice(1, Infinity, fileURLToPath(new URL(`${command}.ts`, import.meta.url)), ...args)
await import(`./${command}.ts`).catch(error => {
  if (error.name !== 'Advice') throw error
  console.error(error.message)
  process.exit(1)
})
