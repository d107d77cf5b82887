/*
 * Writes the dragged source's id, and the tile it leaves if there is one, into the browser's drag
 * data, and reads both back on drop.
 */
import type { DragEvent } from 'react'
import { TileName } from 'src/core/viewer/viewer-sources'

/** Beside the source's id: the tile that it comes from. */
const TILE_TYPE = 'application/x-quorl-tile'

export function startDrag({ dataTransfer, currentTarget }: DragEvent, id: string, tile?: TileName) {
  dataTransfer.setData('text/plain', id)
  if (tile) dataTransfer.setData(TILE_TYPE, tile)
  dataTransfer.effectAllowed = 'move'
  dataTransfer.setDragImage(currentTarget, 0, 0)
}

export function readDrag({ dataTransfer }: DragEvent) {
  const tile = dataTransfer.getData(TILE_TYPE) as TileName
  // Only a known tile name counts. A drag from the strip sets none, so from is undefined.
  return { id: dataTransfer.getData('text/plain'), from: Object.values(TileName).find(name => name === tile) }
}
