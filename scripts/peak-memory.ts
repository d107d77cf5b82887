import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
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

/** In kB. Linux is asked directly: to start a program ten times a second would slow down what is measured. */
function readSizes(pids: number[]): number[] {
  if (process.platform !== 'linux')
    return execFileSync('ps', ['-o', 'rss=', '-p', pids.join()], { encoding: 'utf8' }).trim().split('\n').map(Number)
  // A process that ends meanwhile has no size any more.
  const read = (pid: number) => (existsSync(`/proc/${pid}`) ? readFileSync(`/proc/${pid}/status`, 'utf8') : '')
  return pids.map(pid => Number(/VmRSS:\s+(\d+)/.exec(read(pid))?.[1] ?? 0))
}

/** The same of these processes. */
export async function findPeakOf(pids: number[], work: () => Promise<unknown>): Promise<number> {
  const readLargest = () => Math.max(...readSizes(pids)) / 1000
  let peak = 0
  const timer = setInterval(() => (peak = Math.max(peak, readLargest())), STEP_MS)
  await work().finally(() => clearInterval(timer))
  return Math.max(peak, readLargest()) // it may have taken less than a step
}
