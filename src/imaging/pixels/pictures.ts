/*
 * Lets Cornerstone show ordinary pictures as if they were medical images. On import it registers a
 * loader and a provider of metadata, both for ids that begin with the scheme. `addPicture` makes
 * such an id and keeps its background, which the loader and `layPicture` look up until
 * `removePicture` forgets it. `layPicture` then puts the browser's own picture over the canvas and
 * moves it along with each rendering.
 */
import {
  Enums,
  getEnabledElementByViewportId,
  getShouldUseCPURendering,
  imageLoader,
  metaData,
  type StackViewport,
  type Types,
  utilities,
} from '@cornerstonejs/core'
import { Environment } from 'src/core/environment/environment'
import { readPicturePixels } from 'src/storage/media/picture-pixels'
import { findOnPage } from './places'

/** Photos and scans, for Cornerstone that shows medical images. */
const SCHEME = 'web'
/** Enough for what only Cornerstone can draw; more would hold the page when it gets to the screen. */
const MEGAPIXELS = Environment.isMobileOs ? 4 : 8
/**
 * Providers of higher priority are asked first, so these facts come before those of providers with
 * a lower one.
 */
const PRIORITY = 10_000
const { IMAGE_PIXEL, IMAGE_PLANE, GENERAL_SERIES, VOI_LUT, MODALITY_LUT } = Enums.MetadataModules

const backgrounds = new Map<string, string>()

/** By which Cornerstone knows a picture; `background` shows through what is transparent. */
export function addPicture(url: string, background: string): string {
  // The address is got back by cutting off the scheme and its colon, so both must stay at the
  // front of the id.
  const id = `${SCHEME}:${url}`
  backgrounds.set(id, background)
  return id
}
export const removePicture = (id: string) => void backgrounds.delete(id)

/**
 * The same for each picture, whatever its size. The window of 256 around 128 covers all values of
 * a byte, and so changes no colour.
 */
const FACTS: Partial<Record<string, object>> = {
  [IMAGE_PIXEL]: {
    ...{ bitsAllocated: 8, bitsStored: 8, highBit: 7, pixelRepresentation: 0 },
    ...{ samplesPerPixel: 3, photometricInterpretation: 'RGB' },
  },
  [IMAGE_PLANE]: {
    ...{ rowCosines: [1, 0, 0], columnCosines: [0, 1, 0], imageOrientationPatient: [1, 0, 0, 0, 1, 0] },
    ...{ imagePositionPatient: [0, 0, 0], rowPixelSpacing: 1, columnPixelSpacing: 1, pixelSpacing: [1, 1] },
  },
  [GENERAL_SERIES]: { modality: 'SC' },
  [VOI_LUT]: { windowWidth: [256], windowCenter: [128] },
  [MODALITY_LUT]: { rescaleSlope: 1, rescaleIntercept: 0 },
}
// Answering undefined for other ids, and for other types, leaves them to the next provider.
metaData.addProvider((type: string, id: string) => (id?.startsWith(`${SCHEME}:`) ? FACTS[type] : undefined), PRIORITY)

async function readPicture(imageId: string) {
  // Thrown inside an async function, this rejects the promise of the loader; the caller has to
  // draw the picture in another way.
  if (getShouldUseCPURendering()) throw new Error('Without a graphics processor the browser draws pictures better')
  const url = imageId.slice(SCHEME.length + 1)
  const { pixels, width, height } = await readPicturePixels(url, MEGAPIXELS, backgrounds.get(imageId) ?? 'white')
  // The voxel manager and `getPixelData` below share one array of three values per pixel, which is
  // why `rgba` is false.
  const voxelManager = utilities.VoxelManager.createImageVoxelManager({
    ...{ width, height, scalarData: pixels, numberOfComponents: 3 },
  })
  return {
    ...{ imageId, voxelManager, dataType: 'Uint8Array', numberOfComponents: 3, color: true, rgba: false },
    ...{ rows: height, height, columns: width, width, rowPixelSpacing: 1, columnPixelSpacing: 1 },
    ...{ minPixelValue: 0, maxPixelValue: 255, slope: 1, intercept: 0, windowCenter: 128, windowWidth: 256 },
    ...{ invert: false, sizeInBytes: pixels.byteLength, getPixelData: () => pixels },
  }
}

imageLoader.registerImageLoader(SCHEME, imageId => ({
  promise: readPicture(imageId) as unknown as Promise<Types.IImage>,
}))

/**
 * Lays the picture itself where Cornerstone draws it: browsers show every detail, and scale it better. It steps aside while
 * Cornerstone shows other colours. Answers what takes it away.
 */
export function layPicture(viewportId: string, imageId: string, name: string): () => void {
  const viewport = getEnabledElementByViewportId(viewportId)?.viewport as StackViewport | undefined
  if (!viewport) return () => undefined
  const picture = Object.assign(new Image(), { alt: name, draggable: false })
  const { dimensions } = viewport.getImageData()
  // The window at this moment is the one to compare with later. Laid while other colours are
  // shown, the picture would take those for the usual ones.
  const { lower, upper } = viewport.getProperties().voiRange ?? {}
  Object.assign(picture.style, {
    ...{
      position: 'absolute',
      inset: '0 auto auto 0',
      maxWidth: 'none',
      transformOrigin: '0 0',
      pointerEvents: 'none',
    },
    ...{ width: `${dimensions[0]}px`, height: `${dimensions[1]}px`, background: backgrounds.get(imageId) },
  })
  // Runs after each rendering, as moving, zooming and turning all end in one. The matrix leads
  // from pixels of the image to those of the page, so the element has the size of the image and
  // its origin in the corner.
  const follow = () => {
    const { invert, voiRange } = viewport.getProperties()
    const isRecoloured = invert || voiRange?.lower !== lower || voiRange?.upper !== upper
    picture.style.visibility = isRecoloured ? 'hidden' : 'visible'
    picture.style.transform = String(findOnPage(viewport))
  }
  follow()
  picture.src = imageId.slice(SCHEME.length + 1)
  // Coming after the canvas, it lies over it; without pointer events, the mouse still reaches the
  // tools below.
  viewport.canvas.after(picture)
  viewport.element.addEventListener(Enums.Events.IMAGE_RENDERED, follow)
  return () => {
    viewport.element.removeEventListener(Enums.Events.IMAGE_RENDERED, follow)
    picture.remove()
  }
}
