import { actionBound, computed, observable } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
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

/** What is asked about the image in a tile. */
export type SaveAction = {
  actionTypes: readonly SaveActionType[]
  cb: (answer: SaveActionType) => void
  /** It is answered, and being done. */
  loading: boolean
}

/** Only a picture can be replaced by another one. */
const getKeeping = (place: ViewerSourceOrigin, viewMode: ViewMode): SaveActionType[] =>
  place === ViewerSourceOrigin.Editor && viewMode === ViewMode.CsImage ? [AddImage, ReplaceImage] : [AddImage]

/** The images with marks that nobody has kept, from the first one on. */
const listMarkedImages = ({ oAnnotations }: MarkedImage): number[] => {
  const unsaved = [...oAnnotations.values()].filter(({ saved }) => !saved)
  return [...new Set(unsaved.map(({ stackIndex }) => stackIndex))].sort((a, b) => a - b)
}

/** Marks live only in the viewer: before they go, it asks what becomes of them. */
export class ViewerCsSave extends BaseStore {
  readonly oSaveActions = observable.map<TileName, SaveAction>({}, { deep: false })
  private isAsking = false
  /** The message that they belong to takes no more pictures: it was sent, or is about to go. */
  private isMessageOver = false

  constructor(
    private readonly board: ViewerBoard,
    private readonly screenshots: ViewerScreenshots,
  ) {
    super('ViewerCsSave')
  }

  @computed get cSaving(): boolean {
    return this.oSaveActions.size > 0
  }

  /** True at once where nothing can be lost. False while something else is being asked. */
  @bind
  @log('tiles', 'keepsMessage')
  handleSaveActionsForTilesList(tiles: readonly TileName[], keepsMessage = true): true | Promise<boolean> {
    const marked = tiles.filter(this.hasChanges)
    return marked.length ? this.askAboutAll(marked, keepsMessage) : true
  }

  private readonly hasChanges = (tile: TileName): boolean => {
    const source = this.board.getSrcByTile(tile)
    const image = source?.store?.getViewportByTile?.(tile)
    if (!image) return false
    return listMarkedImages(image).length > 0 || this.isProcessed(source!, image)
  }

  /** Of medical images every window is only a way to look at them. */
  private isProcessed = ({ viewMode }: ShownSource, image: MarkedImage) =>
    viewMode === ViewMode.CsImage && (image.oMadeInvert || image.oMadeWindowLevelChange)

  private async askAboutAll(tiles: readonly TileName[], keepsMessage: boolean): Promise<boolean> {
    this.board.panel.open()
    if (this.isAsking) {
      // Whoever presses "send" meanwhile looks at the message, not at the question.
      BaseStore.emitWarning({ message: 'content.descriptions.viewer_changes_unsaved', flash: true })
      return false
    }
    this.isAsking = true
    this.isMessageOver = !keepsMessage || this.board.oPlace === ViewerSourceOrigin.Chat
    try {
      // One after the other: nobody can look at several images at once.
      for (const tile of tiles) await this.handleSaveAction(tile)
    } catch (error) {
      console.error('Nobody could be asked about the marks on an image', error)
    } finally {
      this.isAsking = false
      this.discardSaveActionsForTiles(tiles)
    }
    return !this.destroyed
  }

  /** One question for each marked image, while it is in sight. */
  private async handleSaveAction(tile: TileName): Promise<void> {
    const source = this.board.getSrcByTile(tile)
    const image = source?.store?.getViewportByTile?.(tile)
    if (!source || !image) return
    const isThere = () => this.board.getSrcByTile(tile)?.id === source.id
    const marked = listMarkedImages(image)
    for (const index of marked) {
      await image.updateStackIndex(index)
      if (isThere()) await this.startSave(tile, source.viewMode)
    }
    if (!marked.length) await this.startSave(tile, source.viewMode)
  }

  /** Until it is done: what fails is asked again, for the marks are still there. */
  private startSave(tile: TileName, viewMode: ViewMode): Promise<void> {
    const keeping = this.isMessageOver ? [] : getKeeping(this.board.oPlace, viewMode)
    const actionTypes = [...keeping, DownloadImage, DoNotSave]
    return new Promise(resolve => {
      let isOver = false
      const end = () => {
        isOver = true
        resolve()
      }
      const ask = (loading: boolean) => this.setSaveAction(tile, { actionTypes, loading, cb: answer })
      const answer = (type: SaveActionType) => {
        if (type === DoNotSave) return end()
        ask(true)
        const settle = (isDone: boolean) => (isDone || isOver ? end() : ask(false))
        this.handleResult(type, tile).then(settle, error => {
          console.error('Marks on an image were not kept', error)
          settle(false)
        })
      }
      ask(false)
    })
  }

  private async handleResult(type: SaveActionType, tile: TileName): Promise<boolean> {
    const { addNewScreenshot, replaceScreenshot, download } = this.screenshots
    const shot = await this.screenshots.takeScreenshot(tile)
    if (!shot) {
      BaseStore.emitWarning({ message: 'flash.errors.no_screenshot' })
      return false
    }
    if (type === AddImage) return addNewScreenshot(shot)
    if (type === ReplaceImage) return replaceScreenshot(shot)
    await download(shot)
    return true
  }

  /** What they are about is gone. */
  @actionBound @log('tiles') discardSaveActionsForTiles(tiles: readonly TileName[]) {
    for (const tile of tiles) {
      const action = this.oSaveActions.get(tile)
      this.oSaveActions.delete(tile)
      action?.cb(DoNotSave)
    }
  }

  @actionBound private setSaveAction(tile: TileName, action: SaveAction) {
    this.oSaveActions.set(tile, action)
  }

  @bind override destroy() {
    super.destroy()
    this.discardSaveActionsForTiles([...this.oSaveActions.keys()])
  }
}
