/*
 * Shrinks a picture to the size the model takes, sends it to a worker and gives back the mask
 * bytes of the answer. `findPerson` leaves the handles of its promise in `waiting`, where
 * `receive`, `fail` and `dispose` settle it. An error before `INIT_DONE`, a crash or a silence
 * ends the worker for good; once ready, a reported error costs only the picture that waits.
 */
import {
  SEGMENTATION_HEIGHT,
  SEGMENTATION_WIDTH,
  type SegmenterAnswer,
  type SegmenterRequest,
} from 'src/workers/segmentation/messages'

/** No computer takes that long for one picture: the worker hangs. */
const ANSWER_MS = 5000

type Waiting = { resolve(bytes: Uint8Array): void; reject(error: Error): void; timestampMs: number }

/** Asks a worker of its own where the person is. */
export class SegmenterClient {
  /** Before that, and once it has failed, it knows no person. */
  isReady = false
  private readonly worker = new Worker(new URL('../../../workers/segmenter-worker.ts', import.meta.url), {
    type: 'module',
  })
  private waiting: Waiting | null = null

  constructor(private readonly onFail: () => void) {
    this.worker.onmessage = ({ data }: MessageEvent<SegmenterAnswer>) => this.receive(data)
    this.worker.onerror = ({ message }) => this.fail(message)
    this.post({ type: 'INIT' })
  }

  /** One picture at a time. */
  async findPerson(picture: ImageBitmapSource, timestampMs: number): Promise<Uint8Array> {
    const bitmap = await createImageBitmap(picture, {
      resizeWidth: SEGMENTATION_WIDTH,
      resizeHeight: SEGMENTATION_HEIGHT,
      resizeQuality: 'medium',
    })
    // Starts after the shrinking, so only the worker's own time counts.
    const timer = setTimeout(() => this.fail('No answer'), ANSWER_MS)
    try {
      return await new Promise((resolve, reject) => {
        this.waiting = { resolve, reject, timestampMs }
        // The bitmap moves to the worker without a copy and can't be used here afterwards.
        this.post({ type: 'SEGMENT', bitmap, timestampMs }, [bitmap])
      })
    } finally {
      clearTimeout(timer)
    }
  }

  dispose() {
    this.isReady = false
    this.post({ type: 'CLEANUP' })
    this.worker.terminate()
    // A terminated worker answers no more: without this the caller would wait until the timer
    // called `fail`, and so `onFail`, after the end.
    this.waiting?.reject(new Error('Nobody waits for it'))
  }

  private post(request: SegmenterRequest, transfer: Transferable[] = []) {
    this.worker.postMessage(request, transfer)
  }

  private receive(answer: SegmenterAnswer) {
    if (answer.type === 'INIT_DONE') this.isReady = true
    else if (answer.type === 'MASK') {
      // A late mask is dropped: while 40 is awaited, one stamped 20 settles nothing.
      if (answer.timestampMs === this.waiting?.timestampMs) this.waiting.resolve(answer.maskBytes)
    } else if (this.isReady) {
      console.info('SegmenterWorker error:', answer.error)
      this.waiting?.reject(new Error(answer.error))
    } else this.fail(answer.error)
  }

  private fail(reason: string) {
    console.info('SegmenterWorker error:', reason)
    this.isReady = false
    this.worker.terminate()
    this.waiting?.reject(new Error(reason))
    this.onFail()
  }
}
