/** The largest size of the same proportions inside the box, in whole pixels; a small picture grows to it. */
export function fitSize(width: number, height: number, maxWidth: number, maxHeight: number) {
  const scale = Math.min(maxWidth / width, maxHeight / height)
  return { width: Math.trunc(width * scale), height: Math.trunc(height * scale) }
}

export function scaleToMegapixels(width: number, height: number, megapixels: number) {
  const factor = Math.sqrt((megapixels * 1_000_000) / (width * height))
  return { width: Math.round(width * factor), height: Math.round(height * factor) }
}

/** Every graphics processor takes this many pixels in a row. */
const LONGEST_SIDE = 4096

/** The size at which a graphics processor shows a picture; a small one keeps its own. */
export function fitGraphics(width: number, height: number, megapixels: number) {
  const factor = Math.min(
    1,
    Math.sqrt((megapixels * 1_000_000) / (width * height)),
    LONGEST_SIDE / Math.max(width, height),
  )
  return { width: Math.ceil(width * factor), height: Math.ceil(height * factor) }
}
