import { BackgroundEffect } from 'src/storage/media/background/background-effect'
import { createGaussianKernel, resolveBlurParams } from 'src/storage/media/background/blur-kernel'

const WIDTH = 480
const HEIGHT = 270
/** The blur is drawn at a third of the size, so that one pixel of three tells all there is. */
const STEP = 3
const [COLUMNS, ROWS] = [WIDTH / STEP, HEIGHT / STEP]
const PICTURES = 132
/** What the letters cover. */
const TEXT = { left: 25, right: 135, top: 38, bottom: 52 }

type Rows = readonly Float64Array[]

const createPicture = () => new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d', { willReadFrequently: true })!

/** One colour of the middle of each pixel that the blur has drawn. */
function read(context: OffscreenCanvasRenderingContext2D): Rows {
  const { data } = context.getImageData(0, 0, WIDTH, HEIGHT)
  const at = (x: number, y: number) => data[((y * STEP + 1) * WIDTH + x * STEP + 1) * 4]
  return Array.from({ length: ROWS }, (_, y) => Float64Array.from({ length: COLUMNS }, (_, x) => at(x, y)))
}

const dot = (a: Float64Array, b: Float64Array) => a.reduce((sum, value, i) => sum + value * b[i], 0)
const turn = (rows: Rows): Rows => Array.from(rows[0], (_, x) => Float64Array.from(rows, row => row[x]))

/** How much of each pixel of a line would stand in each blurred one, if the blur took single points. */
function describeBlur(from: number, to: number): Rows {
  const { kernelRadius, blurSize, sigma } = resolveBlurParams(HEIGHT)
  const kernel = createGaussianKernel(kernelRadius, sigma)
  return Array.from({ length: to }, (_, i) => {
    const shares = new Float64Array(from + 1)
    for (let tap = -kernelRadius; tap <= kernelRadius; tap++) {
      const place = Math.min(Math.max(((i + 0.5 + tap * blurSize) * from) / to - 0.5, 0), from - 1)
      const first = Math.floor(place)
      shares[first] += kernel[Math.abs(tap)] * (first + 1 - place)
      shares[first + 1] += kernel[Math.abs(tap)] * (place - first)
    }
    return shares.subarray(0, from)
  })
}

/** Computes lines back from blurred ones, by least squares. */
function unblur(lines: Rows, length: number): Rows {
  const shares = describeBlur(length, lines[0].length)
  const sources = turn(shares)
  // Each row: the equations' factors, then what they come to for each line.
  const equations = shares.map((row, i) =>
    Float64Array.from([
      ...shares.map((other, j) => dot(row, other) + (i === j ? 1e-5 : 0)),
      ...lines.map(line => line[i]),
    ]),
  )
  equations.forEach((equation, i) => {
    const factor = equation[i]
    for (let column = i; column < equation.length; column++) equation[column] /= factor
    for (const other of equations) {
      const share = other[i]
      if (other !== equation)
        for (let column = i; column < other.length; column++) other[column] -= share * equation[column]
    }
  })
  const solved = turn(equations).slice(shares.length)
  return solved.map(line => Float64Array.from(sources, source => dot(source, line)))
}

/** Where it gets lighter and darker along the text. */
const findEdges = (rows: Rows) =>
  Float64Array.from(
    rows.slice(TEXT.top, TEXT.bottom).flatMap(row => {
      const text = row.slice(TEXT.left, TEXT.right)
      return Array.from(text.subarray(1), (value, i) => value - text[i])
    }),
  )

/** Gives a function that shows rooms in which nobody is. */
function createBlur() {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const effect = new BackgroundEffect(canvas, 'BackgroundBlur')
  const seen = createPicture()
  return (room: OffscreenCanvas) => {
    effect.setPicture(room)
    effect.render(null)
    seen.drawImage(canvas, 0, 0)
    return read(seen)
  }
}

/** A camera's picture is never quite the same. */
function createNoise() {
  const image = new ImageData(2 * WIDTH, 2 * HEIGHT)
  for (let i = 0; i < image.data.length; i++) image.data[i] = i % 4 === 3 ? 255 : Math.random() * 256
  const canvas = new OffscreenCanvas(2 * WIDTH, 2 * HEIGHT)
  canvas.getContext('2d')!.putImageData(image, 0, 0)
  return canvas
}

/** How well a name on the wall can be computed back from the mean of many blurred pictures: 1 is all of it, 0 nothing. */
export function readWall(): number {
  const room = createPicture()
  room.fillStyle = 'white'
  room.fillRect(0, 0, WIDTH, HEIGHT)
  room.fillStyle = 'black'
  room.font = 'bold 40px sans-serif'
  room.textAlign = 'center'
  room.textBaseline = 'middle'
  room.fillText('Dr. Anna Berg', WIDTH / 2, HEIGHT / 2, STEP * (TEXT.right - TEXT.left))

  const blur = createBlur()
  const [camera, noise] = [createPicture(), createNoise()]
  const mean = Array.from({ length: ROWS }, () => new Float64Array(COLUMNS))
  for (let i = 0; i < PICTURES; i++) {
    camera.globalAlpha = 1
    camera.drawImage(room.canvas, Math.random() - 0.5, Math.random() - 0.5)
    camera.globalAlpha = 0.08
    camera.drawImage(noise, -Math.random() * WIDTH, -Math.random() * HEIGHT)
    blur(camera.canvas).forEach((row, y) => row.forEach((value, x) => (mean[y][x] += value / PICTURES)))
  }
  const rows = turn(unblur(turn(mean), ROWS))
  const recovered = unblur(rows, WIDTH).map(row => row.filter((_, x) => x % STEP === 1))
  const [found, real] = [recovered, read(room)].map(findEdges)
  return dot(found, real) / Math.sqrt(dot(found, found) * dot(real, real))
}

/** How often it gets lighter again on the way from a bright line in a dark room. */
export function countStripes(): number {
  const room = createPicture()
  room.fillRect(0, 0, WIDTH, HEIGHT)
  room.fillStyle = 'white'
  room.fillRect(WIDTH / 2, 0, 4, HEIGHT)
  const [row] = createBlur()(room.canvas)
  const steps = Array.from(row.subarray(1), (value, x) => value - row[x]).filter(Boolean)
  return steps.filter((step, i) => step > 0 && steps[i - 1] < 0).length
}
