import { StopWatch } from 'src/core/time/stop-watch'
import { setWebmDuration } from 'src/core/media/webm-duration'

const TIME_SLICE_MS = 10_000

export type Recorded = {
  /** Null: nothing came from the devices. */
  blob: Blob | null
  /** A device was lost, or the recorder failed, before anybody ended the recording. */
  isCutShort: boolean
}

/** One recording. However it ends, what there is of it is handed over once, unless somebody discards it. */
export class Recording {
  readonly watch: StopWatch
  private readonly recorder: MediaRecorder
  private readonly pieces: Blob[] = []
  private isCutShort = false
  private isDiscarded = false

  constructor(
    stream: MediaStream,
    options: MediaRecorderOptions,
    maxTime: number,
    private readonly onEnd: (recorded: Recorded) => void,
  ) {
    this.recorder = new MediaRecorder(stream, options)
    this.watch = new StopWatch({ maxTime, onEnd: this.stop })
    this.recorder.addEventListener('dataavailable', ({ data }) => this.pieces.push(data))
    this.recorder.addEventListener('error', () => (this.isCutShort = true)) // the end follows by itself
    this.recorder.addEventListener('stop', () => void this.finish())
    for (const track of stream.getTracks()) {
      track.addEventListener('ended', () => {
        this.isCutShort ||= this.recorder.state !== 'inactive'
        this.stop()
      })
    }
    // Only this format may be written in pieces everywhere.
    this.recorder.start(options.mimeType ? TIME_SLICE_MS : undefined)
    this.watch.start()
  }

  togglePause = () => {
    if (this.recorder.state === 'inactive') return
    if (this.recorder.state === 'paused') this.recorder.resume()
    else this.recorder.pause()
    this.watch.togglePause()
  }

  stop = () => {
    if (this.recorder.state !== 'inactive') this.recorder.stop()
  }

  discard = () => {
    this.isDiscarded = true
    this.stop()
  }

  private async finish() {
    const duration = this.watch.getDuration()
    this.watch.stop()
    if (this.isDiscarded) return
    const blob = new Blob(this.pieces, { type: this.recorder.mimeType || this.pieces[0]?.type })
    const isWebm = blob.type.includes('webm')
    const whole = isWebm ? await setWebmDuration(blob, duration).catch(() => blob) : blob
    this.onEnd({ blob: whole.size ? whole : null, isCutShort: this.isCutShort })
  }
}
