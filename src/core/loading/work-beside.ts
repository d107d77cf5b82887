import { linkWorker } from './worker-link'

type Works = Record<string, (argument: any) => Promise<unknown>>
type Call = { name: PropertyKey; argument: unknown }

/** A worker that keeps the interface free. It starts with the first thing that it has to do. */
export abstract class WorkBeside<Work extends Works> {
  private running: ReturnType<WorkBeside<Work>['start']> | undefined

  protected abstract open: () => Worker

  run<N extends keyof Work>(name: N, argument: Parameters<Work[N]>[0], given?: Transferable[]): ReturnType<Work[N]> {
    this.running ??= this.start()
    return this.running.link.call({ name, argument }, given) as ReturnType<Work[N]>
  }

  /** Ends whatever it is doing; the next call starts it anew. */
  stop(reason: string) {
    this.running?.worker.terminate()
    this.running?.link.end(new Error(reason))
    this.running = undefined
  }

  private start() {
    const worker = this.open()
    const link = linkWorker<Call>((request, given) => worker.postMessage(request, given))
    worker.onmessage = ({ data }) => link.receive(data)
    worker.onerror = event => this.stop(`A worker has stopped: ${event.message}`)
    return { worker, link }
  }
}
