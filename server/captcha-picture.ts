/**
 * Draws a grey mountain landscape as SVG text from a seed and an angle. Shapes are laid out
 * upright in a square of 216 units, their points are turned about its centre, and a disc cuts off
 * what sticks out. Sun, ridges, shore, pines and ripples take their numbers from one generator in
 * turn, so the same seed and angle give the same picture again, while an added or moved call
 * changes all that is drawn from it afterwards.
 */
const SIZE = 216
const CENTER = SIZE / 2
const SKY_BANDS = 14

type Point = [x: number, y: number]

function createRandom(seed: number) {
  let state = seed
  return (from: number, to: number) => {
    // Cut to 32 bits at every call, so the sum can't grow past what the bit operations below work
    // with.
    state = (state + 0x6d2b79f5) | 0
    let value = Math.imul(state ^ (state >>> 15), 1 | state)
    value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value
    // The unsigned value divided by 2 ** 32 lies from 0 up to, but not including, 1. With 0.75, a
    // call for -12 to 12 gives 6.
    return from + (((value ^ (value >>> 14)) >>> 0) / 2 ** 32) * (to - from)
  }
}

/** A line of summits: halves every stretch again and again and shifts the new point, less each time. */
function createRidge(random: (from: number, to: number) => number, height: number, roughness: number): Point[] {
  let points: Point[] = [
    [0, height + random(-12, 12)],
    [SIZE, height + random(-12, 12)],
  ]
  // A roughness of 26 gives shifts of about 26, 13.5, 7, 3.7 and 1.9: five rounds, which make 33
  // points out of 2. The factor must stay below 1, or the loop never ends.
  for (let shift = roughness; shift > 1; shift *= 0.52)
    points = points.flatMap((point, i): Point[] => {
      const next = points[i + 1]
      // The last point has no stretch after it, but must be kept for the next round.
      if (!next) return [point]
      return [point, [(point[0] + next[0]) / 2, (point[1] + next[1]) / 2 + random(-shift, shift)]]
    })
  return points
}

const createPine = (x: number, foot: number, height: number): Point[] => {
  const layers = [0.3, 0.55, 0.8, 1]
  const side = layers.flatMap((part, i): Point[] => [
    [height * 0.2 * part, -height * (1 - part)],
    [height * 0.2 * part * 0.45, -height * (1 - part) - (i < 3 ? 1 : 0)],
  ])
  const right = side.map(([dx, dy]): Point => [x + dx, foot + dy])
  // Reversed, so that the outline goes from the tip down the right side and up the left one.
  // Otherwise its edges would cross.
  const left = side.map(([dx, dy]): Point => [x - dx, foot + dy]).toReversed()
  return [[x, foot - height], ...right, ...left]
}

/** Mountains under a low sun, turned clockwise. The corners are turned one by one, so the angle stands nowhere. */
export function drawCaptcha(seed: number, degrees: number): string {
  const random = createRandom(seed)
  const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)]
  // As y grows downwards, positive degrees turn clockwise: at 90, the top centre (108, 0) lands at
  // (216, 108) on the right edge.
  const turn = ([x, y]: Point) => {
    const [dx, dy] = [x - CENTER, y - CENTER]
    return [CENTER + dx * cos - dy * sin, CENTER + dx * sin + dy * cos].map(value => value.toFixed(1))
  }
  const polygon = (points: Point[], lightness: number) =>
    `<path fill="hsl(0 0% ${lightness.toFixed(0)}%)" d="M${points.map(point => turn(point).join(' ')).join('L')}Z"/>`
  const ground = (ridge: Point[]): Point[] => [...ridge, [SIZE, SIZE], [0, SIZE]]

  const strip = (top: number, height: number, lightness: number, left = 0, right = SIZE) => {
    const corners: Point[] = [
      [left, top],
      [right, top],
      [right, top + height],
      [left, top + height],
    ]
    return polygon(corners, lightness)
  }

  // Each band reaches far below the next one's top, so no gap shows between them. They start 11.6
  // units apart and lighten from 60 to 91 percent.
  const sky = Array.from({ length: SKY_BANDS }, (_, i) => strip((i * CENTER * 1.5) / SKY_BANDS, SIZE, 60 + i * 2.4))
  // A circle looks the same at any angle, so turning its centre is enough.
  const [sunX, sunY] = turn([random(62, 154), random(44, 66)])
  const sun = [
    [34, 0.14],
    [24, 0.2],
    [13, 1],
  ].map(([radius, opacity]) => `<circle cx="${sunX}" cy="${sunY}" r="${radius}" fill="#fff" opacity="${opacity}"/>`)

  // Painted from back to front, each range lower and darker than the one before.
  const ridges = [
    { height: 100, roughness: 26, lightness: 72 },
    { height: 122, roughness: 22, lightness: 56 },
    { height: 144, roughness: 16, lightness: 40 },
  ].map(({ height, roughness, lightness }) => polygon(ground(createRidge(random, height, roughness)), lightness))
  // The water is level: one step of the slider too few or too many shows.
  const shore = random(138, 152)
  // The feet stand 2 units below the shore, where the water painted later covers them.
  const pines = Array.from({ length: 7 }, () => polygon(createPine(random(24, 192), shore + 2, random(26, 52)), 16))
  const ripples = Array.from({ length: 5 }, (_, i) => {
    const left = random(20, 130)
    return strip(shore + 18 + i * 10, 2, 62, left, left + random(30, 70))
  })
  const lake = [strip(shore, SIZE, 82), strip(shore, 8, 13), ...ripples]

  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="0 0 ${SIZE} ${SIZE}">
<clipPath id="disc"><circle cx="${CENTER}" cy="${CENTER}" r="${CENTER}"/></clipPath>
<g clip-path="url(#disc)">${[...sky, ...sun, ...ridges, ...pines, ...lake].join('')}</g></svg>`
}
