import { Enums, metaData } from '@cornerstonejs/core'
import { wadouri } from '@cornerstonejs/dicom-image-loader'
import type { DataSet } from 'dicom-parser'
import { readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'
import { computeCalibration } from './calibration'
import { countNeededBits, isInHounsfieldUnits, isSigned, readScale } from './grey-values'
import { mendPlane } from './image-plane'
import { readTable, readTableOfParts } from './value-tables'
import { readWindow } from './windows'

const { GENERAL_SERIES, IMAGE_PIXEL, IMAGE_PLANE, MODALITY_LUT, VOI_LUT } = Enums.MetadataModules

/** Above Cornerstone's own answers. */
const PRIORITY = 9000

const COLOURS = /^(RGB|PALETTE COLOR|YBR_)/

const PIXEL_FACTS = {
  samplesPerPixel: DICOM_TAGS.SAMPLES_PER_PIXEL,
  planarConfiguration: DICOM_TAGS.PLANAR_CONFIGURATION,
  rows: DICOM_TAGS.ROWS,
  columns: DICOM_TAGS.COLUMNS,
  bitsAllocated: DICOM_TAGS.BITS_ALLOCATED,
  highBit: DICOM_TAGS.HIGH_BIT,
  pixelRepresentation: DICOM_TAGS.PIXEL_REPRESENTATION,
}
const PALETTE = {
  red: [DICOM_TAGS.RED_LUT_DESCRIPTOR, DICOM_TAGS.RED_LUT_DATA, DICOM_TAGS.RED_LUT_PARTS],
  green: [DICOM_TAGS.GREEN_LUT_DESCRIPTOR, DICOM_TAGS.GREEN_LUT_DATA, DICOM_TAGS.GREEN_LUT_PARTS],
  blue: [DICOM_TAGS.BLUE_LUT_DESCRIPTOR, DICOM_TAGS.BLUE_LUT_DATA, DICOM_TAGS.BLUE_LUT_PARTS],
}

/** By these, pixels are unpacked one by one, however the file's own lay before; JPEG-LS has its own word in that. */
const PACKED = /^1\.2\.840\.10008\.1\.2\.4\./
/** They give back light and two colours for each pixel; others have shared colours, or make red, green and blue of them. */
const KEEPS_COLOURS = /\.4\.(51|57|70|80|81)$/

function readColours(dataset: DataSet) {
  const syntax = readText(dataset, DICOM_TAGS.TRANSFER_SYNTAX_ID)
  const kind = readText(dataset, DICOM_TAGS.PHOTOMETRIC_INTERPRETATION)
  return {
    photometricInterpretation: kind === 'YBR_FULL_422' && KEEPS_COLOURS.test(syntax) ? 'YBR_FULL' : kind,
    ...(PACKED.test(syntax) && { planarConfiguration: 0 }),
  }
}

/** Cornerstone takes values below 0 for large ones, the end of a table for the start of the next, and all shades for red's. */
function readPalette(dataset: DataSet) {
  const tables = Object.entries(PALETTE).flatMap(([colour, [descriptor, data, parts]]) => {
    const table =
      readTable(dataset, descriptor, data, isSigned(dataset)) ??
      readTableOfParts(dataset, descriptor, parts, isSigned(dataset))
    return table ? [{ name: `${colour}PaletteColorLookupTable`, ...table }] : []
  })
  const unused = tables.some(({ values }) => values.some(value => value > 255)) ? 8 : 0
  return tables.flatMap(({ name, first, values }) => [
    [`${name}Descriptor`, [values.length, first, 8]],
    [`${name}Data`, values.map(value => value >> unused)],
  ])
}

function readPixelModule(dataset: DataSet) {
  const facts = Object.entries(PIXEL_FACTS).map(([name, tag]) => [name, dataset.uint16(tag)])
  return {
    ...Object.fromEntries([...facts, ...readPalette(dataset)]),
    // Of signed bytes Cornerstone would make half as many words.
    ...(dataset.uint16(DICOM_TAGS.BITS_ALLOCATED) === 8 && { pixelRepresentation: 0 }),
    bitsStored: countNeededBits(dataset),
    ...readColours(dataset),
  }
}

function readWindowModule(dataset: DataSet) {
  const window = readWindow(dataset)
  if (!window) return {}
  const { center, width, isCurve } = window
  const { LINEAR, SAMPLED_SIGMOID } = Enums.VOILUTFunctionType
  return { windowCenter: [center], windowWidth: [width], voiLUTFunction: [isCurve ? SAMPLED_SIGMOID : LINEAR] }
}

/** Colours are what they are: a scale for values would change them. */
function readScaleModule(dataset: DataSet) {
  if (COLOURS.test(readText(dataset, DICOM_TAGS.PHOTOMETRIC_INTERPRETATION))) return {}
  const { slope, intercept } = readScale(dataset)
  return { rescaleSlope: slope, rescaleIntercept: intercept }
}

/** Cornerstone gives the values of each CT one unit. */
function readSeriesModule(dataset: DataSet, find: () => any) {
  const found = find()
  return found.modality === 'CT' && !isInHounsfieldUnits(dataset) ? { ...found, modality: 'OT' } : found
}

/** What Cornerstone doesn't find in a file, or takes for something else. */
const MODULES: Partial<Record<string, (dataset: DataSet, find: () => any) => object>> = {
  [IMAGE_PLANE]: (dataset, find) => {
    const { type, ...size } = computeCalibration(dataset) ?? {}
    return { ...mendPlane(find(), dataset), ...(type && { ...size, usingDefaultValues: false }) }
  },
  [IMAGE_PIXEL]: readPixelModule,
  [VOI_LUT]: readWindowModule,
  [MODALITY_LUT]: readScaleModule,
  [GENERAL_SERIES]: readSeriesModule,
}

/** With the number of its frame, also for the first one. */
const getFullId = (imageId: string) => (imageId.includes('&frame=') ? imageId : `${imageId}&frame=1`)

/** What a file says of one image, also of its frame alone. */
export const getFrameDataset = (imageId: string) =>
  wadouri.dataSetCacheManager.get(getFullId(imageId).replace(/^.*?:/, '')) as DataSet | undefined

/** Files of many frames tell of each by itself, which Cornerstone overlooks for an image without a frame in its name. */
metaData.addProvider((type: string, imageId: unknown) => {
  if (typeof imageId !== 'string' || !imageId.startsWith('dicomfile:')) return undefined
  const find = () => wadouri.metaData.metaDataProvider(type, getFullId(imageId))
  const read = MODULES[type]
  const dataset = read && getFrameDataset(imageId)
  return dataset ? read(dataset, find) : find()
}, PRIORITY)
