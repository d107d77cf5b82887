import { rm } from 'node:fs/promises'
import type { TestProject } from 'vitest/node'
import { buildApp } from '../scripts/build.ts'
import { provideChromium } from '../scripts/chromium.ts'

export async function setup(project: TestProject) {
  await rm('test-results', { recursive: true, force: true })
  provideChromium()
  await buildApp()
  project.onTestsRerun(buildApp)
}
