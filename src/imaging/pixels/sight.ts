import type { StackViewport, Types } from '@cornerstonejs/core'
import { annotation } from '@cornerstonejs/tools'

type TextBox = {
  hasMoved?: boolean
  worldPosition?: Types.Point3
  worldBoundingBox?: Record<'topLeft' | 'bottomRight', Types.Point3>
}
type Drawn = {
  handles?: { points?: Types.Point3[]; textBox?: TextBox }
  contour?: { polyline?: Types.Point3[] }
}

const readDrawn = (id: string) => (annotation.state.getAnnotation(id)?.data ?? {}) as Drawn

/** Two corners of a mark's text, in pixels of the viewport; none where it has no text, or one that Cornerstone finds room for. */
function findText(id: string, viewport: StackViewport): (readonly [x: number, y: number])[] {
  const { element } = viewport
  const text = element.querySelector(`[data-annotation-uid="${id}"]`)?.getBoundingClientRect()
  if (text) {
    const { left, top } = element.getBoundingClientRect()
    return [
      [text.left - left, text.top - top],
      [text.right - left, text.bottom - top],
    ]
  }
  // The marks of an image that has only just come are not drawn yet.
  const { hasMoved, worldBoundingBox: box } = readDrawn(id).handles?.textBox ?? {}
  return hasMoved && box ? [box.topLeft, box.bottomRight].map(corner => viewport.worldToCanvas(corner)) : []
}

/** What of a mark can be seen in a viewport: somebody may look at another part of the image, or have moved its text away. */
export function readSight(id: string, viewport: StackViewport) {
  const { handles, contour } = readDrawn(id)
  const { offsetWidth, offsetHeight } = viewport.element
  const isInside = ([x, y]: readonly [number, number]) => x >= 0 && y >= 0 && x <= offsetWidth && y <= offsetHeight
  const points = [...(handles?.points ?? []), ...(contour?.polyline ?? [])].map(point =>
    isInside(viewport.worldToCanvas(point)),
  )
  const isReadable = findText(id, viewport).every(isInside)
  return { isSeen: points.includes(true), isWhole: !points.includes(false), isReadable }
}

/** Texts that were moved to where they would be cut off stand beside their marks again, where Cornerstone finds room. */
export function bringTextsBack(ids: readonly string[], viewport: StackViewport) {
  const { offsetWidth, offsetHeight } = viewport.element
  for (const id of ids) {
    const { textBox } = readDrawn(id).handles ?? {}
    const [start, end] = findText(id, viewport)
    if (!textBox?.hasMoved || !textBox.worldPosition || !start) continue
    const [x, y] = viewport.worldToCanvas(textBox.worldPosition)
    const [right, bottom] = [x + end[0] - start[0], y + end[1] - start[1]]
    if (!(x >= 0 && y >= 0 && right <= offsetWidth && bottom <= offsetHeight)) textBox.hasMoved = false
  }
  viewport.render()
}
