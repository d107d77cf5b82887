import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import type { BrowserContext } from 'playwright-core'

const STEP_MS = 100

/** For how many milliseconds each thread of a page had worked when it was last looked at. Some end meanwhile. */
const threads = new Map<string, number>()
let threadsWork = 0

/** Nothing of a process or thread that has ended meanwhile. */
function unlessEnded<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}

/** Without its workers, which hold up no page but may be at work all the time. */
function addThreads(pid: number) {
  for (const id of unlessEnded(() => readdirSync(`/proc/${pid}/task`)) ?? []) {
    const file = `/proc/${pid}/task/${id}/stat`
    const [name, values] = unlessEnded(() => readFileSync(file, 'utf8'))?.split(') ') ?? []
    if (!name) continue
    if (/\((DedicatedWorker|DOM Worker)/.test(name)) continue // as Chromium and Firefox call them
    const [user, system] = values.split(' ').slice(11, 13).map(Number)
    const work = (user + system) * 10 // the system's clock ticks a hundred times a second
    threadsWork += work - (threads.get(file) ?? 0)
    threads.set(file, work)
  }
}

/** For how many milliseconds these pages have worked so far. Only Linux tells. */
export function readWorkOf(pids: number[]): number {
  for (const pid of pids) addThreads(pid)
  return threadsWork
}

/** For how many milliseconds all pages of a browser have worked so far, however busy the machine is. */
export async function readWork(device: BrowserContext): Promise<number> {
  const session = await device.browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await session.detach()
  const pages = processInfo.filter(({ type }) => type === 'renderer')
  if (process.platform !== 'linux') return pages.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0)
  return readWorkOf(pages.map(({ id }) => id))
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
  const read = (pid: number) => unlessEnded(() => readFileSync(`/proc/${pid}/status`, 'utf8')) ?? ''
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
