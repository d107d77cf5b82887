/** Without the fourth value of each pixel, which tells how much of the ground can be seen. */
export function toRgb(pixels: Uint8ClampedArray): Uint8Array<ArrayBuffer> {
  const rgb = new Uint8Array((pixels.length / 4) * 3)
  for (let from = 0, to = 0; from < pixels.length; from += 4, to += 3) {
    rgb[to] = pixels[from]
    rgb[to + 1] = pixels[from + 1]
    rgb[to + 2] = pixels[from + 2]
  }
  return rgb
}
