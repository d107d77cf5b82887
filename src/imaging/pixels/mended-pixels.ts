import { type Types, utilities } from '@cornerstonejs/core'
import type { DataSet } from 'dicom-parser'
import { readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'
import { findPadding, findValueReader, findWholeRange, isMisread, readScale } from './grey-values'
import { readWindow } from './windows'

type Pixels = Types.PixelDataTypedArray
type Frame = {
  pixelData: Pixels
  bitsStored: number
  photometricInterpretation: string
  /** As some ways of packing tell. */
  bitsPerPixel?: number
}
type Image = Types.IImage & { imageFrame: Frame }

function setPixels(image: Image, scalarData: Pixels) {
  const { width, height, numberOfComponents } = image
  image.imageFrame.pixelData = scalarData
  image.voxelManager = utilities.VoxelManager.createImageVoxelManager({
    ...{ width, height, numberOfComponents, scalarData },
  }) as Types.IImage['voxelManager']
  image.sizeInBytes = scalarData.byteLength
}

function measure(pixels: Pixels, isLeftOut?: (value: number) => boolean): [lowest: number, highest: number] {
  let [lowest, highest] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
  for (let i = 0; i < pixels.length; i++) {
    const value = pixels[i]
    if (!(value < lowest || value > highest)) continue // maps may also hold what is no number
    if (!Number.isFinite(value) || isLeftOut?.(value)) continue
    lowest = Math.min(lowest, value)
    highest = Math.max(highest, value)
  }
  return [lowest, highest]
}

/**
 * Where the file wants no window: all values, but those that only fill the place around the image. If they are all the same,
 * one is as light as it is among those that there could be.
 */
function showAll(image: Image, dataset: DataSet) {
  const [lowest, highest] = measure(image.getPixelData(), findPadding(dataset))
  const range = lowest < highest ? ([lowest, highest] as const) : findWholeRange(dataset)
  Object.assign(image, utilities.windowLevel.toWindowLevel(...range))
}

function readGrey(image: Image, dataset: DataSet) {
  const read = findValueReader(dataset, image.imageFrame.bitsPerPixel)
  const pixels = image.getPixelData()
  const values = new Float32Array(pixels.length)
  for (let i = 0; i < values.length; i++) values[i] = read(pixels[i])
  setPixels(image, values)
  const [minPixelValue, maxPixelValue] = measure(values)
  const preScale = { enabled: true, scaled: true, scalingParameters: {} } // read of some kinds of images
  Object.assign(image, { minPixelValue, maxPixelValue, preScale, slope: 1, intercept: 0 })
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

const RUN_LENGTHS = '1.2.840.10008.1.2.5'

function mendColours(image: Image, dataset: DataSet) {
  const { width, height, imageFrame } = image
  const { photometricInterpretation: kind, bitsStored } = imageFrame
  const pixels = image.getPixelData()
  // Where the browser draws by itself, each pixel has a fourth value.
  if (pixels.length === 4 * width * height) setPixels(Object.assign(image, { numberOfComponents: 4 }), pixels)
  if (kind === 'YBR_FULL_422' && pixels.length === 2 * width * height) setPixels(image, unpackShared(pixels))
  if (kind !== 'PALETTE COLOR' && bitsStored > 8) {
    // Cornerstone has cut off what it takes apart itself, and mixes up what is packed in this way.
    const isLost = pixels.BYTES_PER_ELEMENT === 1 || readText(dataset, DICOM_TAGS.TRANSFER_SYNTAX_ID) === RUN_LENGTHS
    if (isLost) throw new Error('Its colours have too many shades')
    setPixels(image, toBytes(pixels, bitsStored))
  }
  // Without a graphics processor, Cornerstone goes by what it has found before, and by what it was asked for.
  const hasFourth = image.imageFrame.pixelData.length === 4 * width * height
  Object.assign(image, { minPixelValue: 0, maxPixelValue: 255, rgba: hasFourth })
}

/** `read` decodes an image, and scales its values if it is to. Answers it with the values that its file means. */
export async function readPixels(
  dataset: DataSet,
  read: (isScaled: boolean) => Promise<Types.IImage>,
): Promise<Types.IImage> {
  const isOdd = isMisread(dataset)
  let image = (await read(!isOdd)) as Image
  if (image.color) {
    mendColours(image, dataset)
    return image
  }
  const { slope, intercept } = readScale(dataset)
  const isScaled = image.preScale?.scaled || (slope === 1 && intercept === 0)
  const isWrong = isOdd || !isScaled || isMisread(dataset, [image.minPixelValue, image.maxPixelValue])
  if (isWrong) {
    if (image.preScale?.scaled) image = (await read(false)) as Image
    readGrey(image, dataset)
  }
  const range = image.maxPixelValue - image.minPixelValue
  const hasRange = range > 0 && Number.isFinite(range)
  if ((isWrong || !hasRange || findPadding(dataset)) && !readWindow(dataset)) showAll(image, dataset)
  return image
}
