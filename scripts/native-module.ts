import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { findProgram, installSystemPackages } from './system-packages.ts'

const NAME = 'better-sqlite3-multiple-ciphers'

/** Asked in a process of its own: a module built for another Node can end the process that loads it. */
const works = () =>
  spawnSync(process.execPath, ['-e', `new (require('${NAME}'))(':memory:').close()`], { stdio: 'ignore' }).status === 0

/** Builds the encrypted database engine of the desktop shell, if that has not happened yet. */
export function provideNativeModule() {
  if (works()) return
  const tools = { python3: ['python3'], make: ['make'], 'g++': ['g++', 'c++', 'clang++'] }
  const missing = Object.entries(tools).flatMap(([name, programs]) => (findProgram(...programs) ? [] : [name]))
  if (missing.length) installSystemPackages(missing, 'Building the database engine of the desktop shell')

  console.log('Building the database engine of the desktop shell (a minute or two) …')
  // Node's own headers, where they are installed, save a download.
  const prefix = dirname(dirname(process.execPath))
  const env = { ...process.env }
  if (existsSync(join(prefix, 'include/node/node.h'))) env.npm_config_nodedir ??= prefix
  const folder = dirname(createRequire(import.meta.url).resolve(`${NAME}/package.json`))
  const { status, stdout, stderr } = spawnSync('npm', ['run', 'install'], {
    cwd: folder,
    env,
    encoding: 'utf8',
    shell: process.platform === 'win32',
  })
  if (status !== 0 || !works()) throw new Error(`The database engine could not be built.\n${stdout}\n${stderr}`)
}
