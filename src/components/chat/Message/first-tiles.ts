import { FILE_PREVIEW_CLASS } from 'src/core/html/clipboard-html'

/** How far down the first row of files in a quoted message ends; 0 where it has none. */
export function findFirstTilesEnd(quoted: Element | null): number {
  if (!quoted) return 0
  const tiles = Array.from(quoted.querySelectorAll(`.${FILE_PREVIEW_CLASS}`), tile => tile.getBoundingClientRect())
  const row = tiles.filter(({ top }) => top < tiles[0].bottom)
  return row.length ? Math.max(...row.map(({ bottom }) => bottom)) - quoted.getBoundingClientRect().top : 0
}
