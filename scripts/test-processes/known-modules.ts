import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const ROOT = join(import.meta.dirname, '../..')
const FOLDER = join(ROOT, 'node_modules/.cache/test-modules')
const SOURCES = ['src', 'study-query', 'server', 'shell', 'scripts', 'e2e', 'gallery']

/**
 * What test processes load was made from the sources once, and stays from run to run. It names the files that it imports: all
 * is made anew when a file has come, gone or got another name, or when the configuration has changed.
 */
export const knownModules = (): Plugin => ({
  name: 'known-modules',
  config: () => ({ test: { experimental: { fsModuleCache: true, fsModuleCachePath: FOLDER } } }),
  configResolved({ configFileDependencies: files }) {
    const state = createHash('sha1')
    for (const file of files) state.update(readFileSync(file))
    for (const folder of SOURCES) state.update(readdirSync(join(ROOT, folder), { recursive: true }).join())
    const name = join(FOLDER, `${state.digest('hex')}.txt`)
    if (!existsSync(name)) {
      mkdirSync(FOLDER, { recursive: true })
      for (const file of readdirSync(FOLDER)) rmSync(join(FOLDER, file), { force: true })
      writeFileSync(name, name)
    }
    // All of them would be read into the name of each module.
    files.splice(0, files.length, name)
  },
})
