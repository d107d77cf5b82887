import { actionBound, observable } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { within } from 'src/core/plugins/http'
import { type TileName, ViewerSourceOrigin, ViewMode } from 'src/core/viewer/viewer-sources'
import type { MarkedImage, ShownSource } from '../sources/viewer-source'
import type { ViewerBoard } from '../viewer-board'
import type { ViewerScreenshots } from './viewer-screenshots'

export enum SaveActionType {
  AddImage = 'AddImage',
  ReplaceImage = 'ReplaceImage',
  DownloadImage = 'DownloadImage',
  DoNotSave = 'DoNotSave',
}
const { AddImage, ReplaceImage, DownloadImage, DoNotSave } = SaveActionType

/** An image that was far away may have to come from its archive once more, which may never answer. */
const SHOWING_MS = 10_000

/** What is asked about the image in a tile. */
export type SaveAction = {
  actionTypes: readonly SaveActionType[]
  cb: (answer: SaveActionType) => void
  /** It is answered, and being done. */
  loading: boolean
  /** What was written asks, not a press in the viewer. */
  comesByItself: boolean
}

/** Only a picture can be replaced by another one. */
const getKeeping = (place: ViewerSourceOrigin, viewMode: ViewMode): SaveActionType[] =>
  place === ViewerSourceOrigin.Editor && viewMode === ViewMode.CsImage ? [AddImage, ReplaceImage] : [AddImage]

/** The first one with marks about which nobody has said anything. */
function findMarkedImage({ oAnnotations }: MarkedImage): number | null {
  const places = [...oAnnotations.values()].filter(({ saved }) => !saved).map(({ stackIndex }) => stackIndex)
  return places.length ? Math.min(...places) : null
}

/** Of medical images every window is only a way to look at them. */
const isProcessed = ({ viewMode }: ShownSource, image: MarkedImage) =>
  viewMode === ViewMode.CsImage && (image.oMadeInvert || image.oMadeWindowLevelChange)

/** What somebody is asked about. */
type Changed = { source: ShownSource; image: MarkedImage; index: number }

/**
 * Marks live only in the viewer. They go when a picture that shows them has been kept, or when somebody has said that they
 * want none of them: whatever would take them away asks here first.
 */
export class ViewerCsSave extends BaseStore {
  readonly oSaveActions = observable.map<TileName, SaveAction>({}, { deep: false })
  /** Until all questions are answered, between them too. */
  @observable accessor cSaving = false
  /** False where the message that they belong to is about to be emptied: it takes no more pictures. */
  private keepsMessage = true
  private comesByItself = false

  constructor(
    private readonly board: ViewerBoard,
    private readonly screenshots: ViewerScreenshots,
  ) {
    super('ViewerCsSave')
  }

  /** True at once where nothing can be lost. False while something else is being asked. */
  @bind
  @log('tiles', 'keepsMessage', 'comesByItself')
  handleSaveActionsForTilesList(
    tiles: readonly TileName[],
    keepsMessage = true,
    comesByItself = false,
  ): true | Promise<boolean> {
    return tiles.some(this.hasChanges) ? this.askAboutAll(tiles, keepsMessage, comesByItself) : true
  }

  readonly hasChanges = (tile: TileName): boolean => this.findChanged(tile) !== null

  private findChanged(tile: TileName): Changed | null {
    const source = this.board.getSrcByTile(tile)
    const image = source?.store?.getViewportByTile?.(tile)
    if (!source || !image) return null
    const index = findMarkedImage(image) ?? (isProcessed(source, image) ? (image.oShownIndex ?? 0) : null)
    return index === null ? null : { source, image, index }
  }

  private async askAboutAll(
    tiles: readonly TileName[],
    keepsMessage: boolean,
    comesByItself: boolean,
  ): Promise<boolean> {
    this.board.panel.show()
    if (this.cSaving) {
      // Whoever presses "send" meanwhile looks at the message, not at the question.
      BaseStore.emitWarning({ message: 'content.descriptions.viewer_changes_unsaved', flash: true })
      return false
    }
    this.setSaving(true)
    this.keepsMessage = keepsMessage
    this.comesByItself = comesByItself
    try {
      // One after the other: nobody can look at several images at once.
      for (const tile of tiles) {
        for (let next = this.findChanged(tile); next && !this.destroyed; next = this.findChanged(tile)) {
          await this.handleSaveAction(tile, next)
        }
      }
      return !this.destroyed
    } finally {
      this.setSaving(false)
    }
  }

  /** The image stays in sight until somebody has answered. */
  private async handleSaveAction(tile: TileName, changed: Changed): Promise<void> {
    const { image, index } = changed
    try {
      await within(SHOWING_MS, () => image.hold(index)).catch(error =>
        console.error('A marked image can’t be shown', error),
      )
      if (this.board.getSrcByTile(tile)?.store?.getViewportByTile?.(tile) === image) await this.startSave(tile, changed)
    } finally {
      void image.hold(null)
    }
  }

  /** Until it is done: what fails is asked again, for the marks are still there. */
  private startSave(tile: TileName, { source, image }: Changed): Promise<void> {
    const { board, comesByItself, keepsMessage } = this
    const keeping = getKeeping(board.oPlace, source.viewMode)
    // The message may be emptied while the question is open, and another one begun.
    const listAnswers = () => [...(keepsMessage && !board.isMessageOver ? keeping : []), DownloadImage, DoNotSave]
    return new Promise(resolve => {
      let isOver = false
      const end = () => {
        isOver = true
        this.removeSaveAction(tile)
        resolve()
      }
      const ask = (loading: boolean) =>
        this.setSaveAction(tile, {
          ...{ loading, comesByItself, cb: answer },
          get actionTypes() {
            return listAnswers()
          },
        })
      const answer = (type: SaveActionType) => {
        if (isOver) return
        if (type === DoNotSave) {
          image.resetActionsLog(image.readHeldActions())
          return end()
        }
        ask(true)
        const settle = (isDone: boolean) => isOver || (isDone ? end() : ask(false))
        this.handleResult(type, tile, image).then(settle, error => {
          console.error('Marks on an image were not kept', error)
          settle(false)
        })
      }
      ask(false)
    })
  }

  private handleResult(type: SaveActionType, tile: TileName, image: MarkedImage): Promise<boolean> {
    const { addNewScreenshot, bring, download, replaceScreenshot, takeScreenshot } = this.screenshots
    const take = async () => {
      const isInSight = image.readSeenActions().index === image.readHeldActions().index
      return isInSight ? takeScreenshot(tile) : null // the image could not be shown any more
    }
    if (type === DownloadImage) return bring(take, download, false)
    return bring(take, type === ReplaceImage ? replaceScreenshot : addNewScreenshot, true)
  }

  /** What they are about is gone. */
  @bind @log('tiles') discardSaveActionsForTiles(tiles: readonly TileName[]) {
    for (const tile of tiles) this.oSaveActions.get(tile)?.cb(DoNotSave)
  }

  @actionBound private setSaving(value: boolean) {
    this.cSaving = value
  }
  @actionBound private setSaveAction(tile: TileName, action: SaveAction) {
    this.oSaveActions.set(tile, action)
  }
  @actionBound private removeSaveAction(tile: TileName) {
    this.oSaveActions.delete(tile)
  }

  @bind override destroy() {
    super.destroy()
    this.discardSaveActionsForTiles([...this.oSaveActions.keys()])
  }
}
