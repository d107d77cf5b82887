import type { StackViewport, Types } from '@cornerstonejs/core'

type Camera = Parameters<StackViewport['setCamera']>[0]

/** How Cornerstone keeps what the processor draws: `scale` in pixels of the canvas, `translation` in those of the image. */
type Drawn = {
  canvas: HTMLCanvasElement
  image?: Types.IImage
  viewport: {
    scale: number
    translation: { x: number; y: number }
    rotation: number
    voi?: object
    displayedArea: { brhc: { x: number; y: number } }
  }
}
type Inside = Pick<StackViewport, keyof StackViewport> & {
  _cpuFallbackEnabledElement: Drawn
  _updateToDisplayImageCPU(image: Types.IImage): void
  flipHorizontal: boolean
  flipVertical: boolean
  setFlipCPU(flips: Pick<Camera, 'flipHorizontal' | 'flipVertical'>): void
  /** Somebody has chosen the window. */
  voiUpdatedWithSetProperties: boolean
  voiRange?: Types.VOIRange
  _getVOIFromCache(): Types.VOIRange
  setVOI(range: Types.VOIRange | undefined, options?: { voiUpdatedWithSetProperties?: boolean }): void
  setInvertColor(value: boolean): void
}

/** Not every file tells it. */
const getSpacing = ({ rowPixelSpacing, columnPixelSpacing }: Types.IImage) =>
  [rowPixelSpacing || 1, columnPixelSpacing || 1] as const

/** The pixels of some images are wider than high, or the other way round. */
function getStretch(image: Types.IImage) {
  const [row, column] = getSpacing(image)
  return [Math.max(1, column / row), Math.max(1, row / column)] as const
}

/** Pixels of the canvas for each of the image when all of it is in sight. */
function getFit({ canvas, image }: Drawn): number {
  const [wide, high] = getStretch(image!)
  return Math.min(canvas.width / image!.width / wide, canvas.height / image!.height / high)
}

/**
 * Without a graphics processor (CPU rendering), Cornerstone means something else by the place and the size of an image.
 * With this, they are what they are everywhere: the place counts from the middle in pixels of the page, the size from
 * the image that fits, an image is mirrored as it lies on the screen, and has its own window until somebody chooses
 * one.
 */
export function placeAsElsewhere(viewport: StackViewport) {
  const inside = viewport as unknown as Inside
  const get = () => inside._cpuFallbackEnabledElement
  const { canvasToWorld, setCamera, setVOI, worldToCanvas, _updateToDisplayImageCPU: showImage } = inside

  /** Pixels of the page for one step of `translation`. */
  const getSteps = () => {
    const { image, viewport } = get()
    const [wide, high] = getStretch(image!)
    const isLying = viewport.rotation % 180 !== 0
    const steps = isLying ? [high, wide] : [wide, high]
    return steps.map(step => (step * viewport.scale) / devicePixelRatio)
  }

  /** From the corner of a pixel, by which the processor counts, to its middle, by which all else does. */
  const getHalfPixel = () => {
    const { direction, spacing } = inside.getImageData()
    return [0, 1, 2].map(axis => (direction[axis] * spacing[0] + direction[3 + axis] * spacing[1]) / 2)
  }

  const placing: Partial<Inside> = {
    worldToCanvas(point) {
      const half = getHalfPixel()
      return worldToCanvas.call(inside, point.map((value, axis) => value + half[axis]) as Types.Point3)
    },
    canvasToWorld(point) {
      const corner = canvasToWorld.call(inside, point)
      if (!corner) return corner // there is no image yet
      const half = getHalfPixel()
      return corner.map((value, axis) => value - half[axis]) as Types.Point3
    },
    getZoom: () => (get().image ? get().viewport.scale / getFit(get()) : 1),
    setZoom(zoom) {
      get().viewport.scale = zoom * getFit(get())
    },
    getPan() {
      if (!get().image) return [0, 0]
      const { x, y } = get().viewport.translation
      const [across, down] = getSteps()
      return [x * across, y * down]
    },
    setPan([x, y]) {
      const [across, down] = getSteps()
      get().viewport.translation = { x: x / across, y: y / down }
    },
    setViewPresentation({ rotation, zoom, pan, flipHorizontal, flipVertical }) {
      inside.setFlipCPU({ flipHorizontal, flipVertical })
      if (zoom) inside.setZoom(zoom)
      const size = inside.getZoom()
      const middle = pan ? ([pan[0] * size, pan[1] * size] as const) : inside.getPan()
      if (rotation !== undefined) get().viewport.rotation = rotation
      inside.setPan([...middle])
    },
    setCamera({ parallelScale, ...camera }) {
      const { canvas, image, viewport } = get()
      for (const flip of ['flipHorizontal', 'flipVertical'] as const) {
        const isTurned = camera[flip] !== undefined && camera[flip] !== inside[flip]
        if (isTurned) viewport.rotation = (360 - viewport.rotation) % 360
      }
      setCamera.call(inside, camera)
      if (!parallelScale || !image) return
      viewport.scale = (canvas.height * Math.min(...getSpacing(image))) / 2 / parallelScale
    },
    resetCamera() {
      const upright = { rotation: 0, flipHorizontal: false, flipVertical: false }
      if (get().image) inside.setViewPresentation({ ...upright, zoom: 1, pan: [0, 0] })
      return true
    },
    resize() {
      const { canvas } = get()
      // What is hidden keeps its size: of nothing, the image could never grow again.
      const measure = (length: number, before: number) => Math.round(length * devicePixelRatio) || before || 1
      inside.sWidth = canvas.width = measure(canvas.clientWidth, canvas.width)
      inside.sHeight = canvas.height = measure(canvas.clientHeight, canvas.height)
    },
    setVOI(range, options) {
      setVOI.call(inside, range, options)
      inside.voiUpdatedWithSetProperties ||= Boolean(options?.voiUpdatedWithSetProperties)
    },
    /** Images of one series may differ in size, in their windows, and in what is light and dark. */
    _updateToDisplayImageCPU(image) {
      const place = get().image && inside.getViewPresentation()
      const chosen = inside.voiUpdatedWithSetProperties ? inside.voiRange : undefined
      showImage.call(inside, image)
      get().viewport.displayedArea.brhc = { x: image.columns, y: image.rows }
      get().viewport.voi = undefined
      // Of some kinds of images it has taken one that suits no file.
      inside.setVOI(chosen ?? inside._getVOIFromCache())
      inside.setInvertColor(Boolean(image.invert))
      if (place) inside.setViewPresentation(place)
    },
  }
  Object.assign(inside, placing)
  inside.resize!()
}
