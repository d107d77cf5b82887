import {
  Enums,
  eventTarget,
  getRenderingCapabilities,
  RenderingEngine,
  type StackViewport,
  type Types,
} from '@cornerstonejs/core'
import { drawGrey, type GreyImage } from './grey-picture'
import { findOnPage } from './places'

/** What vtk.js has built for a graphics processor, and whether that was set up. */
type Built = {
  getCanvas(): HTMLCanvasElement
  releaseGraphicsResources(): void
  prepareNodes(): void
  removeUnusedNodes(): void
  setInitialized(value: boolean): void
}
type Context = { getOpenGLRenderWindow(): Built }
/** What Cornerstone does by itself when the browser asks for its next picture. */
type Drawing = {
  contextPool: { getContextByIndex(index: number): { context: Context } }
  _renderFlaggedViewports(): void
  _renderViewportWithContext(viewport: StackViewport, context: Context, container: unknown): object | undefined
  _copyToOnscreenCanvas(viewport: StackViewport, drawn: HTMLCanvasElement): object
}

/**
 * The only edges in its pictures are those of the images, which lie along the pixels: to smoothen them takes
 * a fifth of the time without a graphics processor. Cornerstone can’t be told, and makes its drawing contexts at once.
 */
export function createEngine(): RenderingEngine {
  const { prototype } = HTMLCanvasElement
  const getContext = prototype.getContext as (type: string, options?: object) => RenderingContext | null
  const getPlain = function (this: HTMLCanvasElement, type: string, options?: object) {
    return getContext.call(this, type, { ...options, antialias: false })
  }
  Object.assign(prototype, { getContext: getPlain })
  try {
    return new RenderingEngine(crypto.randomUUID())
  } finally {
    Object.assign(prototype, { getContext })
  }
}

const getDrawing = (engine: RenderingEngine) => (engine as unknown as { _implementation: Drawing })._implementation

/**
 * A graphics processor may forget everything, as while a computer sleeps or a phone shows another app. vtk.js would go on with
 * what is gone, and every image would stay black.
 */
export function drawAfterLoss(engine: RenderingEngine) {
  const begin = ({ detail }: CustomEvent<{ contextIndex: number }>) => {
    const built = getDrawing(engine).contextPool.getContextByIndex(detail.contextIndex).context.getOpenGLRenderWindow()
    built.releaseGraphicsResources()
    built.prepareNodes() // from here on nobody uses any of it
    built.removeUnusedNodes()
    built.setInitialized(false)
    // While it keeps its size, browsers copy nothing of what is drawn from now on.
    const canvas = built.getCanvas()
    canvas.width++
    canvas.width--
    engine.render()
  }
  eventTarget.addEventListener(Enums.Events.WEBGL_CONTEXT_RESTORED, begin as EventListener)
}

/** What waits for the browser's next picture. As long as something does, Cornerstone fits no image to another size. */
export const drawDue = (engine: RenderingEngine) => getDrawing(engine)._renderFlaggedViewports()

/** At once: Cornerstone would wait for the browser's next picture, and the image would stand in the one after it. */
export function drawNow(engine: RenderingEngine, viewport: StackViewport) {
  viewport.render()
  drawDue(engine)
}

/** Upside down, as the graphics processor counts its rows from below. */
export function turnRows(pixels: Uint32Array, width: number) {
  const row = new Uint32Array(width)
  for (let top = 0, bottom = pixels.length - width; top < bottom; top += width, bottom -= width) {
    row.set(pixels.subarray(top, top + width))
    pixels.copyWithin(top, bottom, bottom + width)
    pixels.set(row, bottom)
  }
}

/** For one picture after the other: new memory takes longer to be there than a picture to be drawn in it. */
let room = new ArrayBuffer(0)

function provideRoom({ width, height }: HTMLCanvasElement): ImageData {
  const size = width * height * 4
  if (room.byteLength < size) room = new ArrayBuffer(size)
  return new ImageData(new Uint8ClampedArray(room, 0, size), width, height)
}

function copyPixels(gl: WebGL2RenderingContext, canvas: HTMLCanvasElement) {
  const image = provideRoom(canvas)
  const { data, width, height } = image
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, data)
  turnRows(new Uint32Array(data.buffer, 0, width * height), width)
  canvas.getContext('2d')!.putImageData(image, 0, 0)
}

/** Null for what isn't just one value for each pixel between black and white. */
function readGrey(viewport: StackViewport): GreyImage | null {
  const { voiRange: range, VOILUTFunction: curve, colormap, invert } = viewport.getProperties()
  const isPlain = curve !== Enums.VOILUTFunctionType.SAMPLED_SIGMOID && !colormap
  if (!range || !isPlain) return null
  const { dimensions, imageData } = viewport.getImageData() as Types.IImageData
  const scalars = imageData.getPointData().getScalars()
  if (scalars.getNumberOfComponents() !== 1) return null
  const [columns, rows] = dimensions
  return { values: scalars.getData() as GreyImage['values'], columns, rows, range, isInverted: Boolean(invert) }
}

/**
 * In place of a graphics processor, as in many rented and remote computers, a program does its work. Grey images are drawn
 * here in a fraction of its time; what it has drawn itself comes onto the page in half the time that the browser takes.
 * They are also drawn here while a graphics processor is lost, which may be for good.
 */
export function drawWithoutProcessor(engine: RenderingEngine) {
  const { softwareRasterizer, webgl2 } = getRenderingCapabilities()
  if (!webgl2) return
  const drawing = getDrawing(engine)
  const { _renderViewportWithContext: draw, _copyToOnscreenCanvas: copy } = drawing
  const nothing = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
  /** Gives the page's canvas its size, too. */
  const copyNothing = (viewport: StackViewport) => copy.call(drawing, viewport, nothing)

  if (softwareRasterizer) {
    drawing._copyToOnscreenCanvas = (viewport, drawn) => {
      const detail = copyNothing(viewport)
      copyPixels(drawn.getContext('webgl2')!, viewport.canvas)
      return detail
    }
  }
  drawing._renderViewportWithContext = (viewport, context, container) => {
    const { canvas } = viewport
    const isLost = context.getOpenGLRenderWindow().getCanvas().getContext('webgl2')!.isContextLost()
    const isThere = canvas.clientWidth && canvas.clientHeight && viewport.getImageData()
    const image = isThere && (softwareRasterizer || isLost) ? readGrey(viewport) : null
    if (!image && !isLost) return draw.call(drawing, viewport, context, container)
    if (!isThere) return undefined
    const detail = copyNothing(viewport)
    const picture = provideRoom(canvas)
    const onScreen = new DOMMatrix([devicePixelRatio, 0, 0, devicePixelRatio, 0, 0]).multiply(findOnPage(viewport))
    const isDrawn = image && drawGrey(picture, image, onScreen)
    if (!isDrawn && !isLost) return draw.call(drawing, viewport, context, container)
    if (!isDrawn) picture.data.fill(0) // rather nothing than the image before
    canvas.getContext('2d')!.putImageData(picture, 0, 0)
    return detail
  }
}
