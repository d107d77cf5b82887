import type { StackViewport, Types } from '@cornerstonejs/core'
import { ViewerAction as Action } from 'src/core/viewer/viewer-tools'
import { getFit } from './places'
import { toRange } from './windows'

type Change = (viewport: StackViewport) => void

/** Of an image that fits its tile. */
const [MIN_ZOOM, MAX_ZOOM] = [0.2, 64]

const turn =
  (degrees: number): Change =>
  viewport => {
    const { rotation = 0 } = viewport.getViewPresentation()
    viewport.setViewPresentation({ rotation: (rotation + degrees) % 360 })
  }

const window =
  (width: number, center: number): Change =>
  viewport =>
    viewport.setProperties({ voiRange: toRange(width, center) })

export const zoomBy =
  (factor: number): Change =>
  viewport =>
    viewport.setZoom(Math.min(Math.max(viewport.getZoom() * factor, MIN_ZOOM), MAX_ZOOM))

/** All of the image in the middle, turned and mirrored as it is. */
const fit: Change = viewport => {
  const lies = (viewport.getViewPresentation().rotation ?? 0) % 180 !== 0
  viewport.setZoom(lies ? getFit(viewport, true) / getFit(viewport) : 1)
  viewport.setPan([0, 0])
}

/** Pixels of the screen for each of the image. */
export function getScale(viewport: StackViewport): number {
  const { parallelScale = 1 } = viewport.getCamera()
  return (viewport.canvas.height * viewport.getImageData().spacing[1]) / 2 / parallelScale
}

/** Whether somebody has turned light and dark around: some images are meant to be the other way round. */
export const isInverted = (viewport: StackViewport) =>
  Boolean(viewport.getProperties().invert) !== Boolean(viewport.getCornerstoneImage().invert)

export function setInverted(viewport: StackViewport, value: boolean) {
  if (isInverted(viewport) !== value) viewport.setProperties({ invert: !viewport.getProperties().invert })
}

type Inside = {
  voiUpdatedWithSetProperties: boolean
  _getVOIFromCache(): Types.VOIRange
  setVOI(range: Types.VOIRange): void
}

/** Each image has the window of its file again. Cornerstone's own reset would also change its colours and how it is drawn. */
const useOwnWindow: Change = viewport => {
  const inside = viewport as unknown as Inside
  inside.voiUpdatedWithSetProperties = false
  inside.setVOI(inside._getVOIFromCache())
}

/** What is done to an image at once. */
export const VIEW_ACTIONS: Readonly<Partial<Record<Action, Change>>> = {
  [Action.ZoomFitScreen]: fit,
  [Action.Zoom100]: viewport => viewport.setZoom(viewport.getZoom() / getScale(viewport)),
  [Action.MoveTurn90Left]: turn(270),
  [Action.MoveTurn90Right]: turn(90),
  [Action.MoveFlipH]: viewport => viewport.setCamera({ flipHorizontal: !viewport.getCamera().flipHorizontal }),
  [Action.MoveFlipV]: viewport => viewport.setCamera({ flipVertical: !viewport.getCamera().flipVertical }),
  [Action.CtrstInvert]: viewport => setInverted(viewport, !isInverted(viewport)),
  [Action.CtrstWlBone]: window(2500, 480),
  [Action.CtrstWlBrain]: window(80, 40),
  [Action.CtrstWlLiver]: window(150, 90),
  [Action.CtrstWlLung]: window(1500, -600),
  [Action.CtrstWlSoftTissue]: window(400, 40),
  [Action.MiscReset](viewport) {
    useOwnWindow(viewport)
    setInverted(viewport, false)
    viewport.resetCamera()
  },
}
