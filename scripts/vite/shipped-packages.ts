import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

/** In the build; whoever puts it together takes it away again. */
export const PACKAGES_FILE = 'packages.json'

const PACKAGE = /^.*\/node_modules\/(@[^/]+\/)?[^/]+(?=\/)/

/** Of this build, its workers included: these are built first. */
const folders = new Set<string>()

/** Notes from which packages the build takes code. */
export const notePackages = (): Plugin => ({
  name: 'note-packages',
  apply: 'build',
  buildEnd() {
    for (const id of this.getModuleIds()) {
      const [folder] = PACKAGE.exec(id.replaceAll('\\', '/').replace(/^\0+/, '')) ?? []
      if (folder) folders.add(folder)
    }
  },
})

/** The same for the page itself, which says so in a file. */
export const listPackages = (): Plugin => ({
  ...notePackages(),
  name: 'list-packages',
  enforce: 'post',
  generateBundle: {
    order: 'post', // others may build something of their own here
    handler() {
      this.emitFile({ type: 'asset', fileName: PACKAGES_FILE, source: JSON.stringify([...folders].sort()) })
    },
  },
})

export const readPackages = (build: string): string[] => JSON.parse(readFileSync(`${build}/${PACKAGES_FILE}`, 'utf8'))
