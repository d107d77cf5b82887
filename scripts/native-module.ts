import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { Advice } from './advice.ts'
import { installSystemPackages } from './system-packages.ts'

const NAME = 'better-sqlite3-multiple-ciphers'

/** Asked in a process of its own: a module built for another Node can end the process that loads it. */
export const hasNativeModule = () =>
  spawnSync(process.execPath, ['-e', `new (require('${NAME}'))(':memory:').close()`], { stdio: 'ignore' }).status === 0

async function build(): Promise<string | undefined> {
  // Node's own headers, where they are installed, save a download.
  const prefix = dirname(dirname(process.execPath))
  const env = { ...process.env }
  if (existsSync(join(prefix, 'include/node/node.h'))) env.npm_config_nodedir ??= prefix
  const npm = spawn('npm', ['run', 'install'], {
    cwd: dirname(createRequire(import.meta.url).resolve(`${NAME}/package.json`)),
    env,
    stdio: ['ignore', 'pipe', 'pipe'],
    shell: process.platform === 'win32',
  })
  let output = ''
  for (const stream of [npm.stdout, npm.stderr]) stream.setEncoding('utf8').on('data', text => (output += text))
  await once(npm, 'close')
  return hasNativeModule() ? undefined : output
}

/** Builds better-sqlite3 for the back end and the desktop shell, if that has not happened yet. */
export async function provideNativeModule() {
  if (hasNativeModule()) return
  console.error('Building the database engine (a minute or two) …')
  if (!(await build())) return
  // Whether the compilers are complete shows only in a build: some systems have half a Python.
  installSystemPackages(['python3', 'make', 'g++'], 'Building the database engine')
  const problem = await build()
  if (problem) throw new Advice(`The database engine could not be built.\n${problem}`)
}
