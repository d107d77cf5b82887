import { linkWorker } from 'src/core/loading/worker-link'
import type { MediaCall, MediaWork } from 'src/workers/media-work'

export class TimeIsUp extends Error {}

/** A worker that keeps the interface free. It starts with the first thing that it has to do. */
export class MediaWorker {
  private running: ReturnType<MediaWorker['start']> | undefined

  run<N extends keyof MediaWork>(
    name: N,
    argument: Parameters<MediaWork[N]>[0],
    given?: Transferable[],
  ): ReturnType<MediaWork[N]> {
    this.running ??= this.start()
    return this.running.link.call({ name, argument }, given) as ReturnType<MediaWork[N]>
  }

  /** Fails with `TimeIsUp` when it takes too long: nothing that waits for a damaged file waits for ever. */
  async runWithin<N extends keyof MediaWork>(milliseconds: number, name: N, argument: Parameters<MediaWork[N]>[0]) {
    const timer = setTimeout(() => this.stop(new TimeIsUp(name)), milliseconds)
    try {
      return await this.run(name, argument)
    } finally {
      clearTimeout(timer)
    }
  }

  /** Ends whatever it is doing; the next call starts it anew. */
  stop(reason: Error) {
    this.running?.worker.terminate()
    this.running?.link.end(reason)
    this.running = undefined
  }

  private start() {
    const worker = new Worker(new URL('../../workers/media-worker.ts', import.meta.url), { type: 'module' })
    const link = linkWorker<MediaCall>((request, given) => worker.postMessage(request, given))
    worker.onmessage = ({ data }) => link.receive(data)
    worker.onerror = event => this.stop(new Error(`The media worker has stopped: ${event.message}`))
    return { worker, link }
  }
}

/** Several that share their work. Each does one thing at a time; what is left waits for its turn. */
export class MediaWorkers {
  private readonly idle: MediaWorker[]
  private readonly waiting: ((worker: MediaWorker) => void)[] = []

  constructor(count: number) {
    this.idle = Array.from({ length: count }, () => new MediaWorker())
  }

  async lend<T>(work: (worker: MediaWorker) => Promise<T>): Promise<T> {
    const worker = this.idle.pop() ?? (await new Promise<MediaWorker>(resolve => this.waiting.push(resolve)))
    try {
      return await work(worker)
    } finally {
      const next = this.waiting.shift()
      if (next) next(worker)
      else this.idle.push(worker)
    }
  }
}
