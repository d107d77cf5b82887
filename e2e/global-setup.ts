import { buildApp } from '../scripts/build.ts'
import { provideChromium } from '../scripts/chromium.ts'

export async function setup() {
  provideChromium()
  await buildApp()
}
