import { rm } from 'node:fs/promises'
import type { TestProject } from 'vitest/node'
import { buildApp } from '../scripts/build.ts'
import { provideChromium } from '../scripts/chromium.ts'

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
  await buildApp()
  project.onTestsRerun(buildApp)
}
