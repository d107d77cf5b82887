import { type Types, utilities } from '@cornerstonejs/core'
import type { DataSet } from 'dicom-parser'
import { findPadding, findValueReader, isMisread } from './grey-values'
import { readWindow } from './windows'

type Pixels = Types.PixelDataTypedArray
type Image = Types.IImage & { imageFrame: { pixelData: Pixels; bitsStored: number; photometricInterpretation: string } }

function setPixels(image: Image, scalarData: Pixels) {
  const { width, height, numberOfComponents } = image
  image.imageFrame.pixelData = scalarData
  image.voxelManager = utilities.VoxelManager.createImageVoxelManager({
    ...{ width, height, numberOfComponents, scalarData },
  }) as Types.IImage['voxelManager']
  image.sizeInBytes = scalarData.byteLength
}

/** From the darkest to the lightest value that is one of the image, unless its file wants another window. */
function showAll(image: Image, dataset: DataSet) {
  const isPadding = findPadding(dataset)
  const all = { lowest: Number.POSITIVE_INFINITY, highest: Number.NEGATIVE_INFINITY }
  const own = { ...all }
  for (const value of image.getPixelData()) {
    for (const range of isPadding?.(value) ? [all] : [all, own]) {
      if (value < range.lowest) range.lowest = value
      if (value > range.highest) range.highest = value
    }
  }
  Object.assign(image, { minPixelValue: all.lowest, maxPixelValue: all.highest })
  if (!readWindow(dataset)) Object.assign(image, utilities.windowLevel.toWindowLevel(own.lowest, own.highest))
}

function readGrey(image: Image, dataset: DataSet) {
  const read = findValueReader(dataset)
  const pixels = image.getPixelData()
  const values = new Float32Array(pixels.length)
  for (let i = 0; i < values.length; i++) values[i] = read(pixels[i])
  setPixels(image, values)
  Object.assign(image, { slope: 1, intercept: 0, preScale: { enabled: true, scaled: true } })
}

/** Two pixels side by side share their colour. */
function unpackShared(pixels: Pixels): Pixels {
  const colours = new Uint8ClampedArray((pixels.length / 2) * 3)
  for (let i = 0, at = 0; i < pixels.length; i += 4) {
    const [blue, red] = [pixels[i + 2] - 128, pixels[i + 3] - 128]
    for (const light of [pixels[i], pixels[i + 1]]) {
      colours[at++] = light + 1.402 * red
      colours[at++] = light - 0.344136 * blue - 0.714136 * red
      colours[at++] = light + 1.772 * blue
    }
  }
  return new Uint8Array(colours.buffer)
}

/** Screens show 256 shades of each colour. */
const toBytes = (pixels: Pixels, bits: number) => Uint8Array.from(pixels as Uint16Array, value => value >> (bits - 8))

function mendColours(image: Image) {
  const { width, height, imageFrame } = image
  const { photometricInterpretation: kind, bitsStored } = imageFrame
  const pixels = image.getPixelData()
  // Where the browser draws by itself, each pixel has a fourth value.
  if (pixels.length === 4 * width * height) setPixels(Object.assign(image, { numberOfComponents: 4 }), pixels)
  if (kind === 'YBR_FULL_422' && pixels.length === 2 * width * height) setPixels(image, unpackShared(pixels))
  if (kind === 'PALETTE COLOR' || bitsStored <= 8) return
  // The toolkit has cut off what it takes apart itself.
  if (pixels.BYTES_PER_ELEMENT === 1) throw new Error('Its colours have too many shades')
  setPixels(image, toBytes(pixels, bitsStored))
}

/** `read` decodes an image, and scales its values if it is to. Answers it with the values that its file means. */
export async function readPixels(
  dataset: DataSet,
  read: (isScaled: boolean) => Promise<Types.IImage>,
): Promise<Types.IImage> {
  let image = (await read(true)) as Image
  if (image.color) mendColours(image)
  else if (isMisread(dataset, image.maxPixelValue)) {
    image = (await read(false)) as Image
    readGrey(image, dataset)
    showAll(image, dataset)
  } else if (findPadding(dataset)) showAll(image, dataset)
  return image
}
