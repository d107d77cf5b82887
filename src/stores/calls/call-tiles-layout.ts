export const CALL_TILE_RATIO = 16 / 9
export const CALL_TILE_MIN_WIDTH = 160
export const CALL_TILE_MIN_HEIGHT = CALL_TILE_MIN_WIDTH / CALL_TILE_RATIO

const MAX_LINES = 15
/** Shapes a little off count as good: then the simpler grid is taken. */
const TOLERATED_RATIO_DELTA = 1

/** In pixels, from the upper left corner of the grid. */
export type TileRectangle = { left: number; top: number; width: number; height: number }
type Grid = { columns: number; rows: number; cells: number }
type CallTilesLayout = { width: number; height: number; tiles: TileRectangle[] }

const upTo = (count: number) => Array.from({ length: count }, (_, i) => i)

/** The fewest cells first, and of as many cells the fewest columns. */
const CALL_GRID_CANDIDATES: readonly Grid[] = upTo(MAX_LINES)
  .flatMap(column =>
    upTo(MAX_LINES).map(row => ({ columns: column + 1, rows: row + 1, cells: (column + 1) * (row + 1) })),
  )
  .sort((a, b) => a.cells - b.cells)

/** Into lines of equal thickness, each shared equally by its tiles. */
function fillLines(width: number, height: number, counts: readonly number[], areColumns: boolean): TileRectangle[] {
  return counts.flatMap((count, line) =>
    upTo(count).map(place =>
      areColumns
        ? {
            left: (line * width) / counts.length,
            top: (place * height) / count,
            width: width / counts.length,
            height: height / count,
          }
        : {
            left: (place * width) / count,
            top: (line * height) / counts.length,
            width: width / count,
            height: height / counts.length,
          },
    ),
  )
}

/** Where there are more cells than tiles, the last tiles take two. */
export function layoutCallGrid(width: number, height: number, count: number, grid: Grid): TileRectangle[] {
  const { columns, rows, cells } = grid
  const empty = cells - count
  if (!empty) return fillLines(width, height, Array(rows).fill(columns), false)
  if (rows === 1 || columns === 1) return fillLines(width, height, [count], columns === 1)
  const areColumns = width / columns > height / rows
  const [lines, length] = areColumns ? [columns, rows] : [rows, columns]
  const counts: number[] = Array(lines).fill(0)
  const singles = cells - 2 * empty
  for (let cell = 0; cell < cells; cell++) {
    counts[Math.floor(cell / length)]++
    if (cell >= singles) cell++
  }
  return fillLines(width, height, counts, areColumns)
}

/** How far the worst tile is from the shape of a camera's picture. */
export const worstTileRatioDelta = (tiles: readonly TileRectangle[]): number =>
  Math.max(TOLERATED_RATIO_DELTA, ...tiles.map(({ width, height }) => Math.abs(CALL_TILE_RATIO - width / height)))

/** Rows of the smallest height, which scroll. */
function layoutRows(width: number, count: number): CallTilesLayout {
  const columns = Math.max(Math.floor(width / CALL_TILE_MIN_WIDTH), 1)
  const rows = Math.ceil(count / columns)
  const counts = upTo(rows).map(row => Math.min(columns, count - row * columns))
  const height = rows * CALL_TILE_MIN_HEIGHT
  return { width, height, tiles: fillLines(width, height, counts, false) }
}

/** The place of each tile of a call; where they don't fit, the grid is higher than its frame. */
export function calculateCallTilesLayout(width: number, height: number, count: number): CallTilesLayout {
  if (!width || !height || !count) return { width, height, tiles: [] }
  const room = Math.floor(width / CALL_TILE_MIN_WIDTH) * Math.floor(height / CALL_TILE_MIN_HEIGHT)
  if (room < count || count > CALL_GRID_CANDIDATES.length) return layoutRows(width, count)
  const near = CALL_GRID_CANDIDATES.filter(({ cells }) => cells >= count && cells <= count + 2)
  const grids = near.length ? near : [CALL_GRID_CANDIDATES.find(({ cells }) => cells >= count)!]
  const layouts = grids.map(grid => layoutCallGrid(width, height, count, grid))
  const scores = layouts.map(worstTileRatioDelta)
  return { width, height, tiles: layouts[scores.indexOf(Math.min(...scores))] }
}
