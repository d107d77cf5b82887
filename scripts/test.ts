import { parseCLI, startVitest, type TestModule, type Vitest } from 'vitest/node'
import { Advice } from './advice.ts'
import { provideChromium, provideWindowless } from './chromium.ts'
import { findFirefox, provideFirefox } from './firefox.ts'
import { hasNativeModule, provideNativeModule } from './native-module.ts'
import { findOrthanc, provideOrthanc } from './orthanc.ts'
import { findRelay, provideRelay } from './relay.ts'

function count(vitest: Vitest) {
  const modules = vitest.state.getTestModules()
  const states = modules.flatMap(module => [...module.children.allTests()].map(test => test.result().state))
  const brokeOutsideTests = (module: TestModule) =>
    module.errors().length > 0 || [...module.children.allSuites()].some(suite => suite.errors().length > 0)
  return {
    passed: states.filter(state => state === 'passed').length,
    // A file that can't be loaded and an error that no test caught are failures too.
    failed:
      states.filter(state => state === 'failed').length +
      modules.filter(brokeOutsideTests).length +
      vitest.state.getUnhandledErrors().length,
  }
}

const OPTIONAL = {
  'devices that meet at a relay': { find: findRelay, provide: provideRelay },
  'messages between Firefox and Chromium': { find: findFirefox, provide: provideFirefox },
  'studies from a real archive': { find: findOrthanc, provide: provideOrthanc },
}

/** All that any test needs. */
async function provideAll() {
  // Takes longer than all the others together, and one core.
  const engine = provideNativeModule()
  engine.catch(() => undefined) // told below
  provideChromium()
  provideWindowless()
  for (const [test, { provide }] of Object.entries(OPTIONAL)) {
    try {
      provide()
    } catch (error) {
      if (!(error instanceof Advice)) throw error
      console.error(`${error.message}\nUntil then one test is left out: ${test}.`)
    }
  }
  await engine
}

const BROWSER_TEST = /(^|\/)e2e\//

/** Whoever works on a few files sees them at once: nothing is installed but what a browser test can't do without. */
function tellMissing(files: string[]) {
  if (!hasNativeModule())
    console.error('Tests with a back end or the shell fail until "npm test" has built the database engine.')
  const left = files.some(file => BROWSER_TEST.test(file))
    ? Object.entries(OPTIONAL).filter(([, { find }]) => !find())
    : []
  for (const [test] of left) console.error(`Left out, as "npm test" has not installed it yet: ${test}.`)
}

const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)])
if (filter.length) tellMissing(filter)
else await provideAll()

let running: Vitest | undefined
/** Browser tests load the built app: what it is made of is none of their imports. */
const appSources = {
  pattern: /\/(src|study-query|public)\//,
  testsToRun() {
    const files = running?.state.getFilepaths() ?? []
    return files.some(file => BROWSER_TEST.test(file)) ? files : undefined
  },
}
const vitest = await startVitest('test', filter, {
  ...options,
  watch: Boolean(options.watch),
  watchTriggerPatterns: [appSources],
})
running = vitest
if (!options.watch) {
  const { passed, failed } = count(vitest)
  await vitest.close()
  const isFine = failed === 0 && passed > 0 && !process.exitCode
  console.log(`\n${passed} passed, ${failed || (isFine ? 0 : 1)} failed`)
  process.exit(isFine ? 0 : 1)
}
