import { linkWorker } from './worker-link'

type Works = Record<string, (argument: any) => Promise<unknown>>
type Call = { name: PropertyKey; argument: unknown }

export class TimeIsUp extends Error {}

const workers = new Set<WorkBeside<any>>()

/** Nothing makes an idle worker forget what it was given: browsers would keep deleted files on the disk for it. */
export function stopIdleWorkers() {
  for (const worker of workers) if (!worker.isBusy) worker.stop(new Error('Nobody needed it'))
}

/** A worker that keeps the interface free. It starts with the first thing that it has to do. */
export abstract class WorkBeside<Work extends Works> {
  private running: ReturnType<WorkBeside<Work>['start']> | undefined

  protected abstract open: () => Worker

  run<N extends keyof Work>(name: N, argument: Parameters<Work[N]>[0], given?: Transferable[]): ReturnType<Work[N]> {
    this.running ??= this.start()
    return this.running.link.call({ name, argument }, given) as ReturnType<Work[N]>
  }

  /** Fails with `TimeIsUp` when it takes too long: nothing waits for a damaged file for ever. */
  async runWithin<N extends keyof Work>(milliseconds: number, name: N, argument: Parameters<Work[N]>[0]) {
    const timer = setTimeout(() => this.stop(new TimeIsUp(String(name))), milliseconds)
    try {
      return await this.run(name, argument)
    } finally {
      clearTimeout(timer)
    }
  }

  get isBusy(): boolean {
    return Boolean(this.running?.link.isBusy())
  }

  /** Ends whatever it is doing; the next call starts it anew. */
  stop(reason: Error) {
    this.running?.worker.terminate()
    this.running?.link.end(reason)
    this.running = undefined
  }

  private start() {
    workers.add(this)
    const worker = this.open()
    const link = linkWorker<Call>((request, given) => worker.postMessage(request, given))
    worker.onmessage = ({ data }) => link.receive(data)
    worker.onerror = event => this.stop(new Error(`A worker has stopped: ${event.message}`))
    return { worker, link }
  }
}
