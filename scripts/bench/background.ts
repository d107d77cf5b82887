/*
 * Measures how much longer a camera picture takes with its background replaced than the model and
 * the effects take alone. A small server hands the test page the model and the runtime, Chromium
 * opens the page with a fake camera, and the page's own function does the timing.
 */
import { readFile } from 'node:fs/promises'
import { chromium } from 'playwright-core'
import type { MeasureBackground } from '../../e2e/background-speed-page.ts'
import { servePageModule } from '../../e2e/page-module.ts'
import type { Measurements } from '../bench.ts'
import { CHROMIUM_FLAGS, provideChromium } from '../chromium.ts'
import { median } from '../median.ts'
import { readRuntimeFile } from '../vite/segmentation-runtime.ts'

declare const measureBackground: MeasureBackground

/** One camera picture with another background, measured against the model and the effects alone. */
async function measureFrame() {
  const model = await readFile('public/models/pp_humanseg_v2_lite.onnx')
  const site = await servePageModule('e2e/background-speed-page.ts', (request, response) => {
    const runtime = readRuntimeFile(request.url ?? '')
    const isModel = request.url?.startsWith('/models/')
    if (runtime) response.setHeader('Content-Type', runtime.type).end(runtime.content)
    else if (isModel) response.end(model)
    // Reports whether the request was answered here: true for a runtime file or anything under
    // /models/, which gets the model read above.
    return Boolean(runtime || isModel)
  })
  const browser = await chromium.launch({
    executablePath: provideChromium(),
    args: [...CHROMIUM_FLAGS, '--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  })
  try {
    const page = await browser.newPage()
    await page.goto(site.url)
    // The page's module sets this function when it has loaded, which may be after goto returns.
    await page.waitForFunction(() => 'measureBackground' in globalThis)
    const runs = await page.evaluate(() => measureBackground())
    // With 10 for the model, 5 for the effects and 18 for the whole, the share is 1.2.
    const shares = runs.map(({ model, effects, whole }) => whole / (model + effects))
    return { value: median(shares), unit: 'times the model and the effects alone' }
  } finally {
    await browser.close()
    site.close()
  }
}

export default { 'background-frame': measureFrame } satisfies Measurements
