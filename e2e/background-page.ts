/*
 * Runs inside the page that the background tests open and puts a painted camera in place of the
 * real one. `open` sends that camera through `openMediaStream`, and `watch` writes the colours of
 * the outgoing frames into `seen`, which the tests read from outside. `seen` goes on growing over
 * several calls of `open`. `close`, `unplug` and `isCameraBeneath` act on the camera or stream of
 * the latest `open`, so they need one before them.
 */
import type { VideoModificator } from 'src/core/media/video-modificator'
import { LocalEvents, LocalEventType } from 'src/core/base/local-events'
import { openMediaStream } from 'src/storage/media/open-stream'
import { getCameraTrack, stopMediaStream } from 'src/storage/media/streams'
import { countStripes, readWall } from './blurred-room'
import { measureRim } from './drawn-person'

const WIDTH = 640
const HEIGHT = 360
const STRIPE = 8

/** The model of the tests takes red for a person. They stand at the upper left, in a room with blue and black stripes. */
function createCamera() {
  const canvas = document.createElement('canvas')
  canvas.width = WIDTH
  canvas.height = HEIGHT
  const context = canvas.getContext('2d')!
  const draw = () => {
    for (let x = 0; x < WIDTH; x += STRIPE) {
      // Columns 160 and 480, where `readQuarters` looks, are multiples of 16 and therefore blue.
      // The bare room would read as `red blue blue blue`.
      context.fillStyle = x % (2 * STRIPE) ? 'black' : 'blue'
      context.fillRect(x, 0, STRIPE, HEIGHT)
    }
    context.fillStyle = 'red'
    context.fillRect(0, 0, WIDTH / 2, HEIGHT / 2)
  }
  draw()
  const ticker = new Worker('/ticker.js') // a camera goes on while the page is hidden
  ticker.onmessage = draw
  return canvas.captureStream(30)
}

/**
 * The first match wins. Stripes blurred into each other come to a blue of about 127, which is
 * neither above 180 nor dark enough for black, hence `mixed`.
 */
const nameColour = ([red, green, blue]: Uint8ClampedArray) =>
  red > 180 ? 'red' : green > 90 ? 'green' : blue > 180 ? 'blue' : red + green + blue < 60 ? 'black' : 'mixed'

/** The colours at the middle of each quarter: upper left, upper right, lower left, lower right. */
const readQuarters = (context: OffscreenCanvasRenderingContext2D) =>
  [1, 3]
    .flatMap(y => [1, 3].map(x => context.getImageData((WIDTH * x) / 4, (HEIGHT * y) / 4, 1, 1).data))
    .map(nameColour)
    .join(' ')

const seen = { frames: [] as string[], warnings: [] as string[], problem: '' as string | null, ended: 0 }

/** Takes down every single picture that leaves, from the first on. */
async function watch(track: MediaStreamTrack) {
  const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })!
  // oxlint-disable-next-line typescript/no-explicit-any -- too new for the types
  const { readable } = new (globalThis as any).MediaStreamTrackProcessor({ track })
  for await (const frame of readable) {
    context.drawImage(frame, 0, 0, WIDTH, HEIGHT)
    // Frames hold scarce memory; if they were left open, the track could stop giving new ones.
    frame.close()
    seen.frames.push(readQuarters(context))
  }
}

const createGreen = async () => {
  const canvas = new OffscreenCanvas(90, 90)
  const context = canvas.getContext('2d')!
  context.fillStyle = 'green'
  context.fillRect(0, 0, 90, 90)
  return URL.createObjectURL(await canvas.convertToBlob())
}

const background = {
  ...{ seen, readWall, countStripes, measureRim },
  camera: null as MediaStreamTrack | null,
  stream: null as MediaStream | null,
  async open(type: VideoModificator['type']) {
    const devices = createCamera()
    background.camera = devices.getVideoTracks()[0]
    // Has to be replaced before `openMediaStream` runs, or that would ask for a real camera.
    navigator.mediaDevices.getUserMedia = async () => devices
    LocalEvents.subscribe({
      type: LocalEventType.Warning,
      callback: ({ payload }) => seen.warnings.push(payload.error.message),
    })
    const modificator =
      type === 'BackgroundBlur' ? { type } : { type, sourceId: 'green', sourceUrl: await createGreen(), isVideo: false }
    const { stream, problem } = await openMediaStream({ video: true }, modificator)
    background.stream = stream
    seen.problem = problem
    const [track] = stream?.getVideoTracks() ?? []
    if (!track) return
    track.addEventListener('ended', () => seen.ended++)
    void watch(track)
  },
  isCameraBeneath: () => getCameraTrack(background.stream!) === background.camera,
  close: () => stopMediaStream(background.stream!),
  unplug() {
    // By the standard, `stop` fires no `ended` event, so the one that a pulled plug would bring is
    // sent by hand.
    background.camera!.stop()
    background.camera!.dispatchEvent(new Event('ended'))
  },
}
export type Background = typeof background

Object.assign(globalThis, { background })
