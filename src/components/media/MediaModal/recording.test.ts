/*
 * Runs a Recording on a fake MediaRecorder that fails by itself, and checks that the 4 bytes it
 * still delivered arrive marked as cut short.
 */
import { expect, it, vi } from 'vitest'
import { type Recorded, Recording } from './recording'

/** As browsers end one that can't go on: an error, what there is, and the end. */
class FailingRecorder extends EventTarget {
  state = 'inactive'
  /**
   * Not webm, so no duration is written into the blob and its size stays 4.
   */
  mimeType = 'video/mp4'
  start() {
    this.state = 'recording'
    // The events wait for a later task, when the constructor of Recording has finished.
    setTimeout(() => {
      this.state = 'inactive'
      this.dispatchEvent(new Event('error'))
      this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['half']) }))
      this.dispatchEvent(new Event('stop'))
    })
  }
}

it('what the browser could not record to the end isn’t handed over as whole', async () => {
  vi.stubGlobal('MediaRecorder', FailingRecorder)
  // Without tracks, only the error event can set isCutShort.
  const stream = { getTracks: () => [] } as unknown as MediaStream
  const recorded = await new Promise<Recorded>(resolve => new Recording(stream, {}, 60_000, resolve))
  expect([recorded.blob?.size, recorded.isCutShort]).toEqual([4, true])
})
