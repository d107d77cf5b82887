import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import { Advice } from './advice.ts'

/** The full path of the first of these programs that the system has. */
export function findProgram(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const endings = process.platform === 'win32' ? ['.exe', '.cmd'] : ['']
  const isProgram = (path: string) => {
    try {
      accessSync(path, constants.X_OK)
      return true
    } catch {
      return false
    }
  }
  return names
    .flatMap(name => folders.flatMap(folder => endings.map(ending => join(folder, name + ending))))
    .find(isProgram)
}

/** Installs packages of a Debian-like system where this process may; else, or if that fails, says what to install. */
export function installSystemPackages(names: string[], purpose: string) {
  const advice = `${purpose} needs ${names.join(', ')}. On Debian: sudo apt-get install ${names.join(' ')}`
  if (process.getuid?.() !== 0 || !findProgram('apt-get')) throw new Advice(advice)
  console.error(`Installing ${names.join(', ')} …`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const run = (...args: string[]) =>
    spawnSync('apt-get', ['-qq', ...args], { stdio: ['ignore', 'ignore', 'inherit'], env })
  run('update')
  if (run('install', '--yes', '--no-install-recommends', ...names).status !== 0) throw new Advice(advice)
}
