import { BaseStore } from 'src/core/base/base-store'
import type { VideoModificator } from 'src/core/media/video-modificator'
import { createDrawing } from '../canvas'
import { createImageElement } from '../pictures'
import type { ModifiedTrack } from '../streams'
import { getCoverScale, type Size } from './background-effect'
import { BackgroundPainter } from './background-painter'
import { FrameClock } from './frame-clock'

/** So long people may wait for the model before they are told why they don't see themselves. */
const PATIENCE_MS = 10_000
const USUAL_FRAMERATE = 30

async function playVideo(video: HTMLVideoElement, start: () => void): Promise<void> {
  video.muted = true
  video.playsInline = true
  video.disablePictureInPicture = true
  const isReady = new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error('A film can’t be played'))
    const timer = setTimeout(fail, PATIENCE_MS) // a camera may be open and give nothing
    video.onerror = fail
    video.onloadeddata = () => {
      clearTimeout(timer)
      resolve()
    }
  })
  start()
  video.play().catch(() => undefined) // the frames come all the same, or the film fails
  await isReady
}

function stopVideo(video: HTMLVideoElement) {
  video.onerror = null
  video.pause()
  video.srcObject = null
  video.removeAttribute('src')
  video.load()
}

/**
 * Shows what a camera sees with another background. Nothing of the camera goes out any other way: until the model knows
 * the person, and whenever it doesn't, the background covers all of the picture.
 */
export class BackgroundProcessor {
  readonly track: ModifiedTrack
  private readonly canvas = document.createElement('canvas')
  private readonly film = document.createElement('video')
  private readonly painter: BackgroundPainter
  private readonly clock: FrameClock
  private readonly patience: ReturnType<typeof setTimeout>
  private isOver = false
  /** Before its background is there, a picture would be black. */
  private isLoading = false

  /** The camera goes off with the last look at its picture, or at once when the effect can't be drawn. */
  static async open(camera: MediaStreamTrack, modificator: VideoModificator): Promise<BackgroundProcessor> {
    const video = document.createElement('video')
    try {
      await playVideo(video, () => (video.srcObject = new MediaStream([camera])))
      return new BackgroundProcessor(camera, video, modificator)
    } catch (error) {
      camera.stop()
      stopVideo(video)
      throw error
    }
  }

  private constructor(
    private readonly camera: MediaStreamTrack,
    private readonly video: HTMLVideoElement,
    modificator: VideoModificator,
  ) {
    this.canvas.width = video.videoWidth
    this.canvas.height = video.videoHeight
    this.painter = new BackgroundPainter(this.canvas, modificator.type, this.tellOfCover)
    const [track] = this.canvas.captureStream(0).getVideoTracks()
    this.track = Object.assign(track as CanvasCaptureMediaStreamTrack, { originalTrack: camera })
    this.clock = new FrameClock(video, 1000 / (camera.getSettings().frameRate || USUAL_FRAMERATE))
    this.patience = setTimeout(() => this.painter.isReady || this.tellOfCover(), PATIENCE_MS)
    // Both end by themselves; whoever watches the track has to hear of it.
    camera.addEventListener('ended', this.lose)
    this.canvas.addEventListener('webglcontextlost', this.lose)
    if (modificator.type === 'BackgroundReplace') {
      this.isLoading = true
      this.loadBackground(modificator)
        .catch(error => console.warn('A background is missing', error))
        .finally(() => (this.isLoading = false))
    }
    void this.run()
  }

  private readonly tellOfCover = () => {
    clearTimeout(this.patience)
    if (!this.isOver) BaseStore.emitWarning({ message: 'flash.warnings.background_covers_person' })
  }

  private async loadBackground({ sourceUrl, isVideo }: VideoModificator & { type: 'BackgroundReplace' }) {
    if (isVideo) {
      this.film.loop = true
      this.film.crossOrigin = 'anonymous'
      await playVideo(this.film, () => (this.film.src = sourceUrl))
      if (!this.isOver) this.painter.effect.setFilm(this.film)
      return
    }
    const picture = await createImageElement(sourceUrl)
    if (!this.isOver) this.painter.effect.setBackground(fitPicture(picture, this.canvas))
  }

  /** One picture after the other: those that come meanwhile are left out, so that it never lags behind. */
  private async run() {
    while (!this.isOver) {
      await this.clock.next()
      if (this.track.readyState === 'ended') return this.stop()
      if (this.isLoading) continue
      try {
        if (await this.painter.paint(this.video)) this.track.requestFrame()
      } catch (error) {
        console.info('A picture of the camera was left out', error)
      }
    }
  }

  private readonly lose = () => {
    if (this.isOver) return
    this.stop()
    this.track.dispatchEvent(new Event('ended'))
  }

  private stop() {
    this.isOver = true
    clearTimeout(this.patience)
    this.camera.stop()
    this.track.stop()
    this.clock.stop()
    this.painter.dispose()
    for (const video of [this.film, this.video]) stopVideo(video)
    this.canvas.width = this.canvas.height = 0
  }
}

/** Cuts evenly what hangs over. */
function fitPicture(picture: HTMLImageElement, { width, height }: Size): HTMLCanvasElement {
  const { canvas, context } = createDrawing(width, height)!
  const [x, y] = getCoverScale({ width: picture.naturalWidth, height: picture.naturalHeight }, { width, height })
  context.drawImage(picture, (width * (1 - x)) / 2, (height * (1 - y)) / 2, width * x, height * y)
  return canvas
}
