import type { Page } from 'playwright-core'

declare global {
  var devices: { tracks: MediaStreamTrack[]; hold: Promise<unknown> | null; release: () => void }
}

/** Runs in the page: takes down every camera and microphone that is opened, and can hold one back. */
const WATCH = `{
  const { mediaDevices } = navigator
  const open = mediaDevices.getUserMedia.bind(mediaDevices)
  globalThis.devices = { tracks: [], hold: null, release: () => undefined }
  mediaDevices.getUserMedia = async constraints => {
    const stream = await open(constraints)
    devices.tracks.push(...stream.getTracks())
    await devices.hold
    return stream
  }
}`

/** Afterwards `countOpen` tells how many devices are on. */
export const watchDevices = (page: Page) => page.evaluate(WATCH)

export const countOpen = (page: Page) =>
  page.evaluate(() => devices.tracks.filter(({ readyState }) => readyState === 'live').length)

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
