import {
  cache,
  canRenderFloatTextures,
  Enums,
  getRenderingCapabilities,
  getShouldUseCPURendering,
  imageLoader,
  init,
  type StackViewport,
  type Types,
} from '@cornerstonejs/core'
import { init as initLoader, wadouri } from '@cornerstonejs/dicom-image-loader'
import { loadImageFromDataSet } from '@cornerstonejs/dicom-image-loader/wadouri/loadImage'
import dicomParser, { type DataSet } from 'dicom-parser'
import { freeMemory } from 'src/core/bytes/free-memory'
import { Environment } from 'src/core/environment/environment'
import { forgetFiller, isDicomFile } from '../files/dicom-file'
import { DICOM_TAGS } from '../files/dicom-tags'
import { fetchImage, type RemoteImage } from '../files/remote-image'
import type { ImageFile } from '../files/series-files'
import { readStoredEntry } from '../files/stored-entry'
import { unpackBeside } from '../files/unpacked-file'
import { computeCalibration } from './calibration'
import { createEngine, drawAfterLoss, drawDue, drawWithoutProcessor, drawNow } from './drawing'
import { getFrameDataset } from './image-modules'
import { mendFrames } from './mended-frames'
import { readPixels } from './mended-pixels'
import { type Place, readPlace, restorePlace } from './places'
import { placeAsElsewhere } from './processor-view'

const MIB = 1024 * 1024
const CACHE_SIZE = (Environment.isMobileOs ? 192 : 512) * MIB
/** Each has room of its own for what it unpacks. */
const WORKERS = Math.min(navigator.hardwareConcurrency || 1, 4)
/** How many images may load ahead: one worker stays free for what somebody looks at. */
export const LOADING_AHEAD = Math.max(1, WORKERS - 1)

init({
  isMobile: Environment.isMobileOs,
  rendering: { useCPURendering: false, strictZSpacingForVolumeViewport: false, preferSizeOverAccuracy: false },
  debug: { statsOverlay: false },
})
// With the newer metadata a damaged file would stay damaged after it was fetched again, and packed files would fail.
initLoader({ maxWebWorkers: WORKERS, useLegacyMetadataProvider: true })
cache.setMaxCacheSize(CACHE_SIZE)

/** One for all tiles of all sessions: browsers allow a page only a few drawing contexts. */
const engine = createEngine()
drawWithoutProcessor(engine)
drawAfterLoss(engine)

type IImage = Types.IImage
type LoadRequest = Parameters<typeof wadouri.dataSetCacheManager.load>[1]
type LoadedImage = { data?: DataSet; sizeInBytes: number }
const running = new Map<string, Promise<void>>()
/** Of the image that was read last. */
let usualSize = 0

type Source = { file: ImageFile | RemoteImage; stop: AbortController }
const sources: (Source | undefined)[] = []

/** What names a file's first image. */
export const addFile = (file: ImageFile | RemoteImage): string =>
  `dicomfile:${sources.push({ file, stop: new AbortController() }) - 1}`
export const getFrameId = (fileId: string, frame: number) => (frame > 1 ? `${fileId}&frame=${frame}` : fileId)

const getFileNumber = (imageId: string) => imageId.replace(/^.*:|&.*$/g, '')

function fetchContent({ file, stop }: Source): Promise<ArrayBuffer> {
  if (file instanceof Blob) return file.arrayBuffer()
  return 'url' in file ? fetchImage(file, stop.signal) : readStoredEntry(file, isDicomFile)
}

async function fetchFile(number: string): Promise<ArrayBuffer> {
  const source = sources[Number(number)]
  if (!source) throw new Error('Nobody waits for it any more')
  return unpackBeside(await fetchContent(source))
}

/** The images that are drawn, or about to be. */
const listShown = () =>
  (engine.getViewports() as StackViewport[])
    .flatMap(viewport => [viewport.getCurrentImageId(), viewport.getCornerstoneImage()?.imageId])
    .filter(id => id !== undefined)

/** Takes images out of the memory; they can be loaded again. */
export function freeImages(imageIds: readonly string[]) {
  for (const id of imageIds) {
    if (!cache.getImageLoadObject(id)) continue
    const pixels = cache.getImage(id)?.voxelManager?.getScalarData()
    cache.removeImageLoadObject(id, { force: true })
    if (pixels && !listShown().includes(id)) freeMemory(pixels.buffer)
  }
}

/** What was added is gone for good. */
export function removeFiles(imageIds: readonly string[]) {
  for (const number of new Set(imageIds.map(getFileNumber))) {
    sources[Number(number)]?.stop.abort()
    sources[Number(number)] = undefined
  }
}

/** The file's pixels stand in the image by now: only what is before them is kept. */
function dropPixels(imageId: string, image: LoadedImage) {
  const { data } = image
  const pixels = data?.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]
  const isWhole = pixels && data.byteArray.length > pixels.dataOffset
  if (!isWhole || Number(data.string(DICOM_TAGS.NUMBER_OF_FRAMES) ?? 1) > 1) return
  try {
    const head = dicomParser.parseDicom(data.byteArray.slice(0, pixels.dataOffset), {
      untilTag: DICOM_TAGS.PIXEL_DATA_SEQUENCE,
    })
    mendFrames(head)
    image.data = head
    wadouri.dataSetCacheManager.update(getFileNumber(imageId), head)
    freeMemory(data.byteArray.buffer)
  } catch {
    // Of a packed file the head can't be read by itself.
  }
}

/** Cornerstone would show what is there of an image, or nothing. */
function checkSize({ width, height, numberOfComponents, voxelManager }: IImage) {
  const size = width * height * numberOfComponents
  if (!size || voxelManager?.getScalarDataLength() !== size) throw new Error('Pixels are missing')
}

/** Of an image that says itself that it is larger than all that there is room for, nothing needs to be unpacked. */
function checkRoom(data: DataSet) {
  const { ROWS, COLUMNS, SAMPLES_PER_PIXEL, BITS_ALLOCATED } = DICOM_TAGS
  const bits = [ROWS, COLUMNS, SAMPLES_PER_PIXEL, BITS_ALLOCATED].reduce(
    (size, tag) => size * (data.uint16(tag) ?? 1),
    1,
  )
  if (bits / 8 > CACHE_SIZE) throw new Error('It is too large')
}

type LoaderOptions = Parameters<typeof loadImageFromDataSet>[4]

function checkWanted(number: string) {
  if (!sources[Number(number)]) throw new Error('Nobody waits for it any more')
}

/** Cornerstone's own loader never answers for files that lack pixels. */
async function readFile(imageId: string, options?: LoaderOptions): Promise<IImage> {
  const { url, pixelDataFrame = 0 } = wadouri.parseImageId(imageId) as { url: string; pixelDataFrame?: number }
  const data = await wadouri.dataSetCacheManager.load(url, fetchFile as unknown as LoadRequest, imageId)
  try {
    checkWanted(url) // to unpack it would only hold up what somebody looks at
    forgetFiller(data)
    checkRoom(data)
    mendFrames(data)
    const decode = async (isScaled: boolean) => {
      const choice = { ...options, preScale: { enabled: isScaled } } as LoaderOptions
      return (await loadImageFromDataSet(data, imageId, pixelDataFrame, url, choice).promise) as unknown as IImage
    }
    const image = await readPixels(getFrameDataset(imageId) ?? data, decode)
    checkSize(image)
    checkWanted(url)
    // How large its pixels are in the patient, its plane tells; where that comes from, only the image itself.
    const calibration = computeCalibration(data)
    if (calibration) image.calibration = { ...image.calibration, type: calibration.type } as IImage['calibration']
    return image
  } catch (thrown) {
    wadouri.dataSetCacheManager.unload(url)
    throw (thrown as { error?: unknown }).error ?? thrown
  }
}

/** Of many frames, the whole file stands in memory as long as one of them does. */
const forgetFile = (imageId: string) => () => {
  const number = getFileNumber(imageId)
  const data = wadouri.dataSetCacheManager.get(number) as DataSet | undefined
  wadouri.dataSetCacheManager.unload(number)
  const isUsed = wadouri.dataSetCacheManager.isLoaded(number) || listShown().some(id => getFileNumber(id) === number)
  if (data && !isUsed) freeMemory(data.byteArray.buffer)
}

imageLoader.registerImageLoader('dicomfile', (imageId, options) => ({
  promise: readFile(imageId, options as LoaderOptions),
  decache: forgetFile(imageId),
}))

async function readImage(imageId: string, isUrgent: boolean) {
  const image = await imageLoader.loadImage(imageId, {
    priority: 0,
    requestType: isUrgent ? Enums.RequestType.Interaction : Enums.RequestType.Prefetch,
    useRGBA: getShouldUseCPURendering(), // the two ways of drawing want different colours
  } as Parameters<typeof imageLoader.loadImage>[1])
  dropPixels(imageId, image as unknown as LoadedImage)
  usualSize = image.sizeInBytes
  await cache.putImageLoadObject(imageId, { promise: Promise.resolve(image), decache: forgetFile(imageId) })
}

/** Rejects for what can't be read. `isUrgent`: somebody waits for it. */
export function loadImage(imageId: string, isUrgent: boolean): Promise<void> {
  if (isLoaded(imageId)) return Promise.resolve()
  // Cornerstone's own way to do both would leave a failure without anybody who hears of it.
  const loading = running.get(imageId) ?? readImage(imageId, isUrgent).finally(() => running.delete(imageId))
  running.set(imageId, loading)
  return loading
}

export const isLoaded = (imageId: string) => cache.isLoaded(imageId)

/** Whether one more image fits in. Only a film takes all that there is: it goes through its images again and again. */
export const hasRoom = (isFilm: boolean) =>
  cache.getCacheSize() + (running.size + 1) * usualSize <= CACHE_SIZE * (isFilm ? 15 / 16 : 3 / 8)

/** Up to here, half as many digits are enough for what can be seen. */
const SMALL = 4096

/** Most phones draw long numbers only as they are, without anything between two pixels; asked for more, they stay black. */
function fitGraphics(viewport: StackViewport) {
  if (canRenderFloatTextures() || getShouldUseCPURendering()) return
  const { norm16, norm16Linear } = getRenderingCapabilities()
  const image = viewport.getCornerstoneImage()
  const size = image.getPixelData().BYTES_PER_ELEMENT
  const isSmall = Math.max(-image.minPixelValue, image.maxPixelValue) <= SMALL
  const isSmooth = size === 1 || isSmall || (size === 2 && norm16 && norm16Linear)
  const mapper = viewport.getDefaultActor().actor.getMapper() as { setPreferSizeOverAccuracy?(value: boolean): void }
  mapper.setPreferSizeOverAccuracy?.(isSmall)
  viewport.setProperties({ interpolationType: Enums.InterpolationType[isSmooth ? 'LINEAR' : 'NEAREST'] })
}

/** For an image as large as the one before, Cornerstone keeps that one's curve from values to light. */
function fitCurve(viewport: StackViewport) {
  if (getShouldUseCPURendering()) return // each image has its own there
  const { LINEAR, SAMPLED_SIGMOID } = Enums.VOILUTFunctionType
  const isCurve = viewport.getCornerstoneImage().voiLUTFunction === SAMPLED_SIGMOID
  const VOILUTFunction = isCurve ? SAMPLED_SIGMOID : LINEAR
  if (viewport.getProperties().VOILUTFunction !== VOILUTFunction) viewport.setProperties({ VOILUTFunction })
}

/** Shows images of a stack in an element of the page, on black. `onDrawn` is told of everything that changes the view. */
export function openViewport(viewportId: string, element: HTMLDivElement, onDrawn: () => void): StackViewport {
  element.addEventListener(Enums.Events.IMAGE_RENDERED, onDrawn)
  engine.enableElement({
    viewportId,
    element,
    type: Enums.ViewportType.STACK,
    defaultOptions: { background: [0, 0, 0] },
  })
  element.removeAttribute('tabindex') // with the focus on it, Cornerstone would keep every key to itself
  // What is drawn on an image has no words of its own.
  for (const layer of element.querySelectorAll('svg')) layer.setAttribute('aria-hidden', 'true')
  const viewport = engine.getViewport(viewportId) as StackViewport
  if (getShouldUseCPURendering()) placeAsElsewhere(viewport)
  // What was drawn is gone, also where no graphics processor comes back.
  viewport.canvas.addEventListener('contextrestored', () => engine.render())
  element.addEventListener(Enums.Events.STACK_NEW_IMAGE, () => {
    fitGraphics(viewport)
    fitCurve(viewport)
  })
  return viewport
}

export const drawAtOnce = (viewport: StackViewport) => drawNow(engine, viewport)

export const closeViewport = (viewportId: string) => engine.disableElement(viewportId)

const RESIZE_DELAY_MS = 300
let resizing: ReturnType<typeof setTimeout> | undefined
const places = new WeakMap<StackViewport, Place>()
const resized = new Set<() => void>()

/** An element has another size: soon, its image lies in it as it did before, or fits again. `onResized` hears of it. */
export function resizeViewports(onResized = () => {}) {
  resized.add(onResized)
  clearTimeout(resizing)
  resizing = setTimeout(() => {
    const shown = (engine.getViewports() as StackViewport[]).filter(viewport => viewport.getImageData())
    for (const viewport of shown) {
      if (!places.has(viewport)) places.set(viewport, readPlace(viewport))
    }
    drawDue(engine)
    engine.resize(true, false)
    for (const viewport of shown) {
      if (!viewport.element.clientWidth) continue // it is hidden for a while
      restorePlace(viewport, places.get(viewport)!)
      places.delete(viewport)
      viewport.render()
    }
    const told = [...resized]
    resized.clear()
    for (const tell of told) tell()
  }, RESIZE_DELAY_MS)
}

/** On another screen elements may keep their size, but not their pixels: Cornerstone would go on measuring by the former ones. */
function followScreen() {
  const screen = matchMedia(`(-webkit-device-pixel-ratio: ${devicePixelRatio})`) // the only name that all browsers know
  const fit = () => {
    resizeViewports()
    followScreen()
  }
  screen.addEventListener('change', fit, { once: true })
}
followScreen()
