import { rm } from 'node:fs/promises'
import type { TestProject } from 'vitest/node'
import { buildApp, provideTestPages } from '../scripts/build.ts'
import { provideChromium } from '../scripts/chromium.ts'

declare global {
  /** What browser tests wait for. */
  var appBuild: Promise<void> | undefined
  /** Browser tests have no other way to build something once for all their processes. */
  var buildTestPages: typeof provideTestPages | undefined
}

declare module 'vitest' {
  interface ProvidedContext {
    /** Whether traces show the pages, too. */
    recordsPages: boolean
  }
}

export async function setup(project: TestProject) {
  await rm('test-results', { recursive: true, force: true })
  // It takes a fifth of a whole run's time.
  project.provide(
    'recordsPages',
    process.argv.some(argument => argument.includes('e2e/')),
  )
  provideChromium()
  // All other tests come first, and go on meanwhile.
  globalThis.appBuild = buildApp()
  globalThis.appBuild.catch(() => undefined) // each file that waits for it says so
  globalThis.buildTestPages = provideTestPages
  project.onTestsRerun(buildApp)
}
