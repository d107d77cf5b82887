import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'

/**
 * Packages that many tests load, each in one file: Node takes four times as long for their hundreds of small ones, and
 * would keep them from test file to test file. So these have to be whole: what shares React with the app stands here, too.
 */
const LIBRARIES = [
  ...['react', 'react/jsx-runtime', 'react/jsx-dev-runtime', 'react-dom', 'react-dom/client', '@testing-library/react'],
  ...['mobx', 'mobx-react-lite', 'happy-dom'],
  ...['@ariakit/react/dialog', '@ariakit/react/menu', '@ariakit/react/popover'],
  ...['@daypicker/react', '@dnd-kit/core', '@dnd-kit/sortable', '@dnd-kit/utilities'],
  ...['@tanstack/react-table', '@tanstack/react-virtual'],
  ...['react-easy-crop', 'react-hook-form', 'react-international-phone', 'react-toastify/unstyled'],
  ...[
    '@capacitor/core',
    '@capacitor/app',
    '@capacitor/filesystem',
    '@capacitor/status-bar',
    '@capacitor-community/sqlite',
  ],
  ...['date-fns/addDays', 'date-fns/addMonths', 'date-fns/format', 'date-fns/isSameDay', 'date-fns/isSameMonth'],
  ...['date-fns/setDefaultOptions', 'date-fns/startOfMonth', 'date-fns/startOfWeek'],
  ...['dicom-character-set', 'dicom-parser', 'dompurify', 'file-type/core', 'hash-wasm', 'ua-parser-js', 'zod'],
]

const ROOT = join(import.meta.dirname, '../..')
const PACKAGES = join(ROOT, 'node_modules')
const made = createHash('sha1')
for (const file of [join(PACKAGES, '.package-lock.json'), import.meta.filename]) made.update(readFileSync(file))
export const librariesFolder = join(PACKAGES, '.cache', `test-libraries-${made.digest('hex').slice(0, 12)}`)

export const libraryFile = (name: string) => join(librariesFolder, `${name.replaceAll('/', '-')}.mjs`)

/** Where a test, and all that it loads, finds them. */
export const testLibraries = LIBRARIES.map(name => ({ find: new RegExp(`^${name}$`), replacement: libraryFile(name) }))

/**
 * Each element and each attribute would have a dozen of maps, nearly all of them empty for ever, which take most of a page's
 * memory and of its time. They come into being when something asks for them.
 */
const lateMaps = {
  name: 'late-maps',
  transform: {
    filter: { id: /happy-dom\/lib\/(event\/EventTarget|nodes\/(element\/Element|node\/Node))\.js$/ },
    handler(code: string) {
      const names: string[] = []
      const getters: string[] = []
      const mended = code
        .replace('const cache = this[PropertySymbol.cache];', 'const cache = this[lateCache]; if (cache) {')
        .replace('const affectsCache = this', '} $&')
        .replaceAll(
          /this\[PropertySymbol\.(\w+)\] = (new (?:Map|Set)\(\)|\{[^{}]* new Map\(\)[^{}]*\});/g,
          (_, name, value) => {
            const late = `late${name[0].toUpperCase()}${name.slice(1)}`
            names.push(`const ${late} = Symbol('${name}');`)
            getters.push(`get [PropertySymbol.${name}]() { return this[${late}] ??= ${value}; }`)
            return `this[${late}] = null;`
          },
        )
      if (!names.length) throw new Error('The library has changed: has it still so many maps?')
      return names.join('') + mended.replace('constructor() {', `${getters.join('')} $&`)
    },
  },
}

const require = createRequire(import.meta.url)
const ENTRY = '\0library:'

/** What a package of the older kind offers, nobody knows before it runs. */
function writeEntry(name: string) {
  const names: string[] = []
  try {
    names.push(...Object.keys(require(name) as object).filter(key => !/^(default|__esModule)$|\W/.test(key)))
  } catch {
    return `export * from '${name}'`
  }
  return `
    import * as library from '${name}'
    const main = library.default ?? library
    ${names.map((key, at) => `const part${at} = library.${key} ?? main.${key}`).join('\n')}
    export { ${['main as default', ...names.map((key, at) => `part${at} as ${key}`)].join()} }
  `
}

/** Runs once before all tests. */
export async function setup() {
  if (existsSync(librariesFolder)) return
  const fresh = `${librariesFolder}.${process.pid}`
  const { build, moduleRunnerTransform } = await import('vite') // costs more than the paths, which each test file reads
  await build({
    configFile: false,
    root: ROOT,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"development"' },
    ssr: { noExternal: true },
    plugins: [
      lateMaps,
      {
        name: 'libraries',
        enforce: 'pre',
        resolveId: id => (id.startsWith(ENTRY) ? id : undefined),
        load: id => (id.startsWith(ENTRY) ? writeEntry(id.slice(ENTRY.length)) : undefined),
      },
    ],
    build: {
      ssr: true,
      target: 'node20',
      minify: false,
      copyPublicDir: false,
      outDir: fresh,
      rolldownOptions: {
        input: Object.fromEntries(LIBRARIES.map(name => [name.replaceAll('/', '-'), ENTRY + name])),
        output: { entryFileNames: '[name].mjs', chunkFileNames: '[name]-[hash].mjs' },
      },
    },
  })
  for (const file of await readdir(fresh)) {
    const code = (await readFile(join(fresh, file), 'utf8')).replaceAll(
      /(?<=^(?:import|export) .*")\.(?=\/[^"]+";$)/gm,
      librariesFolder,
    )
    const ready = await moduleRunnerTransform(code, null, file, code)
    await writeFile(join(fresh, `${file}.ready`), ready!.code)
  }
  await rename(fresh, librariesFolder).catch(() => rm(fresh, { recursive: true })) // another run was quicker
}
