/*
 * Draws a small picture of one frame by letting Cornerstone decode it. The file is registered for
 * this one picture, loaded into the cache, drawn from there and removed again.
 */
import { cache, type Types } from '@cornerstonejs/core'
import { getLight, layOutPixels, type SlicePicture } from './draw-slice'
import { addFile, freeImages, getFrameId, loadImage, removeFiles } from './toolkit'

function draw(image: Types.IImage, box: number): SlicePicture {
  const { columns, rows, numberOfComponents: colours, slope, intercept, invert } = image
  const proportion = image.rowPixelSpacing / image.columnPixelSpacing
  const { width, height, places, pixels } = layOutPixels(columns, rows, box, proportion)
  const stored = image.getPixelData()
  if (image.color) {
    // `place` is the pixel in the stored image that picture pixel `i` shows. Stored pixels may
    // have a fourth value, so the step there is `colours`, but only three are copied.
    for (const [i, place] of places.entries()) {
      for (let colour = 0; colour < 3; colour++) pixels[i * 4 + colour] = stored[place * colours + colour]
    }
  } else {
    // Values that were scaled on loading must not get slope and intercept a second time.
    const isScaled = image.preScale?.scaled
    const values = places.map(place => (isScaled ? stored[place] : stored[place] * slope + intercept))
    const [center, imageWidth] = [image.windowCenter, image.windowWidth].map(Number)
    const toLight = getLight({ center, width: imageWidth }, invert, values)
    for (const [i, value] of values.entries()) pixels.fill(toLight(value), i * 4, i * 4 + 3)
  }
  return { width, height, pixels }
}

/** A small picture of an image that only Cornerstone can unpack. */
export async function drawPacked(file: Blob, frame: number, box: number): Promise<SlicePicture | null> {
  const imageId = getFrameId(addFile(file), frame)
  try {
    await loadImage(imageId, false)
    const image = cache.getImage(imageId)
    return image ? draw(image, box) : null
  } finally {
    // Runs after a failed load as well, and only once `draw` has finished with the cached image.
    freeImages([imageId])
    removeFiles([imageId])
  }
}
