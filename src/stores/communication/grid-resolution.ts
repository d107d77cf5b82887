import { GRID_SIZE_PX, GridLayout, type GridSize } from 'src/core/media/file-types'

/** Width and height of the tiles of files and links, in pixels. */
export function getGridResolution(size: GridSize, layout: GridLayout): { width: number; height: number } {
  const pixels = GRID_SIZE_PX[size]
  if (layout === GridLayout.Square) return { width: pixels, height: pixels }
  if (layout === GridLayout.Landscape) return { width: pixels, height: (pixels * 9) / 16 }
  return { width: pixels / 2, height: pixels }
}
