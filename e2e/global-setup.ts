import type { TestProject } from 'vitest/node'
import { buildApp } from '../scripts/build.ts'
import { provideChromium } from '../scripts/chromium.ts'

export async function setup(project: TestProject) {
  provideChromium()
  await buildApp()
  project.onTestsRerun(buildApp)
}
