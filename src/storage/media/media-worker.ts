import { linkWorker } from 'src/core/loading/worker-link'
import type { MediaCall, MediaWork } from 'src/workers/media-work'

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

  /** Ends whatever it is doing; the next call starts it anew. */
  stop(reason: string) {
    this.running?.worker.terminate()
    this.running?.link.end(new Error(reason))
    this.running = undefined
  }

  private start() {
    const worker = new Worker(new URL('../../workers/media-worker.ts', import.meta.url), { type: 'module' })
    const link = linkWorker<MediaCall>((request, given) => worker.postMessage(request, given))
    worker.onmessage = ({ data }) => link.receive(data)
    worker.onerror = event => this.stop(`The media worker has stopped: ${event.message}`)
    return { worker, link }
  }
}
