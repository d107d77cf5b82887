import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { minifySync, type Plugin } from 'vite'

const FOLDER = join(import.meta.dirname, '../../public')

/** The page's own scripts are served as they stand while somebody edits them, and short in the built app. */
export const pageScripts = (): Plugin => ({
  name: 'page-scripts',
  apply: 'build',
  generateBundle() {
    for (const fileName of readdirSync(FOLDER).filter(name => name.endsWith('.js'))) {
      const { code } = minifySync(fileName, readFileSync(join(FOLDER, fileName), 'utf8'))
      this.emitFile({ type: 'asset', fileName, source: code })
    }
  },
})
