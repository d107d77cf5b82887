import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { type LogLevel, loadEnv } from 'vite'
import { Advice } from './advice.ts'
import { provideCipherSecret } from './cipher-secret.ts'
import { composeLicences } from './licences.ts'
import { PACKAGES_FILE, readPackages } from './vite/shipped-packages.ts'

export const DIST = 'dist'
const SOURCES = [
  'index.html',
  'public',
  'src',
  'study-query',
  'package-lock.json',
  'tsconfig.json',
  'vite.config.ts',
  'scripts/import-helper.ts',
  'scripts/licences.ts',
  'scripts/translations-file.ts',
  'scripts/vite',
]

/** Changes with every source file that is edited, added or taken away, and with the settings that are built in. */
function fingerprint(sources = SOURCES): string {
  const files = sources
    .flatMap(source =>
      statSync(source).isDirectory()
        ? (readdirSync(source, { recursive: true }) as string[]).map(name => join(source, name))
        : source,
    )
    .filter(file => !/\.test\.tsx?$/.test(file))
  provideCipherSecret()
  const hash = createHash('sha256').update(JSON.stringify(loadEnv('production', '.')))
  for (const file of files.sort()) {
    const stat = statSync(file, { throwIfNoEntry: false })
    hash.update(`${file} ${stat?.mtimeMs} ${stat?.size}\n`)
  }
  return hash.digest('hex')
}

function builtFingerprint(): string | undefined {
  try {
    return readFileSync(join(DIST, '.sources'), 'utf8')
  } catch {
    return undefined
  }
}

/** Builds one page with what it loads. */
async function runVite(config: string, folder: string, logLevel: LogLevel = 'warn') {
  // A process of its own: the caller's NODE_ENV would decide which React is built in. Its lock keeps two builds from
  // writing to one folder, which these don't.
  const options = [
    '--config',
    config,
    '--outDir',
    resolve(folder),
    '--logLevel',
    logLevel,
    '--emptyOutDir',
    '--bypass-lock',
  ]
  const vite = spawn(process.execPath, ['node_modules/vite/bin/vite.js', 'build', ...options], {
    stdio: ['inherit', 2, 2],
    // With a thread for each core, these mostly wait for one another, and take a seventh more.
    env: { RAYON_NUM_THREADS: '2', TOKIO_WORKER_THREADS: '2', ...process.env, NODE_ENV: 'production' },
  })
  const code = await new Promise((done, reject) => vite.on('error', reject).on('close', done))
  if (code !== 0) throw new Advice('The app could not be built.')
}

/** What the pages are made of, in one file. */
async function writeLicences(...builds: string[]) {
  const packages = new Set(builds.flatMap(readPackages))
  await mkdir(join(builds[0], 'licenses'), { recursive: true })
  await writeFile(join(builds[0], 'licenses', 'packages.txt'), composeLicences([...packages].sort()))
  await Promise.all(builds.map(build => rm(join(build, PACKAGES_FILE))))
}

/** The folder of the pages that a configuration builds for tests: they are built anew for other sources only. */
export async function provideTestPages(config: string): Promise<string> {
  const pages = join('node_modules/.cache/test-pages', dirname(config))
  const folder = join(pages, fingerprint([...SOURCES, 'e2e', 'gallery']))
  if (existsSync(folder)) return folder
  await mkdir(pages, { recursive: true })
  const stale = await readdir(pages)
  const fresh = await mkdtemp(join(pages, 'fresh-'))
  try {
    await runVite(config, fresh, 'error')
    await rename(fresh, folder).catch(error => {
      if (!existsSync(folder)) throw error // or else another command was quicker
    })
  } finally {
    await rm(fresh, { recursive: true, force: true })
  }
  for (const other of stale.filter(other => !other.startsWith('fresh-'))) {
    await rm(join(pages, other), { recursive: true, force: true })
  }
  return folder
}

/** Builds the app unless the last build is of the same sources. */
export async function buildApp() {
  const sources = fingerprint()
  if (builtFingerprint() === sources) return

  console.error('Building the app …')
  // Built aside and put in place whole, so that a server never starts with half a build.
  const folder = join('.build', String(process.pid))
  const fresh = join(folder, 'fresh')
  const search = join(folder, 'search')
  try {
    await Promise.all([runVite('vite.config.ts', fresh), runVite('study-query/vite.config.ts', search)])
    await writeLicences(fresh, search)
    await rename(search, join(fresh, 'tabrix'))
    await writeFile(join(fresh, '.sources'), sources)
    await rename(DIST, join(folder, 'stale')).catch(() => undefined)
    await rename(fresh, DIST).catch(error => {
      // Another command has put its build there in this very moment.
      if (!existsSync(join(DIST, '.sources'))) throw error
    })
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
