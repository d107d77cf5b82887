import react from '@vitejs/plugin-react'
import type { BuildEnvironmentOptions, Plugin, Rolldown } from 'vite'
import { defineConfig } from 'vitest/config'
import type { TestSequencer, TestSpecification } from 'vitest/node'
import { provideCipherSecret } from './scripts/cipher-secret.ts'
import { importHelper } from './scripts/import-helper.ts'
import { BUILD_TARGET } from './scripts/vite/browser-features.ts'
import { fallbacks } from './scripts/vite/fallbacks.ts'
import { mendedPage, mendedWorkers } from './scripts/vite/mended-libraries.ts'
import { pageScripts } from './scripts/vite/page-scripts.ts'
import { segmentationRuntime } from './scripts/vite/segmentation-runtime.ts'
import { listPackages, notePackages } from './scripts/vite/shipped-packages.ts'
import { startTexts } from './scripts/vite/start-texts.ts'
import { quickWritingField } from './scripts/vite/writing-field.ts'
import { knownModules } from './scripts/test-processes/known-modules.ts'
import { testLibraries } from './scripts/test-processes/libraries.ts'
import { testProcesses } from './scripts/test-processes/pool.ts'
import { translationsFile } from './scripts/translations-file.ts'

provideCipherSecret()

/** Neither how long its steps took nor what image decoders could do outside a browser is of use to who starts the app. */
const quiet: BuildEnvironmentOptions['rolldownOptions'] = {
  checks: { bundlerTimings: false },
  onLog(level, log, handle) {
    if (!log.message.includes('externalized for browser compatibility')) handle(level, log)
  },
}

/**
 * What several parts share would come in many small files: ninety for one sign-in. So what a session begins with is put
 * together in two, of which a registration needs the first only. All else stays apart until somebody wants it.
 */
const parts: Rolldown.CodeSplittingGroup[] = [
  { name: 'start', tags: ['$initial'], priority: 2 },
  // What the sign-in page may open. A session has all of it, too. Also what waits with a new version until nobody loses
  // anything: by then the files of this one may be gone.
  { name: 'forms', test: /src\/(components|stores)\/((auth|links|settings)\/|restarts\.ts)/, priority: 1 },
  { name: 'session', test: /src\/(panels\/Private\/Private|stores\/session\/session-store)\.ts/ },
  // What each session fetches as soon as it has nothing else to do.
  {
    name: 'panels',
    test: /src\/panels\/(ViewerUiPanel\/ViewerUiPanel|CallerBoardUiPanel\/CallerBoardUiPanel|ActiveCallUiPanel\/ActiveCall)\.ts/,
  },
]

/** What takes a good half minute or more: begun last, it would run alone at the end. */
const LONG_TESTS = [
  ...['accessibility', 'archive-road', 'background', 'broken-network', 'call-faults', 'calls', 'company', 'composer'],
  ...['conference', 'debug', 'delivery', 'desktop-app', 'editor', 'files', 'firefox', 'forms', 'hostile-files'],
  ...['images', 'invitation', 'kit', 'links', 'measures', 'measuring', 'memory', 'messages', 'nothing-left'],
  ...['open-chat', 'reading', 'reading-images', 'recording', 'sessions', 'sign-in', 'sign-up', 'viewer'],
  ...['weak-graphics', 'short-documents', 'drawing-complexity', 'sessions-store', 'sending', 'socket-registration'],
  'delivery-faults',
]

/** Of the order that chance makes, these go first. */
const longFirst: Plugin = {
  name: 'long-first',
  configureVitest({ vitest }) {
    const order = vitest.config.sequence.sequencer.prototype as TestSequencer
    const { sort } = order
    const isShort = ({ moduleId }: TestSpecification) => !LONG_TESTS.some(name => moduleId.includes(`/${name}.test.`))
    order.sort = async function (files) {
      const sorted = await sort.call(this, files)
      return sorted.toSorted((a, b) => Number(isShort(a)) - Number(isShort(b)))
    }
  },
}

/** In a plugin, as an order that the command line asks for replaces all that a project itself says of its order. */
const afterOthers: Plugin = { name: 'after-others', config: () => ({ test: { sequence: { groupOrder: 1 } } }) }

/** What shows pages that are built for tests only, and what builds these. */
const TEST_PAGES = [
  { file: '/e2e/page-module.ts', config: 'e2e/pages.config.ts' },
  { file: '/scripts/test-gallery.ts', config: 'gallery/vite.config.ts' },
]

/** Nothing of a browser test is loaded before the app is built, but what its process starts with: that may not take long. */
const afterBuild: Plugin = {
  name: 'after-build',
  async transform(_code, id) {
    if (/\/e2e\/(?!environment)/.test(id)) await globalThis.appBuild
    const pages = TEST_PAGES.find(({ file }) => id.endsWith(file))
    if (pages) await globalThis.buildTestPages?.(pages.config)
  },
}

export default defineConfig({
  plugins: [
    react(),
    importHelper(),
    startTexts(),
    translationsFile(),
    pageScripts(),
    segmentationRuntime(),
    quickWritingField(),
    mendedPage(),
    fallbacks(),
    listPackages(),
  ],
  resolve: { tsconfigPaths: true },
  assetsInclude: ['**/*.wasm'],
  // Each in one file: some browsers never ask again for a part that failed.
  worker: {
    format: 'es',
    plugins: () => [...mendedWorkers(), notePackages()],
    rolldownOptions: { ...quiet, output: { codeSplitting: false } },
  },
  build: {
    target: BUILD_TARGET,
    sourcemap: false,
    modulePreload: { polyfill: false }, // the page preloads nothing that older browsers would miss
    reportCompressedSize: false,
    // What loads before the sign-in is measured ("npm run bench first-load-scripts"); the rest may be large.
    chunkSizeWarningLimit: 5000,
    rolldownOptions: { ...quiet, output: { codeSplitting: { groups: parts } } },
  },
  // Bundled ahead of time, sqlite-wasm would look for its .wasm file in the wrong folder.
  // Cornerstone would lose its worker; what that needs is bundled by itself, and its pako is older than the app's.
  optimizeDeps: {
    exclude: ['@sqlite.org/sqlite-wasm', '@cornerstonejs/dicom-image-loader', 'pako'],
    include: [
      'hash-wasm',
      'dicom-parser',
      '@cornerstonejs/codec-charls/decodewasmjs',
      '@cornerstonejs/codec-libjpeg-turbo-8bit/decodewasmjs',
      '@cornerstonejs/codec-openjpeg/decodewasmjs',
      '@cornerstonejs/codec-openjph/wasmjs',
      '@cornerstonejs/codec-libjxl/decodewasmjs',
    ],
  },
  test: {
    // Long enough for a busy machine: a test should fail for what it checks.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 20_000 } },
    setupFiles: ['scripts/patient-waits.ts'],
    maxWorkers: '100%', // some of them wait at any time
    // No file may depend on those before it. The run says its seed: "npm test -- --sequence.seed=SEED" repeats the order.
    sequence: { shuffle: { files: true } },
    projects: [
      {
        extends: true,
        plugins: [knownModules()],
        test: {
          name: 'unit',
          environment: 'node',
          pool: testProcesses(),
          include: ['{src,study-query,server,shell,scripts}/**/*.test.ts'],
          alias: testLibraries,
          globalSetup: ['scripts/test-processes/libraries.ts'],
        },
      },
      {
        extends: true,
        plugins: [knownModules()],
        test: {
          name: 'dom',
          environment: './scripts/dom-environment.ts',
          pool: testProcesses(),
          include: ['{src,study-query}/**/*.test.tsx'],
          setupFiles: ['scripts/dom-setup.ts'],
          alias: testLibraries,
          globalSetup: ['scripts/test-processes/libraries.ts'],
        },
      },
      {
        extends: true,
        plugins: [afterOthers, afterBuild, longFirst],
        test: {
          name: 'e2e',
          environment: './e2e/environment.ts',
          include: ['e2e/**/*.test.ts'],
          globalSetup: ['e2e/global-setup.ts'],
          setupFiles: ['e2e/traces.ts'],
          testTimeout: 180_000,
          hookTimeout: 180_000,
          // Each look costs the page and the tests of the other browsers.
          expect: { poll: { timeout: 20_000, interval: 150 } },
          // Nothing here fakes a module: the files of one process share what they load, and the browser.
          isolate: false,
        },
      },
    ],
  },
})
