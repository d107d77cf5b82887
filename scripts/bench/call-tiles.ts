import type { Page } from 'playwright-core'
import * as inside from '../../e2e/app-inside.ts'
import type { Measurements } from '../bench.ts'
import { samplePeople } from '../sample-people.ts'
import { withSignedInPage } from '../signed-in-page.ts'

const TILES = 24
const STEPS = 100
const WARM_UP = 5

/** Milliseconds that the interface thread works while the panel grows or shrinks by one step. */
async function measureSteps(page: Page): Promise<number[]> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const readWork = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const times: number[] = []
  for (let step = 0; step < WARM_UP + STEPS; step++) {
    const before = await readWork()
    await page.evaluate(async step => {
      const { panelsStore } = root!.sessionsStore.cActiveSession!
      panelsStore.nudgeBorder('Dialog' as never, step % 20 < 10 ? -16 : 16)
      // The tiles learn of their room in the first frame, and stand there in the second.
      await measureFrame()
    }, step)
    times.push((await readWork()) - before)
  }
  return times.slice(WARM_UP)
}

/** One step of a conference's panel that is drawn larger: the slowest of twenty. */
const resizeTiles = () =>
  withSignedInPage(async page => {
    await page.evaluate(
      people => root!.sessionsStore.cActiveSession!.db.executeTransaction('sample', people),
      samplePeople(TILES, 'none'),
    )
    await inside.openSampleConference(page, TILES)
    const videos = page.getByRole('group', { name: 'People in the call' }).locator('video')
    await videos.nth(TILES - 1).waitFor()
    await page.getByText('Is in the call').first().waitFor({ state: 'hidden' })
    const times = (await measureSteps(page)).sort((a, b) => a - b)
    return { value: times[Math.floor(times.length * 0.95)], unit: 'ms' }
  })

export default { 'tiles-24': resizeTiles } satisfies Measurements
