const TILE_RATIO = 16 / 9
const MIN_WIDTH = 160
const MIN_HEIGHT = MIN_WIDTH / TILE_RATIO
const LONGEST_SIDE = 15

export type TileBox = { left: number; top: number; width: number; height: number }
export type TileLayout = { width: number; height: number; tiles: TileBox[] }

type Grid = { columns: number; rows: number; cells: number }

const SIDES = Array.from({ length: LONGEST_SIDE }, (_, i) => i + 1)

/** From few cells to many; among those with as many, the one with fewer columns first. */
const GRIDS: readonly Grid[] = SIDES.flatMap(columns =>
  SIDES.map(rows => ({ columns, rows, cells: columns * rows })),
).sort((a, b) => a.cells - b.cells)

const range = (count: number) => Array.from({ length: count }, (_, i) => i)

/** `count` boxes that share a strip evenly. */
const share = (count: number, strip: TileBox, isRow: boolean): TileBox[] =>
  range(count).map(i => {
    const [width, height] = isRow ? [strip.width / count, strip.height] : [strip.width, strip.height / count]
    return { left: strip.left + (isRow ? i * width : 0), top: strip.top + (isRow ? 0 : i * height), width, height }
  })

/**
 * How many tiles stand in each line when the last ones take the room of the cells that are left over: each of those
 * spans two cells, also from the end of one line into the next.
 */
function countByLine(lines: number, cellsInLine: number, count: number): number[] {
  const cells = lines * cellsInLine
  const singles = cells - 2 * (cells - count)
  const tiles = range(lines).map(() => 0)
  for (let cell = 0; cell < cells; cell += cell < singles ? 1 : 2) tiles[Math.floor(cell / cellsInLine)]++
  return tiles
}

/** The boxes of `count` tiles on a grid that has at least as many cells. */
export function layoutCallGrid(width: number, height: number, count: number, { columns, rows }: Grid): TileBox[] {
  const isFull = columns * rows === count
  const isByColumn = columns === 1 || (!isFull && rows > 1 && width / columns > height / rows)
  const [lines, cellsInLine] = isByColumn ? [columns, rows] : [rows, columns]
  const counts = lines === 1 ? [count] : countByLine(lines, cellsInLine, count)
  return counts.flatMap((tiles, line) => {
    const strip = isByColumn
      ? { left: (line * width) / columns, top: 0, width: width / columns, height }
      : { left: 0, top: (line * height) / rows, width, height: height / rows }
    return share(tiles, strip, !isByColumn)
  })
}

/** How far the worst tile is from the shape of a camera's picture. Below 1 nobody minds. */
export const worstTileRatioDelta = (tiles: readonly TileBox[]): number =>
  Math.max(1, ...tiles.map(({ width, height }) => Math.abs(TILE_RATIO - width / height)))

/** Rows of the least height, which scroll. */
function layoutRows(width: number, count: number): TileLayout {
  const columns = Math.max(1, Math.floor(width / MIN_WIDTH))
  const rows = Math.ceil(count / columns)
  const tiles = range(rows).flatMap(row =>
    share(
      Math.min(columns, count - row * columns),
      { left: 0, top: row * MIN_HEIGHT, width, height: MIN_HEIGHT },
      true,
    ),
  )
  return { width, height: rows * MIN_HEIGHT, tiles }
}

/** Where each of a call's streams is shown, so that together they fill the room. */
export function calculateCallTilesLayout(width: number, height: number, count: number): TileLayout {
  if (!width || !height || !count) return { width, height, tiles: [] }
  const hasRoom = Math.floor(width / MIN_WIDTH) * Math.floor(height / MIN_HEIGHT) >= count
  const smallest = GRIDS.find(({ cells }) => cells >= count)
  if (!hasRoom || !smallest) return layoutRows(width, count)
  const fitting = GRIDS.filter(({ cells }) => cells >= count && cells <= count + 2)
  const candidates = (fitting.length ? fitting : [smallest]).map(grid => {
    const tiles = layoutCallGrid(width, height, count, grid)
    return { tiles, delta: worstTileRatioDelta(tiles) }
  })
  const best = candidates.reduce((best, next) => (next.delta < best.delta ? next : best))
  return { width, height, tiles: best.tiles }
}
