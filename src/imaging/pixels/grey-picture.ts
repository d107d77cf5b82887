import type { Types } from '@cornerstonejs/core'

/** What is drawn of an image that has one value for each pixel, in rows. */
export type GreyImage = {
  values: Types.PixelDataTypedArray
  columns: number
  rows: number
  /** From black to white. */
  range: Types.VOIRange
  isInverted: boolean
}
/** From the image to the picture: a whole pixel of the image reaches from 0 to 1. */
export type Placing = Readonly<Record<'a' | 'b' | 'c' | 'd' | 'e' | 'f', number>>

/** Pixels of the picture whose image goes on by `step` for each. `stride`: from one value to the next in this direction. */
function lieAlong(length: number, start: number, step: number, count: number, stride: number) {
  const [before, after, share] = [new Int32Array(length), new Int32Array(length), new Float32Array(length)]
  let [first, end] = [length, 0]
  for (let i = 0; i < length; i++) {
    const at = (i + 0.5 - start) / step
    if (at < 0 || at >= count) continue
    first = Math.min(first, i)
    end = i + 1
    const middle = Math.min(Math.max(at - 0.5, 0), count - 1)
    const value = Math.floor(middle)
    before[i] = value * stride
    after[i] = Math.min(value + 1, count - 1) * stride
    share[i] = middle - value
  }
  return { first, end, before, after, share }
}

/** By itself: browsers make a short function fast sooner than a long loop. */
function drawLine(
  line: Uint32Array,
  { first, end, before, after, share }: ReturnType<typeof lieAlong>,
  values: Types.PixelDataTypedArray,
  above: number,
  below: number,
  way: number,
  scale: number,
  base: number,
) {
  for (let i = first; i < end; i++) {
    const [left, right] = [before[i], after[i]]
    const upper = values[above + left] + (values[above + right] - values[above + left]) * share[i]
    const lower = values[below + left] + (values[below + right] - values[below + left]) * share[i]
    const light = (upper + (lower - upper) * way) * scale + base
    line[i] = 0xff000000 | ((Math.min(Math.max(light, 0), 255) | 0) * 0x010101)
  }
}

/**
 * Draws an image on black, smoothly between its values, as a graphics processor would do. False if it lies askew: then
 * nothing is drawn.
 */
export function drawGrey(
  { data, width, height }: Pick<ImageData, 'data' | 'width' | 'height'>,
  { values, columns, rows, range, isInverted }: GreyImage,
  { a, b, c, d, e, f }: Placing,
): boolean {
  const isLying = Math.abs(a) < Math.abs(b)
  const [across, down] = isLying ? [c, b] : [a, d]
  const aslant = isLying ? [a, d] : [b, c]
  if (aslant.some(step => Math.abs(step) > Math.abs(across) / 1e4)) return false
  const [toRight, downwards] = [[columns, 1] as const, [rows, columns] as const]
  const x = lieAlong(width, e, across, ...(isLying ? downwards : toRight))
  const y = lieAlong(height, f, down, ...(isLying ? toRight : downwards))

  const scale = (isInverted ? -255 : 255) / (range.upper - range.lower || 1)
  const base = (isInverted ? 255 : 0) - range.lower * scale + 0.5
  const pixels = new Uint32Array(data.buffer, 0, width * height).fill(0xff000000)
  for (let line = y.first; line < y.end; line++) {
    const start = line * width
    drawLine(
      pixels.subarray(start, start + width),
      x,
      values,
      y.before[line],
      y.after[line],
      y.share[line],
      scale,
      base,
    )
  }
  return true
}
