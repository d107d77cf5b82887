import type { StackViewport, Types } from '@cornerstonejs/core'

/** Pixels of the page for each millimetre of an image of which all is in sight. */
export function getFit(viewport: StackViewport, isLying = false): number {
  const { dimensions, spacing } = viewport.getImageData()
  const { sWidth: width, sHeight: height } = viewport
  const [columns, rows] = [dimensions[0] * spacing[0], dimensions[1] * spacing[1]]
  return Math.min(width / (isLying ? rows : columns), height / (isLying ? columns : rows)) / devicePixelRatio
}

/** How an image lies in its tile, and `fit` of that tile, which may have another size by the time that it lies there again. */
export type Place = { view: Types.ViewPresentation; fit: number }

export const readPlace = (viewport: StackViewport): Place => ({
  view: viewport.getViewPresentation(),
  fit: getFit(viewport),
})

/** The same part of the image is in the middle. */
export function restorePlace(viewport: StackViewport, { view, fit }: Place) {
  const ratio = getFit(viewport) / fit
  const [x, y] = view.pan!
  viewport.setViewPresentation({ ...view, pan: [x * ratio, y * ratio] })
}

/** From the pixels of the image to those of the page. */
export function findOnPage(viewport: StackViewport): DOMMatrix {
  const { dimensions, origin, direction, spacing } = viewport.getImageData()
  const [columns, rows] = dimensions
  const toPage = (column: number, row: number) => {
    const along = (axis: number) =>
      origin[axis] + direction[axis] * spacing[0] * column + direction[3 + axis] * spacing[1] * row
    return viewport.worldToCanvas([along(0), along(1), along(2)])
  }
  const start = toPage(-0.5, -0.5)
  const across = toPage(columns - 0.5, -0.5).map((at, axis) => (at - start[axis]) / columns)
  const down = toPage(-0.5, rows - 0.5).map((at, axis) => (at - start[axis]) / rows)
  return new DOMMatrix([...across, ...down, ...start])
}
