import { arrayMove, type SortingStrategy } from '@dnd-kit/sortable'

const GAP = 4

/**
 * Where each tag will stand when the dragged one is dropped: they have widths of their own and run on in lines. The
 * kit's own strategies take all things of a list for equally wide.
 */
export const flowStrategy =
  (getRightEdge: () => number): SortingStrategy =>
  ({ rects, activeIndex, overIndex, index }) => {
    const own = rects[index]
    if (!own || !rects[activeIndex]) return null
    const left = Math.min(...rects.map(rect => rect.left))
    const rightEdge = getRightEdge()
    let x = left
    let y = Math.min(...rects.map(rect => rect.top))
    for (const rect of arrayMove(rects, activeIndex, overIndex)) {
      if (x > left && x + rect.width > rightEdge) {
        x = left
        y += rect.height + GAP
      }
      if (rect === own) break
      x += rect.width + GAP
    }
    return { x: x - own.left, y: y - own.top, scaleX: 1, scaleY: 1 }
  }
