/** The largest size of the same proportions inside the box, in whole pixels; a small picture grows to it. */
export function fitSize(width: number, height: number, maxWidth: number, maxHeight: number) {
  const scale = Math.min(maxWidth / width, maxHeight / height)
  return { width: Math.trunc(width * scale), height: Math.trunc(height * scale) }
}

export function scaleToMegapixels(width: number, height: number, megapixels: number) {
  const factor = Math.sqrt((megapixels * 1_000_000) / (width * height))
  return { width: Math.round(width * factor), height: Math.round(height * factor) }
}
