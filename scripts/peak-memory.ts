import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import type { BrowserContext } from 'playwright-core'

const STEP_MS = 100

/** Nothing of a process or thread that has ended meanwhile. */
function unlessEnded<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}

/** The processes that draw a browser's pages. */
export async function listPages(device: BrowserContext): Promise<number[]> {
  const session = await device.browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await session.detach()
  return processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => id)
}

/**
 * How long pages work, however busy the machine is: between two looks, as long as their busiest thread. Workers don't count,
 * which hold up no page but may be at work all the time. Only Linux tells; elsewhere pages work all the time.
 */
export class WorkClock {
  /** For how many milliseconds each thread had worked when it was last looked at. */
  private readonly threads = new Map<string, number>()
  private readonly looks: { time: number; work: number }[] = []

  constructor(private readonly pids: readonly number[]) {
    this.look()
  }

  /** To be called several times a second. Answers for how many milliseconds they have worked so far. */
  look(): number {
    const time = Date.now()
    const last = this.looks.at(-1) ?? { time, work: 0 }
    const work = last.work + (process.platform === 'linux' ? this.readBusiest() : time - last.time)
    this.looks.push({ time, work })
    return work
  }

  /** For how many milliseconds they have worked between two moments. */
  count(from: number, to: number): number {
    return this.readAt(to) - this.readAt(from)
  }

  private readAt(time: number): number {
    const after = this.looks.find(look => look.time >= time) ?? this.looks.at(-1)!
    const before = this.looks.findLast(look => look.time < time) ?? after
    const share = after.time > before.time ? (time - before.time) / (after.time - before.time) : 0
    return before.work + Math.min(share, 1) * (after.work - before.work)
  }

  private readBusiest(): number {
    let most = 0
    for (const pid of this.pids)
      for (const id of unlessEnded(() => readdirSync(`/proc/${pid}/task`)) ?? []) {
        const file = `/proc/${pid}/task/${id}/stat`
        const [name, values] = unlessEnded(() => readFileSync(file, 'utf8'))?.split(') ') ?? []
        if (!name || /\((DedicatedWorker|DOM Worker)/.test(name)) continue // as Chromium and Firefox call them
        const [user, system] = values.split(' ').slice(11, 13).map(Number)
        const work = (user + system) * 10 // the system's clock ticks a hundred times a second
        most = Math.max(most, work - (this.threads.get(file) ?? work))
        this.threads.set(file, work)
      }
    return most
  }
}

/** What the largest page of a browser holds at most while something goes on, in MB. */
export const findPeakMemory = async (device: BrowserContext, work: () => Promise<unknown>): Promise<number> =>
  findPeakOf(await listPages(device), work)

/** In kB. Linux is asked directly: to start a program ten times a second would slow down what is measured. */
function readSizes(pids: readonly number[]): number[] {
  if (process.platform !== 'linux')
    return execFileSync('ps', ['-o', 'rss=', '-p', pids.join()], { encoding: 'utf8' }).trim().split('\n').map(Number)
  // A process that ends meanwhile has no size any more.
  const read = (pid: number) => unlessEnded(() => readFileSync(`/proc/${pid}/status`, 'utf8')) ?? ''
  return pids.map(pid => Number(/VmRSS:\s+(\d+)/.exec(read(pid))?.[1] ?? 0))
}

/** The same of these processes. */
export async function findPeakOf(pids: readonly number[], work: () => Promise<unknown>): Promise<number> {
  const readLargest = () => Math.max(...readSizes(pids)) / 1000
  let peak = 0
  const timer = setInterval(() => (peak = Math.max(peak, readLargest())), STEP_MS)
  await work().finally(() => clearInterval(timer))
  return Math.max(peak, readLargest()) // it may have taken less than a step
}
