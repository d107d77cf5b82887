import { existsSync, readFileSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Libraries for tests of components, each in one file: every test file loads them anew, and Node takes four times as long
 * for their hundreds of small ones.
 */
const LIBRARIES = ['happy-dom', '@testing-library/react']

const PACKAGES = join(import.meta.dirname, '../node_modules')
const readVersion = (name: string) =>
  (JSON.parse(readFileSync(join(PACKAGES, name, 'package.json'), 'utf8')) as { version: string }).version
const folder = join(PACKAGES, '.cache', `dom-${[...LIBRARIES, 'react-dom'].map(readVersion).join('-')}`)

const toFileName = (name: string) => `${name.replace('/', '-')}.mjs`

/** Where each of them is found. */
export const domLibraries = Object.fromEntries(LIBRARIES.map(name => [name, join(folder, toFileName(name))]))

/** Runs once before all tests. */
export async function setup() {
  if (existsSync(folder)) return
  const fresh = `${folder}.${process.pid}`
  const { build } = await import('vite') // costs more than the paths, which each test file reads
  await build({
    configFile: false,
    logLevel: 'warn',
    define: { 'process.env.NODE_ENV': '"development"' },
    ssr: { noExternal: true },
    build: {
      ssr: true,
      target: 'node20',
      minify: false,
      copyPublicDir: false,
      outDir: fresh,
      rolldownOptions: {
        input: Object.fromEntries(LIBRARIES.map(name => [toFileName(name), name])),
        // The app's components have the same ones.
        external: ['react', 'react-dom', /^react\//],
        output: { entryFileNames: '[name]' },
      },
    },
  })
  await rename(fresh, folder).catch(() => rm(fresh, { recursive: true })) // another run was quicker
}
