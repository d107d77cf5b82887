import type { StackViewport, Types } from '@cornerstonejs/core'
import { annotation } from '@cornerstonejs/tools'

type TextBox = { hasMoved?: boolean; worldPosition?: Types.Point3 }
type Drawn = {
  handles?: { points?: Types.Point3[]; textBox?: TextBox }
  contour?: { polyline?: Types.Point3[] }
}

const readDrawn = (id: string) => (annotation.state.getAnnotation(id)?.data ?? {}) as Drawn

const findText = (id: string, { element }: StackViewport) =>
  element.querySelector(`[data-annotation-uid="${id}"]`)?.getBoundingClientRect()

/** What of a mark can be seen in a viewport: somebody may look at another part of the image, or have moved its text away. */
export function readSight(id: string, viewport: StackViewport) {
  const { handles, contour } = readDrawn(id)
  const { offsetWidth, offsetHeight } = viewport.element
  const points = [...(handles?.points ?? []), ...(contour?.polyline ?? [])].map(point => {
    const [x, y] = viewport.worldToCanvas(point)
    return x >= 0 && y >= 0 && x <= offsetWidth && y <= offsetHeight
  })
  const [text, frame] = [findText(id, viewport), viewport.element.getBoundingClientRect()]
  const isReadable =
    !text ||
    (text.left >= frame.left && text.top >= frame.top && text.right <= frame.right && text.bottom <= frame.bottom)
  return { isSeen: points.includes(true), isWhole: !points.includes(false), isReadable }
}

/** Texts that were moved to where they would be cut off stand beside their marks again, where Cornerstone finds room. */
export function bringTextsBack(ids: readonly string[], viewport: StackViewport) {
  const { offsetWidth, offsetHeight } = viewport.element
  for (const id of ids) {
    const { textBox } = readDrawn(id).handles ?? {}
    const text = findText(id, viewport)
    if (!textBox?.hasMoved || !textBox.worldPosition || !text) continue
    const [x, y] = viewport.worldToCanvas(textBox.worldPosition)
    const isInside = x >= 0 && y >= 0 && x + text.width <= offsetWidth && y + text.height <= offsetHeight
    if (!isInside) textBox.hasMoved = false
  }
  viewport.render()
}
