import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { build, type Plugin, type Rolldown } from 'vite'
import { BROWSER_IDS, BUILD_TARGET, type Feature, findNewerFeatures } from './browser-features.ts'
import { notePackages } from './shipped-packages.ts'

const OWN = join(import.meta.dirname, '../../src/fallbacks')
const LIBRARY = join(import.meta.dirname, '../../node_modules/core-js/actual')
const PAGE_SCRIPT = '<script src="/splash.js"'

const toFileName = (name: string) => name.replace(/([a-z\d])([A-Z])/g, '$1-$2').toLowerCase()

/** The polyfill that brings a feature to browsers without it: one of our own, or core-js's. */
function findFallback({ path, isLanguage }: Feature): string | undefined {
  const names = path.filter(name => name !== 'prototype').map(toFileName)
  const files = [join(OWN, `${names.join('-')}.ts`)]
  // What browsers add to the language has too many members with everyday names, such as "size".
  if (isLanguage || !path.includes('prototype')) {
    files.push(`${join(LIBRARY, ...names).replace(/int8-array\b/, 'typed-array')}.js`)
  }
  return files.find(existsSync)
}

/** Whether built code may use a feature. Of a member of objects only the name is known, not whose it is. */
function createSearch(code: string): (feature: Feature) => boolean {
  const words = new Set(code.match(/[\w$]+/g))
  const members = new Set(Array.from(code.matchAll(/\.([\w$]+)/g), ([, name]) => name))
  const pairs = new Set(Array.from(code.matchAll(/\b([\w$]+)\??\.([\w$]+)/g), ([, owner, name]) => `${owner}.${name}`))
  return ({ path }) => {
    if (path.includes('prototype')) return members.has(path[2])
    return path.length > 1 ? pairs.has(path.join('.')) : words.has(path[0])
  }
}

/** For each browser the feature that it got last: where these are, all are. */
function findNewest(features: Feature[]): Feature[] {
  const newest = new Set<Feature>()
  for (const browser of BROWSER_IDS) {
    const last = Math.max(...features.map(({ since }) => since[browser]))
    const candidates = features.filter(({ since }) => since[browser] === last)
    newest.add(candidates.find(feature => newest.has(feature)) ?? candidates[0])
  }
  return [...newest]
}

/** What the code needs in the oldest supported browsers: the files that bring it, and the names that tell its absence. */
export function findFallbacks(code: string): { files: string[]; needs: string[] } {
  const isUsed = createSearch(code)
  const features = findNewerFeatures().filter(
    feature => feature.isCommon && isUsed(feature) && findFallback(feature) !== undefined,
  )
  return {
    files: [...new Set(features.map(feature => findFallback(feature)!))],
    needs: features.length ? findNewest(features).map(({ path }) => path.join('.')) : [],
  }
}

async function bundle(files: string[]): Promise<string> {
  const entry = '\0fallbacks'
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    plugins: [
      notePackages(),
      {
        name: 'fallbacks-entry',
        resolveId: id => (id === entry ? entry : null),
        load: id => (id === entry ? files.map(file => `import ${JSON.stringify(file)}`).join('\n') : null),
      },
    ],
    build: {
      write: false,
      copyPublicDir: false,
      target: BUILD_TARGET,
      rolldownOptions: { input: entry, output: { format: 'iife' } },
    },
  })
  return (result as Rolldown.RolldownOutput).output[0].code
}

/**
 * Lets the app run in the oldest supported browsers: finds what its built code uses and they lack, and puts polyfills
 * into a script which the page loads only where something is missing. Workers have an entry of their own for it.
 */
export const fallbacks = (): Plugin => ({
  name: 'fallbacks',
  apply: 'build',
  enforce: 'post',
  generateBundle: {
    order: 'post',
    async handler(_, output) {
      const page = output['index.html'] as Rolldown.OutputAsset | undefined
      if (!page) return // other pages are for people who work on the app
      const files = Object.values(output).filter(({ fileName }) => fileName.endsWith('.js'))
      const codes = files.map(file => String(file.type === 'chunk' ? file.code : file.source))
      // Some libraries bring their own for newer browsers: those need not load these at the start.
      const dependentCodes = codes.filter(code => !code.includes('__core-js_shared__'))
      const { files: found } = findFallbacks(codes.join('\n'))
      const { needs } = findFallbacks(dependentCodes.join('\n'))
      const script = this.emitFile({
        type: 'asset',
        name: 'fallbacks.js',
        source: await bundle([...found, join(OWN, 'worker.ts')]),
      })
      for (const { type, fileName } of files) {
        if (type !== 'asset' || !fileName.startsWith('assets/')) continue // the build keeps workers as finished files
        const imports = [this.getFileName(script), fileName].map(file => `import '/${file}'\n`)
        this.emitFile({ type: 'asset', fileName: fileName.replace('/', '/older/'), source: imports.join('') })
      }
      const html = String(page.source)
      const { base } = this.environment.config
      if (!html.includes(PAGE_SCRIPT)) throw new Error('The page has no script that looks for what is missing.')
      page.source = html.replace(
        PAGE_SCRIPT,
        `${PAGE_SCRIPT} data-needs="${needs.join(' ')}" data-fallbacks="${base}${this.getFileName(script)}"`,
      )
    },
  },
})
