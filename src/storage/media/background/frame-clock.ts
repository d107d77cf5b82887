/** How long a picture may be the same while somebody looks at the page. */
const STILL_MS = 250

/** Tells when a film has a new picture. Nobody tells that to a hidden page, so there the clock does. */
export class FrameClock {
  private readonly clock = new Worker(new URL('../../../workers/clock-worker.ts', import.meta.url), { type: 'module' })

  constructor(
    private readonly video: HTMLVideoElement,
    private readonly frameMs: number,
  ) {}

  next(): Promise<void> {
    const { clock, video } = this
    return new Promise(resolve => {
      const isTold = 'requestVideoFrameCallback' in video
      const go = () => {
        clock.onmessage = null
        if (isTold) video.cancelVideoFrameCallback(request)
        resolve()
      }
      const request = isTold ? video.requestVideoFrameCallback(go) : 0
      const asked = ++this.asked
      clock.onmessage = ({ data }) => data === asked && go()
      clock.postMessage([asked, document.hidden || !isTold ? this.frameMs : STILL_MS])
    })
  }
  private asked = 0

  stop() {
    this.clock.terminate()
  }
}
