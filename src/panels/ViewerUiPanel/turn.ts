import { getReadingDirection } from 'src/core/language/reading-direction'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'

const SWIPE_PX = 60
const KEYS: Record<string, number | undefined> = { ArrowLeft: -1, ArrowRight: 1 }

/** Shows the next source in the line of reading, or the one before. */
function turn(board: ViewerBoard, steps: number) {
  if (steps * getReadingDirection() > 0) board.paging.moveNext()
  else board.paging.movePrev()
}

/** Keeps the focus in the tile, so that the next key finds it. */
export function turnByKey(board: ViewerBoard, { key, currentTarget }: { key: string; currentTarget: Element }) {
  const steps = KEYS[key]
  if (!steps) return
  currentTarget.closest<HTMLElement>('[data-tile]')?.focus()
  turn(board, steps)
}

/** A finger pushes a source away to the side from which the next one comes. */
export function turnBySwipe(board: ViewerBoard, x: number, y: number) {
  if (Math.abs(x) > SWIPE_PX && Math.abs(x) > 2 * Math.abs(y)) turn(board, -x)
}
