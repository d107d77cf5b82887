/*
 * Takes pictures of one tile or of all visible ones and decides by the board's place where they
 * go. From the chat they are downloaded; from a draft they join the message. A picture of a single
 * image in a draft first waits in oPendingScreenshotSelection until somebody chooses between
 * adding and replacing. After a change to the draft, the board is told to read it again, so that
 * list and tiles follow.
 */
import { actionBound, observableRef } from 'mobx'
import { BaseStore, makeTraceId } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { makeDefaultFileName } from 'src/core/media/default-file-name'
import { AttachmentType, JPEG_MIME } from 'src/core/media/file-types'
import { type TileName, ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import { saveDownload } from 'src/storage/save-download'
import { combineScreenshots } from './combined-screenshot'
import { getVisibleTiles } from './tiles'
import type { ViewerBoard } from './viewer-board'
import type { ShownSource } from './viewer-source'

const { Chat, Editor } = ViewerSourceOrigin

/** Pictures of what the tiles show, and where they go. */
export class ViewerScreenshots {
  readonly _id = makeTraceId('ViewerScreenshots')
  /** Somebody has to say whether it becomes another picture or takes the place of the one that it shows. */
  @observableRef accessor oPendingScreenshotSelection: Blob | null = null

  constructor(private readonly board: ViewerBoard) {}

  /** Null where there is nothing to see. */
  async takeScreenshot(tile: TileName): Promise<Blob | null> {
    // Null stands both for an empty tile and for a store that gives no picture.
    return (await this.board.getSrcByTile(tile)?.store?.takeScreenshot(tile)) ?? null
  }

  @bind @log() async takeScreenshotFromSubHeader(): Promise<void> {
    const { active } = this.board.oTiles
    const source = this.board.cActiveSrc
    await this.resolveScreenshot(await this.takeScreenshot(active), source)
  }

  /** Side by side, as the tiles stand. */
  @bind @log() async takeScreenShotFromAllTiles(): Promise<void> {
    const { cTileGrid, oPanelSize, _session } = this.board
    const { count, rows, cols } = cTileGrid
    const blobs = await Promise.all(getVisibleTiles(count).map(tile => this.takeScreenshot(tile)))
    // Rounded down so that the cells never exceed the panel: 1001 wide with 2 columns gives 500
    // each.
    const cell = { width: Math.floor(oPanelSize.width / cols), height: Math.floor(oPanelSize.height / rows) }
    const { cPalettes } = _session._root.themeStore
    const colors = { ground: `hsl(${cPalettes['static-main1']})`, gaps: `hsl(${cPalettes['static-main15']})` }
    const taken = blobs.filter(blob => blob !== null)
    // A combined picture belongs to no single source. With null it never waits for a choice, and
    // in the chat no image's log is reset.
    await this.resolveScreenshot(await combineScreenshots(taken, cols, cell, colors), null)
  }

  /** Who looks at files while writing gets the picture into the message. */
  private async resolveScreenshot(blob: Blob | null, source: ShownSource | null) {
    if (!blob) return BaseStore.emitWarning({ message: 'flash.errors.no_screenshot' })
    if (this.board.oPlace === Chat) {
      await this.download(blob)
      // Only after the download: if that throws, the log of actions stays as it was.
      if (source) this.getImage(this.board.oTiles.active)?.resetActionsLog()
      return
    }
    // Only an image can be replaced by its picture; for other kinds, the picture is added at once.
    const isPicture = this.board.oPlace === Editor && source?.attachmentType === AttachmentType.Image
    if (isPicture) this.setPending(blob)
    else await this.addNewScreenshot(this.board.oTiles.active, blob, source?.id)
  }

  @bind @log('replace') async resolvePendingScreenshotSelection(replace: boolean): Promise<void> {
    const blob = this.oPendingScreenshotSelection
    const { cActiveSrc: source, oTiles } = this.board
    // Cleared before anything is awaited, so a second answer finds no picture and does nothing.
    this.setPending(null)
    if (!blob || !source) return
    if (replace) await this.replaceScreenshot(oTiles.active, blob)
    else await this.addNewScreenshot(oTiles.active, blob, source.id)
  }
  /**
   * The board calls this when it clears or its message is left, so that no question outlives the
   * source it is about.
   */
  @bind resetPendingScreenshotSelection() {
    this.setPending(null)
  }

  private getImage(tile: TileName) {
    // Undefined for an empty tile and for stores without viewports, so callers use optional calls.
    return this.board.getSrcByTile(tile)?.store?.getViewportByTile?.(tile)
  }

  @bind async download(blob: Blob): Promise<void> {
    await saveDownload(this.board._session.db.files, `QUORL-${crypto.randomUUID().slice(0, 6)}.jpg`, blob)
  }

  /** Into the message being written, behind what it shows. False when it did not get there, which has been reported. */
  @bind @log('tile', 'blob', 'srcId') async addNewScreenshot(tile: TileName, blob: Blob, srcId = ''): Promise<boolean> {
    const { board } = this
    const files = board._session.editorStore._editorFilesStore
    // Looked up before the file is stored, as the tile may show something else afterwards; the log
    // that is reset must be that of this image.
    const image = this.getImage(tile)
    const name = makeDefaultFileName(JPEG_MIME)
    // Sets the type only; the bytes are not encoded again.
    const picture = new Blob([blob], { type: JPEG_MIME })
    // Leaves the log untouched, since the picture was not stored.
    if (!(await files.addNewScreenshot(crypto.randomUUID(), name, picture, srcId))) return false
    image?.resetActionsLog()
    // In a draft the board finds the new picture by reading the message again; elsewhere it has to
    // be handed the source.
    if (board.oPlace === Editor) board.followDraft()
    else {
      board.addSrc(describePicture(name, picture), srcId)
      BaseStore.emitInfo({ flash: true, message: 'flash.info.picture_in_message' })
    }
    return true
  }

  /** In the message being written, and in the tiles. False when the shown picture has gone, or no new one was stored. */
  @bind @log('tile', 'blob') async replaceScreenshot(tile: TileName, blob: Blob): Promise<boolean> {
    const { board } = this
    const source = board.getSrcByTile(tile)
    if (!source) return false
    const files = board._session.editorStore._editorFilesStore
    const replaced = await files.replaceImageFile(source.id, source.name, new Blob([blob], { type: JPEG_MIME }))
    if (!replaced) return false
    // The new address serves as the id of the new source. With a mapped to b, b goes into the
    // tiles where a stood, except those that still have unsaved marks.
    board.followDraft(new Map([[source.id, replaced.url]]))
    return true
  }

  @actionBound private setPending(value: Blob | null) {
    this.oPendingScreenshotSelection = value
  }
}

/**
 * The blob itself is the source here, not an address of it.
 */
const describePicture = (name: string, picture: Blob) => ({
  ...{ id: crypto.randomUUID(), name, size: picture.size, type: picture.type, srcs: [picture], createdAt: Date.now() },
  ...{ attachmentType: AttachmentType.Image, isAudioRecordedInQuorl: false, audioHasThumb: false },
})
