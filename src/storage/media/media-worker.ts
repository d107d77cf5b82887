import type { MediaAnswer, MediaRequest, MediaWork } from 'src/workers/media-work'

type Waiting = { resolve: (result: any) => void; reject: (error: Error) => void }

/** A worker that keeps the interface free. It starts with the first thing that it has to do. */
export class MediaWorker {
  private readonly waiting = new Map<number, Waiting>()
  private worker: Worker | undefined
  private lastId = 0

  run<N extends keyof MediaWork>(name: N, argument: Parameters<MediaWork[N]>[0]) {
    return new Promise<Awaited<ReturnType<MediaWork[N]>>>((resolve, reject) => {
      this.worker ??= this.start()
      const request: MediaRequest = { id: ++this.lastId, name, argument }
      this.worker.postMessage(request)
      this.waiting.set(request.id, { resolve, reject })
    })
  }

  /** Ends whatever it is doing; the next call starts it anew. */
  stop(reason: string) {
    this.worker?.terminate()
    this.worker = undefined
    for (const { reject } of this.waiting.values()) reject(new Error(reason))
    this.waiting.clear()
  }

  private start() {
    const worker = new Worker(new URL('../../workers/media-worker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data: { id, result, error } }: MessageEvent<MediaAnswer>) => {
      const call = this.waiting.get(id)
      this.waiting.delete(id)
      if (error === undefined) call?.resolve(result)
      else call?.reject(new Error(error))
    }
    worker.onerror = event => this.stop(`The media worker has stopped: ${event.message}`)
    return worker
  }
}
