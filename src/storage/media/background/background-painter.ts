import type { VideoModificator } from 'src/core/media/video-modificator'
import { BackgroundEffect } from './background-effect'
import { SegmenterClient } from './segmenter-client'

/** Paints one picture after the other with another background. */
export class BackgroundPainter {
  readonly effect: BackgroundEffect
  private readonly segmenter: SegmenterClient
  private isOver = false

  /** `onFail`: from now on the background covers everything. */
  constructor(canvas: HTMLCanvasElement, type: VideoModificator['type'], onFail: () => void) {
    this.effect = new BackgroundEffect(canvas, type)
    this.segmenter = new SegmenterClient(onFail)
  }

  /** It knows the person. */
  get isReady() {
    return this.segmenter.isReady
  }

  /** False: nothing was painted, for it has ended meanwhile. */
  async paint(video: HTMLVideoElement): Promise<boolean> {
    const timestampMs = performance.now()
    const picture = await createImageBitmap(video)
    try {
      const search = this.isReady ? this.segmenter.findPerson(picture, timestampMs).catch(() => null) : null
      this.effect.setPicture(picture)
      const bytes = await search
      if (this.isOver) return false
      this.effect.render(bytes && { bytes, timestampMs })
      return true
    } finally {
      picture.close()
    }
  }

  dispose() {
    this.isOver = true
    this.segmenter.dispose()
    this.effect.dispose()
  }
}
