import { WorkBeside } from 'src/core/loading/work-beside'
import type { MediaWork } from 'src/workers/media-work'

export class MediaWorker extends WorkBeside<MediaWork> {
  protected open = () => new Worker(new URL('../../workers/media-worker.ts', import.meta.url), { type: 'module' })
}

/** For pictures that somebody waits for. */
export const drawer = new MediaWorker()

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
