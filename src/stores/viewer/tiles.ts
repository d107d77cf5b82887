import { TileName, VIEWER_LAYOUTS, type ViewerLayout } from 'src/core/viewer/viewer-sources'

export type TileGrid = { count: number; rows: number; cols: number }

/** Which source stands in which tile, and the tile that the toolbar and the strip act on. */
export type Tiles = { sources: Readonly<Partial<Record<TileName, string>>>; active: TileName }

const TILE_NAMES = Object.values(TileName)

export const NO_TILES: Tiles = { sources: {}, active: TileName.Tile1 }

export function getTileGrid(layout: ViewerLayout, panelWidth: number): TileGrid {
  const { count, narrow, ...wide } = VIEWER_LAYOUTS[layout]
  const { rows, cols } = narrow && panelWidth && panelWidth <= narrow.maxWidth ? narrow : wide
  return { count, rows, cols }
}

export const getVisibleTiles = (count: number) => TILE_NAMES.slice(0, count)

export const putSource = ({ sources, active }: Tiles, id: string, tile = active): Tiles => ({
  sources: { ...sources, [tile]: id },
  active,
})

/** From one tile to another, whose source takes the place that became free. */
export function moveSource({ sources }: Tiles, from: TileName, to: TileName): Tiles {
  const { [from]: moved, [to]: replaced, ...others } = sources
  return { sources: { ...others, ...(moved && { [to]: moved }), ...(replaced && { [from]: replaced }) }, active: to }
}

/** Without the sources that are gone. */
export function keepSources({ sources, active }: Tiles, isThere: (id: string) => boolean): Tiles {
  const kept = Object.entries(sources).filter(([, id]) => isThere(id))
  return { sources: Object.fromEntries(kept), active }
}

/**
 * The same sources in a layout with so many tiles. What is looked at stays in sight, and free tiles take the sources that
 * follow the last one shown.
 */
export function arrangeTiles({ sources, active }: Tiles, count: number, order: readonly string[]): Tiles {
  const visible = getVisibleTiles(count)
  const isActiveVisible = visible.includes(active)
  const entries = visible.map((tile): [TileName, string | undefined] => {
    const isFirst = tile === TileName.Tile1
    return [tile, (isFirst && (!isActiveVisible || count === 1) && sources[active]) || sources[tile]]
  })
  const anchor = entries.findLast(([, id]) => id)?.[1]
  let next = anchor ? order.indexOf(anchor) + 1 : 0
  const filled = entries.map(([tile, id]) => [tile, id ?? (next ? order[next++] : undefined)])
  return {
    sources: Object.fromEntries(filled.filter(([, id]) => id)),
    active: isActiveVisible ? active : TileName.Tile1,
  }
}

/** One source, and in all other tiles those that follow it; after the last comes the first. */
export function fillTiles(first: string, count: number, order: readonly string[]): Tiles {
  const place = order.indexOf(first)
  return arrangeTiles(putSource(NO_TILES, first), count, [...order.slice(place), ...order.slice(0, place)])
}
