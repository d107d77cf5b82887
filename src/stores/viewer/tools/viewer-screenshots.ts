import { actionBound, observableRef } from 'mobx'
import { BaseStore, makeTraceId } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { makeDefaultFileName } from 'src/core/media/default-file-name'
import { AttachmentType, JPEG_MIME } from 'src/core/media/file-types'
import { type TileName, ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import { saveDownload } from 'src/storage/save-download'
import { reportLate } from '../../editor/editor-files-store'
import type { MarkedImage, ShownSource } from '../sources/viewer-source'
import { getVisibleTiles } from '../tiles'
import type { ViewerBoard } from '../viewer-board'
import { combineScreenshots } from './combined-screenshot'

const { Chat, Editor } = ViewerSourceOrigin

/** What a tile showed, and of which source and image; of several tiles, `source` is null and the image that of the active one. */
export type Screenshot = { blob: Blob; source: ShownSource | null; image?: MarkedImage; index: number }

/** Pictures of what the tiles show, and where they go. */
export class ViewerScreenshots {
  readonly _id = makeTraceId('ViewerScreenshots')
  /** Somebody has to say whether it becomes another picture or takes the place of the one that it shows. */
  @observableRef accessor oPendingScreenshotSelection: Screenshot | null = null

  constructor(private readonly board: ViewerBoard) {}

  /** Null where there is nothing to see. The tile may show something else by the time that the picture is drawn. */
  async takeScreenshot(tile: TileName): Promise<Screenshot | null> {
    const source = this.board.getSrcByTile(tile)
    const image = source?.store?.getViewportByTile?.(tile) ?? undefined
    const index = image?.oShownIndex ?? 0
    const blob = await source?.store?.takeScreenshot(tile)
    return blob ? { blob, source, image, index } : null
  }

  @bind @log() async takeScreenshotFromSubHeader(): Promise<void> {
    await this.bring(() => this.takeScreenshot(this.board.oTiles.active))
  }
  @bind @log() async takeScreenShotFromAllTiles(): Promise<void> {
    await this.bring(() => this.takeAll())
  }

  /** It is for the message that is there at the press, which may have left by the time that the picture is drawn. */
  private async bring(take: () => Promise<Screenshot | null>) {
    const { oPlace, _session } = this.board
    if (oPlace === Chat) return this.resolveScreenshot(await take(), oPlace)
    await _session.editorStore.whileLoading(async isOver => {
      const shot = await take()
      if (isOver()) reportLate([{ name: makeDefaultFileName(JPEG_MIME) }])
      else await this.resolveScreenshot(shot, oPlace)
    })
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
    return blob && { blob, source: null, image: active?.image, index: active?.index ?? 0 }
  }

  /** Who looks at files while writing gets the picture into the message. */
  private async resolveScreenshot(shot: Screenshot | null, place: ViewerSourceOrigin | null) {
    if (!shot) return BaseStore.emitWarning({ message: 'flash.errors.no_screenshot' })
    if (place === Chat) return this.download(shot)
    const isPicture = place === Editor && shot.source?.attachmentType === AttachmentType.Image
    if (isPicture) this.setPending(shot)
    else await this.addNewScreenshot(shot)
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

  @bind async download({ blob, image, index }: Screenshot): Promise<void> {
    await saveDownload(this.board._session.db.files, `QUORL-${crypto.randomUUID().slice(0, 6)}.jpg`, blob)
    image?.resetActionsLog(index)
  }

  /** Into the message being written, behind what it shows. False when it did not get there, which has been reported. */
  @bind @log() async addNewScreenshot({ blob, source, image, index }: Screenshot): Promise<boolean> {
    const { board } = this
    const files = board._session.editorStore._editorFilesStore
    const name = makeDefaultFileName(JPEG_MIME)
    const picture = new Blob([blob], { type: JPEG_MIME })
    const tile = source?.seriesId ?? source?.id ?? ''
    if (!(await files.addNewScreenshot(crypto.randomUUID(), name, picture, tile))) return false
    image?.resetActionsLog(index)
    if (board.oPlace === Editor) board.followDraft()
    else {
      board.addSrc(describePicture(name, picture), source?.id ?? '')
      BaseStore.emitInfo({ flash: true, message: 'flash.info.picture_in_message' })
    }
    return true
  }

  /** In the message being written, and in the tiles. False when the shown picture has gone, or no new one was stored. */
  @bind @log() async replaceScreenshot({ blob, source }: Screenshot): Promise<boolean> {
    if (!source) return false
    const files = this.board._session.editorStore._editorFilesStore
    const replaced = await files.replaceImageFile(source.id, source.name, new Blob([blob], { type: JPEG_MIME }))
    if (!replaced) return false
    this.board.followDraft(new Map([[source.id, replaced.url]]))
    return true
  }

  @actionBound private setPending(value: Screenshot | null) {
    this.oPendingScreenshotSelection = value
  }
}

const describePicture = (name: string, picture: Blob) => ({
  ...{ id: crypto.randomUUID(), name, size: picture.size, type: picture.type, srcs: [picture], createdAt: Date.now() },
  ...{ attachmentType: AttachmentType.Image, isAudioRecordedInQuorl: false, audioHasThumb: false },
})
