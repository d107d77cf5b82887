import { type ChildProcess, fork } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { PoolOptions, PoolRunnerInitializer, PoolWorker, WorkerRequest } from 'vitest/node'
import { librariesFolder } from './libraries.ts'

const PROGRAM = fileURLToPath(new URL('process.mjs', import.meta.url))

const LIMITS = {
  /** What goes on for longer after a file's end was left behind by it. */
  restMs: 2000,
  /** Then a new process is there sooner. */
  patienceMs: 300,
}
/** Browser tests want the memory. */
const IDLE_MS = 10_000

/** The processes of one project. */
class Processes {
  /** Those that are as new, with what ends them. */
  readonly #idle = new Map<ChildProcess, NodeJS.Timeout>()
  readonly #ending = new Set<Promise<void>>()

  constructor(readonly limits: typeof LIMITS) {}

  async take(options: PoolOptions) {
    // Often the one whose place the next file takes.
    if (!this.#idle.size && this.#ending.size) await Promise.race(this.#ending)
    for (const [child, end] of this.#idle) {
      clearTimeout(end)
      this.#idle.delete(child)
      if (!child.connected) continue
      child.ref()
      child.channel?.ref()
      return child
    }
    return fork(PROGRAM, [librariesFolder, ...(options.environment.name === 'node' ? [] : ['happy-dom'])], {
      env: options.env as NodeJS.ProcessEnv,
      execArgv: options.execArgv,
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      serialization: 'advanced',
    })
  }

  /** Its file is ending: whoever wants a process waits for that, but not for long. */
  expect(end: Promise<void>) {
    const settled = Promise.race([end, wait(this.limits.patienceMs, undefined, { ref: false })])
    this.#ending.add(settled)
    void settled.then(() => this.#ending.delete(settled))
  }

  giveBack(child: ChildProcess) {
    const end = () => {
      this.#idle.delete(child)
      child.kill()
    }
    this.#idle.set(child, setTimeout(end, IDLE_MS).unref())
    child.unref()
    child.channel?.unref()
  }
}

/**
 * A process costs more than most test files do in it. So it goes on with the next file, if it is proven to be as new: nothing
 * runs any longer, no package is left that can't be loaded anew, and what was changed in lasting objects is taken back.
 */
class TestProcess implements PoolWorker {
  readonly name = 'as-new'
  readonly cacheFs = true
  readonly #options: PoolOptions
  readonly #others: Processes
  readonly #listeners: Parameters<PoolWorker['on']>[] = []
  #child!: ChildProcess
  #settle = () => {}

  constructor(options: PoolOptions, others: Processes) {
    this.#options = options
    this.#others = others
  }

  async start() {
    this.#child = await this.#others.take(this.#options)
  }

  on(...listener: Parameters<PoolWorker['on']>) {
    this.#listeners.push(listener)
    this.#child.on(...listener)
  }

  off(...listener: Parameters<PoolWorker['off']>) {
    this.#child.off(...listener)
  }

  send(message: WorkerRequest) {
    this.#child.send(message)
    if (message.type === 'stop') this.#others.expect(new Promise(resolve => (this.#settle = resolve)))
  }

  deserialize(data: unknown) {
    return data
  }

  async stop() {
    const child = this.#child
    for (const listener of this.#listeners) child.off(...listener)
    // While somebody works on the files, the next run may load others.
    const isAsNew = child.connected && !this.#options.project.vitest.config.watch && (await this.#ask())
    if (isAsNew) this.#others.giveBack(child)
    else child.kill()
    this.#settle()
  }

  #ask() {
    return new Promise<boolean>(resolve => {
      const limit = setTimeout(resolve, this.#others.limits.restMs, false)
      this.#child.once('message', (answer: { isAsNew: boolean }) => {
        clearTimeout(limit)
        resolve(answer.isAsNew)
      })
      this.#child.send('is as new?', () => undefined) // it may have ended: then nothing answers
    })
  }
}

/** For one project. */
export function testProcesses(limits = LIMITS): PoolRunnerInitializer {
  const processes = new Processes(limits)
  return { name: 'as-new', createPoolWorker: options => new TestProcess(options, processes) }
}
