import type { VideoModificator } from 'src/core/media/video-modificator'
import { SEGMENTATION_HEIGHT, SEGMENTATION_WIDTH } from 'src/workers/segmentation/messages'
import { BLUR_DOWNSCALE, resolveBlurParams } from './blur-kernel'
import { BILATERAL_FILTER, COPY, createAverage, createBlur, EMA_MASK, MIX, NORMALIZE_MASK } from './effect-programs'
import { GlBoard, type Sheet } from './gl-board'

/** Side of the sheets on which the mask is smoothed. */
const MASK_WORK_SIZE = 256
const EMA_TIME_CONSTANT_MS = 180

export type Size = { width: number; height: number }

/** How far a film has to be stretched so that it covers a picture of another shape. */
export function getCoverScale(film: Size, picture: Size): [x: number, y: number] {
  const ratio = film.width / film.height / (picture.width / picture.height)
  return ratio > 1 ? [ratio, 1] : [1, 1 / ratio]
}

type Mask = { bytes: Uint8Array; timestampMs: number }

/** Draws a person before another background. */
export class BackgroundEffect {
  private readonly board: GlBoard
  private readonly size: Size
  private readonly picture: WebGLTexture
  private readonly rawMask: WebGLTexture
  private readonly draw
  /** The mask of no person: all is background. */
  private readonly empty: Sheet
  private readonly smoothed: readonly [Sheet, Sheet]
  /** The last two masks take turns. */
  private readonly masks: readonly [Sheet, Sheet]
  private last: { mask: Sheet; timestampMs: number } | null = null
  private readonly background: Sheet
  private drawnBackground: WebGLTexture
  private film: { video: HTMLVideoElement; texture: WebGLTexture } | null = null
  private readonly blur: ((picture: WebGLTexture) => WebGLTexture) | null

  constructor(canvas: HTMLCanvasElement, type: VideoModificator['type']) {
    const board = new GlBoard(canvas)
    const { width, height } = canvas
    this.board = board
    this.size = { width, height }
    this.picture = board.createPicture()
    this.rawMask = board.createTexture(SEGMENTATION_WIDTH, SEGMENTATION_HEIGHT, board.gl.R8)
    const createMask = () => board.createSheet(MASK_WORK_SIZE, MASK_WORK_SIZE)
    this.smoothed = [createMask(), createMask()]
    this.masks = [createMask(), createMask()]
    this.empty = board.createSheet(1, 1)
    board.fill(this.empty, 1)
    this.background = board.createSheet(width, height)
    this.drawnBackground = this.background.texture
    this.draw = {
      normalize: board.createEffect('NormalizeMaskProgram', NORMALIZE_MASK),
      filter: board.createEffect('BilateralFilter', BILATERAL_FILTER),
      calm: board.createEffect('EmaMask', EMA_MASK),
      cover: board.createEffect('Cover', COPY),
      mix: board.createEffect('Mix', MIX),
    }
    this.blur = type === 'BackgroundBlur' ? this.createBlur() : null
  }

  private createBlur() {
    const { width, height } = this.size
    const params = resolveBlurParams(height)
    const reduce = (side: number, scale: number) => Math.max(1, Math.round(side / scale))
    const [u_resolution, sampled] = [BLUR_DOWNSCALE, BLUR_DOWNSCALE * params.blurSize].map(
      scale => [reduce(width, scale), reduce(height, scale)] as const,
    )
    // The blur takes single points, and what they are could be computed back: each has to be the mean of all around it.
    const average = this.board.createSheet(...sampled)
    const first = this.board.createSheet(u_resolution[0], sampled[1])
    const second = this.board.createSheet(...u_resolution)
    const drawAverage = this.board.createEffect('Average', createAverage(params))
    const draw = this.board.createEffect('Blur', createBlur(params))
    return (picture: WebGLTexture) => {
      drawAverage({ u_texture: picture, u_resolution: sampled }, { on: average })
      draw({ u_texture: average.texture, u_resolution, u_direction: [1, 0] }, { on: first })
      draw({ u_texture: first.texture, u_resolution, u_direction: [0, 1] }, { on: second })
      return second.texture
    }
  }

  /** Of the size of the canvas. */
  setBackground(picture: HTMLCanvasElement) {
    this.board.upload(this.background.texture, picture)
  }

  setFilm(video: HTMLVideoElement) {
    this.film = { video, texture: this.board.createPicture() }
  }

  /** Begins with what needs no mask: the model is looking for the person meanwhile. */
  setPicture(picture: TexImageSource) {
    this.board.upload(this.picture, picture)
    this.drawnBackground = this.drawBackground()
    this.board.begin()
  }

  /** Without a mask the person can't be told from the room: all of it is covered. */
  render(mask: Mask | null) {
    const room = mask ? this.smooth(mask) : this.empty
    if (!mask) this.last = null
    this.draw.mix({
      u_background: this.drawnBackground,
      u_foreground: this.picture,
      u_mask: room.texture,
    })
  }

  dispose() {
    this.board.dispose()
  }

  private smooth({ bytes, timestampMs }: Mask): Sheet {
    const { draw, last } = this
    const [first, second] = this.smoothed
    this.board.uploadBytes(this.rawMask, SEGMENTATION_WIDTH, SEGMENTATION_HEIGHT, bytes)
    draw.normalize({ u_mask: this.rawMask }, { on: first })
    // By the size of the whole picture its samples lie close together: a light smoothing.
    draw.filter({ u_mask: first.texture, u_texSize: [this.size.width, this.size.height] }, { on: second })
    const on = this.masks[last?.mask === this.masks[0] ? 1 : 0]
    draw.calm(
      {
        u_current: second.texture,
        u_prev: (last?.mask ?? second).texture,
        u_alphaBase: last ? 1 - Math.exp((last.timestampMs - timestampMs) / EMA_TIME_CONSTANT_MS) : 1,
        u_texSize: [MASK_WORK_SIZE, MASK_WORK_SIZE],
      },
      { on },
    )
    this.last = { mask: on, timestampMs }
    return on
  }

  private drawBackground(): WebGLTexture {
    if (this.blur) return this.blur(this.picture)
    const { film, background, size } = this
    if (film && film.video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) {
      const { videoWidth: width, videoHeight: height } = film.video
      this.board.upload(film.texture, film.video)
      this.draw.cover({ u_texture: film.texture }, { on: background, scale: getCoverScale({ width, height }, size) })
    }
    return background.texture
  }
}
