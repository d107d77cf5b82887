/*
 * Takes a picture of one tile or of the whole grid and passes it on: to the files of the message
 * if the board is open in the editor, otherwise to saveDownload(). If there is nothing to show,
 * the user gets a warning and nothing is stored.
 */
import { BaseStore } from 'src/core/base-store'
import { type TileName, ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import { saveDownload } from 'src/storage/save-download'
import { combineScreenshots } from './combined-screenshot'
import { getVisibleTiles } from './tiles'
import type { ViewerBoard } from './viewer-board'

/**
 * getSrcByTile is taken off the board and called on its own, so it has to work without its `this`.
 */
const drawTile = async ({ getSrcByTile }: ViewerBoard, tile: TileName) =>
  (await getSrcByTile(tile)?.store?.takeScreenshot(tile)) ?? null

async function drawAllTiles(board: ViewerBoard): Promise<Blob | null> {
  const { count, rows, cols } = board.cTileGrid
  const blobs = await Promise.all(getVisibleTiles(count).map(tile => drawTile(board, tile)))
  const { width, height } = board.oPanelSize
  // Whole pixels: a panel 1001 wide gives two columns of 500.
  const cell = { width: Math.floor(width / cols), height: Math.floor(height / rows) }
  const { cPalettes } = board._session._root.themeStore
  const colors = { ground: `hsl(${cPalettes['static-main1']})`, gaps: `hsl(${cPalettes['static-main15']})` }
  // Tiles without a picture are left out, so there can be fewer pictures than cells.
  return combineScreenshots(
    blobs.filter(blob => blob !== null),
    cols,
    cell,
    colors,
  )
}

/** Of one tile, or of all side by side. Who looks at files while writing gets it into the message. */
export async function takeScreenshot(board: ViewerBoard, tile?: TileName): Promise<void> {
  const blob = await (tile ? drawTile(board, tile) : drawAllTiles(board))
  if (!blob) return BaseStore.emitWarning({ message: 'flash.errors.no_screenshot' })
  const name = `QUORL-${crypto.randomUUID().slice(0, 6)}.jpg`
  if (board.oPlace !== ViewerSourceOrigin.Editor) return saveDownload(board._session.db.files, name, blob)
  await board._session.editorStore._editorFilesStore.addFiles([{ blob, name }])
}
