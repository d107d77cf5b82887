import type { CSSProperties } from 'react'
import { calculateCallTilesLayout } from 'src/stores/calls/call-tiles-layout'

export type TilePlace = { style: CSSProperties; avatarSize: number }
export type Arrangement = { places: readonly TilePlace[]; height: number | string }

/** It changes in steps: in between, a panel that is drawn larger moves its tiles without drawing them anew. */
const AVATAR_STEP = 8

export const getAvatarSize = (width: number, height: number) =>
  Math.floor(Math.min(0.4 * Math.min(width, height), 160) / AVATAR_STEP) * AVATAR_STEP

/** Parts of a whole stay the same while it grows. */
const toPart = (length: number, whole: number) => `${((length / whole) * 100).toFixed(3)}%`

/** Where each tile stands, so that the browser moves them by itself until another arrangement suits the room better. */
export function arrangeTiles(width: number, height: number, count: number): Arrangement {
  const layout = calculateCallTilesLayout(width, height, count)
  const isScrolling = layout.height !== height
  const placeDown = (length: number) => (isScrolling ? length : toPart(length, height))
  const places = layout.tiles.map(tile => ({
    style: {
      insetInlineStart: toPart(tile.left, width),
      top: placeDown(tile.top),
      width: toPart(tile.width, width),
      height: placeDown(tile.height),
    },
    avatarSize: getAvatarSize(tile.width, tile.height),
  }))
  return { places, height: isScrolling ? layout.height : '100%' }
}
