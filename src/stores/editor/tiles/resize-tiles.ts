/*
 * Changes the tiles already in a message in place, by inline styles and classes, so their ids and
 * `data-` attributes stay as they are. Tiles with a picture and link cards take width and height,
 * tiles without a picture only a width, and the facts of a series a new font size. Sounds that
 * have a picture are passed over.
 */
import { AttachmentType, GRID_SIZE_PX, GridLayout, GridSize } from 'src/core/media/file-types'
import { getGridResolution } from '../../communication/grid-resolution'
import type { TileGrid } from './file-tile'
import { getFactsFontSize, SERIES_FACTS } from './series-facts'
import { LINK_TILE } from './tile-classes'

/**
 * Holds all layouts and sizes, because the former shape of a card isn't known here. Removing a
 * class that isn't there does nothing.
 */
const GRID_CLASSES = [...Object.values(GridLayout), ...Object.values(GridSize)].map(name => name.toLowerCase())

/** Gives the tiles of a message being written the shape that somebody has just chosen. */
export function resizeTiles(body: ParentNode, { layout, size }: TileGrid) {
  const { width, height } = getGridResolution(size, layout)
  const isSmall = size === GridSize.Small
  const find = (selector: string) => body.querySelectorAll<HTMLElement>(selector)
  const fit = (tile: HTMLElement, style: { width?: string; height?: string; fontSize?: string }) => {
    Object.assign(tile.style, style)
    tile.removeAttribute('data-mce-style') // HugeRTE's copy, which it would put back
  }
  for (const tile of find(`.fileGridThumbContainer:not([data-attachment="${AttachmentType.Audio}"])`)) {
    fit(tile, { width: `${width}px`, height: `${height}px` })
    tile.querySelector('.fileGridThumbButton')?.classList.toggle('fileGridThumbButtonSmall', isSmall)
  }
  for (const facts of find(`.${SERIES_FACTS}`)) fit(facts, { fontSize: `${getFactsFontSize(layout, size)}px` })
  // No height is set, just as when the tile is made: without a picture, the content decides it.
  for (const tile of find('.fileGridBasicContainer')) fit(tile, { width: `${GRID_SIZE_PX[size]}px` })
  for (const tile of find(`.${LINK_TILE}`)) {
    fit(tile, { width: `${width}px`, height: `${height}px` })
    // Must come before the new names are added, as the list contains those too.
    tile.classList.remove(...GRID_CLASSES)
    tile.classList.add(layout.toLowerCase(), size.toLowerCase())
    tile.classList.toggle('linkPreviewCompact', isSmall)
  }
}
