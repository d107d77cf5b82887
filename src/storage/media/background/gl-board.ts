import type { EffectProgram } from './effect-programs'

/** A picture in the graphics processor that can be drawn on. Its top row comes first. */
export type Sheet = { framebuffer: WebGLFramebuffer; texture: WebGLTexture; width: number; height: number }

type Uniform = number | readonly [x: number, y: number] | WebGLTexture
type Draw = { on?: Sheet; scale?: readonly [x: number, y: number] }

/** A rectangle over the whole picture. Only what goes onto the canvas is turned upright. */
const VERTEX = `#version 300 es
uniform vec2 u_scale;
uniform bool u_isUpright;
out vec2 place;
void main() {
  vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
  place = vec2(corner.x, u_isUpright ? 1.0 - corner.y : corner.y);
  gl_Position = vec4((corner * 2.0 - 1.0) * u_scale, 0.0, 1.0);
}`

const fragment = ({ uniforms, code }: EffectProgram) => `#version 300 es
precision highp float;
in vec2 place;
out vec4 colour;
${uniforms}
void main() {${code}
}`

/** Draws effects on a canvas and on sheets beside it. */
export class GlBoard {
  readonly gl: WebGL2RenderingContext

  constructor(readonly canvas: HTMLCanvasElement) {
    // Without transparency: what a background has not covered yet is black, never the page behind.
    const gl = canvas.getContext('webgl2', { alpha: false, antialias: false, depth: false })
    if (!gl) throw new Error('This browser draws no effects')
    this.gl = gl
  }

  /** It takes the size of what is uploaded into it. */
  createPicture(): WebGLTexture {
    const { gl } = this
    const texture = gl.createTexture()
    gl.bindTexture(gl.TEXTURE_2D, texture)
    for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, side, gl.CLAMP_TO_EDGE)
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) {
      gl.texParameteri(gl.TEXTURE_2D, filter, gl.LINEAR)
    }
    return texture
  }

  createTexture(width: number, height: number, format: number): WebGLTexture {
    const texture = this.createPicture()
    this.gl.texStorage2D(this.gl.TEXTURE_2D, 1, format, width, height)
    return texture
  }

  createSheet(width: number, height: number): Sheet {
    const { gl } = this
    const texture = this.createPicture()
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null)
    const framebuffer = gl.createFramebuffer()
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer)
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0)
    return { framebuffer, texture, width, height }
  }

  upload(texture: WebGLTexture, source: TexImageSource) {
    const { gl } = this
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, source)
  }

  uploadBytes(texture: WebGLTexture, width: number, height: number, bytes: Uint8Array) {
    const { gl } = this
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, width, height, gl.RED, gl.UNSIGNED_BYTE, bytes)
  }

  fill({ framebuffer }: Sheet, red: number) {
    const { gl } = this
    gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer)
    gl.clearColor(red, 0, 0, 1)
    gl.clear(gl.COLOR_BUFFER_BIT)
  }

  /** Gives a function that draws the effect: on a sheet, or on the canvas. */
  createEffect(name: string, effect: EffectProgram) {
    const { gl } = this
    const program = gl.createProgram()
    for (const [type, source] of [
      [gl.VERTEX_SHADER, VERTEX],
      [gl.FRAGMENT_SHADER, fragment(effect)],
    ] as const) {
      const shader = gl.createShader(type)!
      gl.shaderSource(shader, source)
      gl.compileShader(shader)
      gl.attachShader(program, shader)
      gl.deleteShader(shader) // goes with the program
    }
    gl.linkProgram(program)
    if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost()) {
      throw new Error(`${name}: ${gl.getProgramInfoLog(program)}`)
    }
    const places = new Map<string, WebGLUniformLocation | null>()
    const find = (uniform: string) => {
      if (!places.has(uniform)) places.set(uniform, gl.getUniformLocation(program, uniform))
      return places.get(uniform)!
    }

    return (uniforms: Readonly<Record<string, Uniform>>, { on, scale = [1, 1] }: Draw = {}) => {
      gl.useProgram(program)
      gl.bindFramebuffer(gl.FRAMEBUFFER, on?.framebuffer ?? null)
      gl.viewport(0, 0, on?.width ?? gl.drawingBufferWidth, on?.height ?? gl.drawingBufferHeight)
      gl.uniform2f(find('u_scale'), ...scale)
      gl.uniform1i(find('u_isUpright'), on ? 0 : 1)
      let unit = 0
      for (const [uniform, value] of Object.entries(uniforms)) {
        if (typeof value === 'number') gl.uniform1f(find(uniform), value)
        else if (Array.isArray(value)) gl.uniform2f(find(uniform), value[0], value[1])
        else {
          gl.activeTexture(gl.TEXTURE0 + unit)
          gl.bindTexture(gl.TEXTURE_2D, value as WebGLTexture)
          gl.uniform1i(find(uniform), unit++)
        }
      }
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
    }
  }

  /** Has everything drawn that was asked for. Without the fence, a flush may wait until something else is drawn on. */
  begin() {
    const { gl } = this
    const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
    gl.flush()
    gl.deleteSync(fence)
  }

  /** Gives everything back: browsers allow few of these at a time. */
  dispose() {
    this.gl.getExtension('WEBGL_lose_context')?.loseContext()
  }
}
