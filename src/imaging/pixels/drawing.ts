import { RenderingEngine, type StackViewport } from '@cornerstonejs/core'
import { Environment } from 'src/core/environment'

/** What Cornerstone does by itself when the browser asks for its next picture. */
type Drawing = {
  _renderFlaggedViewports(): void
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

/** At once: Cornerstone would wait for the browser's next picture, and the image would stand in the one after it. */
export function drawNow(engine: RenderingEngine, viewport: StackViewport) {
  viewport.render()
  getDrawing(engine)._renderFlaggedViewports()
}

const PROGRAMS = /swiftshader|llvmpipe|softpipe|software|basic render/i

/** Whether the device's processor does the work of a graphics processor, as in many rented and remote computers. */
function isProgram(gl: WebGL2RenderingContext): boolean {
  const info = Environment.isFirefox ? null : gl.getExtension('WEBGL_debug_renderer_info') // Firefox says it without
  return PROGRAMS.test(String(gl.getParameter(info?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER)))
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

/** To clear the room for each picture anew would take as long as to fill it. */
let room: WeakRef<ImageData> | undefined

function copyPixels(gl: WebGL2RenderingContext, canvas: HTMLCanvasElement) {
  const { width, height } = canvas
  const kept = room?.deref()
  const image = kept?.width === width && kept.height === height ? kept : new ImageData(width, height)
  if (image !== kept) room = new WeakRef(image)
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, image.data)
  turnRows(new Uint32Array(image.data.buffer), width)
  canvas.getContext('2d')!.putImageData(image, 0, 0)
}

/** Without a graphics processor, the browser takes twice as long as needed to bring onto the page what was drawn. */
export function copyFaster(engine: RenderingEngine) {
  const drawing = getDrawing(engine)
  const copy = drawing._copyToOnscreenCanvas
  const nothing = Object.assign(document.createElement('canvas'), { width: 1, height: 1 })
  const programs = new WeakMap<HTMLCanvasElement, WebGL2RenderingContext | null>()
  drawing._copyToOnscreenCanvas = (viewport, drawn) => {
    let gl = programs.get(drawn)
    if (gl === undefined) {
      gl = drawn.getContext('webgl2')
      if (gl && !isProgram(gl)) gl = null
      programs.set(drawn, gl)
    }
    const detail = copy.call(drawing, viewport, gl ? nothing : drawn) // gives the page's canvas its size, too
    if (gl) copyPixels(gl, viewport.canvas)
    return detail
  }
}
