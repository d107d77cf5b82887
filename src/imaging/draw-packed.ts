/*
 * Makes a small picture of one frame by letting the imaging toolkit unpack it. The file is
 * registered under an image id, loaded into the toolkit's cache, sampled at the chosen places, and
 * released again.
 */
import { cache, type Types } from '@cornerstonejs/core'
import { getLight, layOutPixels, type SlicePicture } from './draw-slice'
import { addFile, freeImages, getFrameId, loadImage, removeFiles } from './toolkit'

const first = (value: number | number[] | undefined) => (Array.isArray(value) ? value[0] : value)

function draw(image: Types.IImage, box: number): SlicePicture {
  const { columns, rows, numberOfComponents: colours, slope, intercept, invert: isInverted } = image
  const { width, height, places, pixels } = layOutPixels(columns, rows, box)
  const stored = image.getPixelData()
  if (image.color) {
    for (const [i, place] of places.entries()) {
      // Pixels may be stored with more than three components; only the first three are copied.
      for (let colour = 0; colour < 3; colour++) pixels[i * 4 + colour] = stored[place * colours + colour]
    }
  } else {
    const values = places.map(place => stored[place])
    // Prescaled values already include slope and intercept; applying them again would shift the
    // window.
    const scale = image.preScale?.scaled ? {} : { slope, intercept }
    const window = { center: first(image.windowCenter), width: first(image.windowWidth), isInverted, ...scale }
    const toLight = getLight(window, values)
    for (const [i, value] of values.entries()) pixels.fill(toLight(value), i * 4, i * 4 + 3)
  }
  return { width, height, pixels }
}

/** A small picture of an image that only the imaging toolkit can unpack. */
export async function drawPacked(file: Blob, frame: number, box: number): Promise<SlicePicture | null> {
  const imageId = getFrameId(addFile(file), frame)
  try {
    await loadImage(imageId, false)
    const image = cache.getImage(imageId)
    return image ? draw(image, box) : null
  } finally {
    // Runs after draw() has copied its samples, and also when loading fails.
    freeImages([imageId])
    removeFiles([imageId])
  }
}
