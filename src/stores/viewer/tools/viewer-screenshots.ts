import { actionBound, observableRef } from 'mobx'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { makeDefaultFileName } from 'src/core/media/default-file-name'
import { AttachmentType, JPEG_MIME } from 'src/core/media/file-types'
import { type TileName, ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import { saveDownload } from 'src/storage/save-download'
import { reportLate } from '../../editor/editor-files-store'
import type { ActionsLog } from '../images/cs-renderer-viewport-store'
import type { MarkedImage, ShownSource } from '../sources/viewer-source'
import { getVisibleTiles } from '../tiles'
import type { ViewerBoard } from '../viewer-board'
import { combineScreenshots } from './combined-screenshot'

const { Editor } = ViewerSourceOrigin

/**
 * What a tile showed, of which source and image, and what somebody had done to that. Of several tiles, `source` is null and
 * the image that of the active one.
 */
export type Screenshot = { blob: Blob; source: ShownSource | null; image?: MarkedImage; log?: ActionsLog }

/** Pictures of what the tiles show, and where they go. */
export class ViewerScreenshots {
  readonly _id = makeTraceId('ViewerScreenshots')
  /** Somebody has to say whether it becomes another picture or takes the place of the one that it shows. */
  @observableRef accessor oPendingScreenshotSelection: Screenshot | null = null

  constructor(private readonly board: ViewerBoard) {}

  /** Null where there is nothing to see. The tile may show something else by the time that the picture is drawn. */
  @bind async takeScreenshot(tile: TileName): Promise<Screenshot | null> {
    const source = this.board.getSrcByTile(tile)
    const image = source?.store?.getViewportByTile?.(tile) ?? undefined
    const log = image?.readSeenActions()
    const blob = await source?.store?.takeScreenshot(tile)
    return blob ? { blob, source, image, log } : null
  }

  @bind @log() async takeScreenshotFromSubHeader(): Promise<void> {
    await this.takeFor(() => this.takeScreenshot(this.board.oTiles.active))
  }
  @bind @log() async takeScreenShotFromAllTiles(): Promise<void> {
    await this.takeFor(() => this.takeAll())
  }

  /** Who looks at files while writing gets the picture into the message. */
  private async takeFor(take: () => Promise<Screenshot | null>) {
    const { isMessageOver, oPlace } = this.board
    if (isMessageOver) return this.bring(take, this.download, false)
    const isPicture = (shot: Screenshot) => oPlace === Editor && shot.source?.attachmentType === AttachmentType.Image
    return this.bring(take, shot => (isPicture(shot) ? this.setPending(shot) : this.addNewScreenshot(shot)), true)
  }

  /**
   * False when it did not get to where it is meant for, which has been reported. `isForMessage`: for the one that is there at
   * the press, which may have left by the time that the picture is drawn.
   */
  @bind async bring(
    take: () => Promise<Screenshot | null>,
    put: (shot: Screenshot) => boolean | Promise<boolean>,
    isForMessage: boolean,
  ): Promise<boolean> {
    const work = async (isOver: () => boolean) => {
      const shot = await take()
      if (shot && !isOver()) return put(shot)
      if (shot) reportLate(this.board._session, [{ name: makeDefaultFileName(JPEG_MIME) }])
      else BaseStore.emitWarning({ message: 'flash.errors.no_screenshot' })
      return false
    }
    return isForMessage ? this.board._session.editorStore.whileLoading(work) : work(() => false)
  }

  /** Side by side, as the tiles stand. */
  private async takeAll(): Promise<Screenshot | null> {
    const { cTileGrid, oPanelSize, oTiles, _session } = this.board
    const { count, rows, cols } = cTileGrid
    const tiles = getVisibleTiles(count)
    const shots = await Promise.all(tiles.map(tile => this.takeScreenshot(tile)))
    const active = shots[tiles.indexOf(oTiles.active)]
    const cell = { width: Math.floor(oPanelSize.width / cols), height: Math.floor(oPanelSize.height / rows) }
    const { cPalettes } = _session._root.themeStore
    const colors = { ground: `hsl(${cPalettes['static-main1']})`, gaps: `hsl(${cPalettes['static-main15']})` }
    const taken = shots.flatMap(shot => shot?.blob ?? [])
    const blob = await combineScreenshots(taken, cols, cell, colors)
    return blob && { blob, source: null, image: active?.image, log: active?.log }
  }

  /** Where the picture that it shows has left the message meanwhile, there is nothing to replace. */
  @bind @log('replace') async resolvePendingScreenshotSelection(replace: boolean): Promise<void> {
    const shot = this.oPendingScreenshotSelection
    this.setPending(null)
    if (!shot) return
    if (replace && this.board.getSrcById(shot.source?.id)) await this.replaceScreenshot(shot)
    else await this.addNewScreenshot(shot)
  }
  @bind resetPendingScreenshotSelection() {
    this.setPending(null)
  }

  @bind async download(shot: Screenshot): Promise<boolean> {
    const name = `QUORL-${crypto.randomUUID().slice(0, 6)}.jpg`
    if (!(await saveDownload(this.board._session.db.files, name, shot.blob))) return false
    keepMarks(shot)
    BaseStore.emitInfo({ flash: true, message: 'flash.info.picture_saved' })
    return true
  }

  /** Into the message being written, behind what it shows. False when it did not get there, which has been reported. */
  @bind @log() async addNewScreenshot(shot: Screenshot): Promise<boolean> {
    const { board } = this
    const { blob, source } = shot
    const { oPlace } = board
    const files = board._session.editorStore._editorFilesStore
    const name = makeDefaultFileName(JPEG_MIME)
    const picture = new Blob([blob], { type: JPEG_MIME })
    const tile = source?.seriesId ?? source?.id ?? ''
    if (!(await files.addNewScreenshot(crypto.randomUUID(), name, picture, tile))) return false
    keepMarks(shot)
    if (oPlace !== Editor) BaseStore.emitInfo({ flash: true, message: 'flash.info.picture_in_message' })
    if (board.oPlace === Editor) board.followDraft()
    else if (board.oPlace === oPlace && (!source || board.getSrcById(source.id)))
      board.addSrc(describePicture(name, picture), source?.id ?? '')
    return true
  }

  /** In the message being written, and in the tiles. False when the shown picture has gone, or no new one was stored. */
  @bind @log() async replaceScreenshot(shot: Screenshot): Promise<boolean> {
    const { blob, source } = shot
    if (!source) return false
    const files = this.board._session.editorStore._editorFilesStore
    const replaced = await files.replaceImageFile(source.id, source.name, new Blob([blob], { type: JPEG_MIME }))
    if (!replaced) return false
    keepMarks(shot)
    this.board.followDraft(new Map([[source.id, replaced.url]]))
    return true
  }

  @actionBound private setPending(value: Screenshot | null): boolean {
    this.oPendingScreenshotSelection = value
    return true
  }
}

const keepMarks = ({ image, log }: Screenshot) => log && image?.resetActionsLog(log)

const describePicture = (name: string, picture: Blob) => ({
  ...{ id: crypto.randomUUID(), name, size: picture.size, type: picture.type, srcs: [picture], createdAt: Date.now() },
  ...{ attachmentType: AttachmentType.Image, isAudioRecordedInQuorl: false, audioHasThumb: false },
})
