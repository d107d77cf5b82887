import { execFileSync } from 'node:child_process'
import type { BrowserContext } from 'playwright-core'

const STEP_MS = 100

/** For how many milliseconds all pages of a browser have worked so far, however busy the machine is. */
export async function readWork(device: BrowserContext): Promise<number> {
  const session = await device.browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await session.detach()
  return processInfo.reduce((sum, { type, cpuTime }) => sum + (type === 'renderer' ? cpuTime * 1000 : 0), 0)
}

/** What the largest page of a browser holds at most while something goes on, in MB. */
export async function findPeakMemory(device: BrowserContext, work: () => Promise<unknown>): Promise<number> {
  const session = await device.browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  const pages = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id)
  return findPeakOf(pages, work)
}

/** The same of these processes. */
export async function findPeakOf(pids: number[], work: () => Promise<unknown>): Promise<number> {
  const readLargest = () => {
    const sizes = execFileSync('ps', ['-o', 'rss=', '-p', pids.join()], { encoding: 'utf8' })
    return Math.max(...sizes.trim().split('\n').map(Number)) / 1000
  }
  let peak = 0
  const timer = setInterval(() => (peak = Math.max(peak, readLargest())), STEP_MS)
  await work().finally(() => clearInterval(timer))
  return Math.max(peak, readLargest()) // it may have taken less than a step
}
