import { TileName, ViewMode } from 'src/core/viewer/viewer-sources'
import type { ShownSource } from '../sources/viewer-source'
import type { Tiles } from '../tiles'

const { Tile1, Tile2 } = TileName
const BESIDE: Partial<Record<TileName, TileName>> = { [Tile1]: Tile2, [Tile2]: Tile1 }

type Listed = Pick<ShownSource, 'id' | 'viewMode' | 'store'>

/**
 * The other view of an examination comes into the tile beside the one that is about to show the first. What somebody has
 * put there stays, unless it is the other view of what the tile has shown so far.
 */
export function findPartner(sources: readonly Listed[], tiles: Tiles, id: string, tile: TileName) {
  const find = (id: string | undefined) => sources.find(source => source.id === id)
  const beside = BESIDE[tile]
  const plane = find(id)?.store?.oPlane
  if (!beside || !plane) return null
  const neighbour = find(tiles.sources[beside])
  if (neighbour && neighbour.viewMode !== ViewMode.DicomBiPlane) return null
  const before = find(tiles.sources[tile])?.store?.oPlane
  const isOwnPair = before && neighbour && before.referencedSopInstanceId !== neighbour.store?.oPlane?.sopInstanceId
  if (isOwnPair) return null
  const partner = sources.find(({ store }) => store?.oPlane?.sopInstanceId === plane.referencedSopInstanceId)
  return partner ? { id: partner.id, tile: beside } : null
}
