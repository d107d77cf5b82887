import { parseCLI, startVitest, type TestModule, type Vitest } from 'vitest/node'
import { Advice } from './advice.ts'
import { provideChromium, provideWindowless } from './chromium.ts'
import { provideFirefox } from './firefox.ts'
import { provideNativeModule } from './native-module.ts'
import { provideOrthanc } from './orthanc.ts'
import { provideRelay } from './relay.ts'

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

// Takes longer than all the others together, and one core.
const engine = provideNativeModule()
engine.catch(() => undefined) // told below
provideChromium()
provideWindowless()
const optional = {
  'devices that meet at a relay': provideRelay,
  'messages between Firefox and Chromium': provideFirefox,
  'studies from a real archive': provideOrthanc,
}
for (const [test, provide] of Object.entries(optional)) {
  try {
    provide()
  } catch (error) {
    if (!(error instanceof Advice)) throw error
    console.error(`${error.message}\nUntil then one test is left out: ${test}.`)
  }
}

await engine

const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)])
const vitest = await startVitest('test', filter, { ...options, watch: false })
const { passed, failed } = count(vitest)
await vitest.close()
const isFine = failed === 0 && passed > 0 && !process.exitCode
console.log(`\n${passed} passed, ${failed || (isFine ? 0 : 1)} failed`)
process.exit(isFine ? 0 : 1)
