import type { Page } from 'playwright-core'
import { borrow } from './page-state.ts'

declare global {
  var devices: {
    tracks: MediaStreamTrack[]
    recorder?: MediaRecorder
    /** In bytes. */
    recorded: number
    hold: Promise<unknown> | null
    release: () => void
  }
}

/** Runs in the page: takes down every camera and microphone that is opened, and what is recorded; can hold one back. */
const WATCH = `
  const { mediaDevices } = navigator
  const open = mediaDevices.getUserMedia.bind(mediaDevices)
  globalThis.devices = { tracks: [], recorded: 0, hold: null, release: () => undefined }
  const { prototype } = MediaRecorder
  const { start } = prototype
  prototype.start = function (...options) {
    Object.assign(devices, { recorder: this, recorded: 0 })
    this.addEventListener('dataavailable', ({ data }) => (devices.recorded += data.size))
    start.apply(this, options)
  }
  mediaDevices.getUserMedia = async constraints => {
    const stream = await open(constraints)
    devices.tracks.push(...stream.getTracks())
    await devices.hold
    return stream
  }
`

/** Afterwards `countOpen` tells how many devices are on. */
export const watchDevices = (page: Page) => borrow(page, WATCH)

export const countOpen = (page: Page) =>
  page.evaluate(() => devices.tracks.filter(({ readyState }) => readyState === 'live').length)

/** The recorder has written something: on a busy machine it begins long after its clock. */
export const waitUntilRecorded = (page: Page) =>
  page.waitForFunction(() => {
    if (devices.recorder?.state === 'recording') devices.recorder.requestData()
    return devices.recorded > 0
  })

/** What is opened from now on arrives only after `releaseDevices`. */
export const holdDevices = (page: Page) =>
  page.evaluate(() => void (devices.hold = new Promise<void>(resolve => (devices.release = resolve))))

export const releaseDevices = (page: Page) => page.evaluate(() => devices.release())

/** Pulls the cable of every device of a kind that is on. */
export const unplug = (page: Page, kind: 'audio' | 'video') =>
  page.evaluate(kind => {
    for (const track of devices.tracks.filter(track => track.kind === kind && track.readyState === 'live')) {
      track.stop()
      track.dispatchEvent(new Event('ended'))
    }
  }, kind)
