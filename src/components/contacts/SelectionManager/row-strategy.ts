import { arrayMove, type SortingStrategy } from '@dnd-kit/sortable'

const GAP = 4

/**
 * Where each tag of a row will stand when the dragged one is dropped. They have widths of their own: dnd kit's
 * strategies take all things of a list for equally wide, and every row for one that is read from the left.
 */
export const rowStrategy: SortingStrategy = ({ rects, activeIndex, overIndex, index }) => {
  const own = rects[index]
  if (!own || !rects[activeIndex]) return null
  const isReadFromLeft = rects.length < 2 || rects[0].left < rects[1].left
  const before = arrayMove(rects, activeIndex, overIndex)
  const offset = before.slice(0, before.indexOf(own)).reduce((sum, { width }) => sum + width + GAP, 0)
  const left = isReadFromLeft ? rects[0].left + offset : rects[0].right - offset - own.width
  return { x: left - own.left, y: 0, scaleX: 1, scaleY: 1 }
}
