import { actionBound, computed, computedStruct, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { log } from 'src/core/base/decorators'
import type { SessionStore } from '../session/session-store'
import type { EditorStore } from './editor-store'
import { getElementAt } from './nodes'
import type { TileGrid } from './tiles/file-tile'
import { resizeTiles } from './tiles/resize-tiles'
import { SERIES_LENGTH } from './tiles/series-facts'
import { FILE_TILE, TILE_BUTTONS, TILES } from './tiles/tile-classes'

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>

/** Whose actions are open, and where on the page its button is. */
export type TileActions = { tile: HTMLElement; box: Box }

/** What is open over the field, and how its tiles look. */
export class EditorUIStore extends BaseStore {
  /** The question whether everything may be deleted. */
  @observable accessor oShowDeleteWarning = false
  /** The page that shows how the message will look, while it is open. */
  @observable accessor oPreview: string | null = null
  @observableRef accessor oTileActions: TileActions | null = null

  constructor(
    private readonly _session: SessionStore,
    private readonly _editorStore: EditorStore,
  ) {
    super('EditorUI')
    this.setupReactions(
      reaction(
        () => this.cGrid,
        grid => this.changeTiles(body => resizeTiles(body, grid)),
      ),
    )
  }

  @computed get cHideEditor(): boolean {
    const { cActiveContact, oActiveGuestContactOnline } = this._session.selectionStore
    return Boolean(cActiveContact?.deleted) || oActiveGuestContactOnline === false
  }
  @computedStruct get cGrid(): TileGrid {
    const { oChatGridLayout, oChatGridSize } = this._session.userSettingsStore
    return { layout: oChatGridLayout, size: oChatGridSize }
  }

  @actionBound @log('value') setShowDeleteWarning(value: boolean) {
    this.oShowDeleteWarning = value
  }

  @actionBound openPreview() {
    this.oPreview = this._editorStore.oEditor?.getPage() ?? null
  }
  @actionBound closePreview() {
    this.oPreview = null
  }

  /** Opens the actions of the tile whose button is pressed; the same press closes them. True when it was one. */
  @actionBound toggleTileActions(target: Element): boolean {
    const tile = target.closest(TILE_BUTTONS)?.closest<HTMLElement>(TILES)
    if (!tile) return false
    if (this.oTileActions?.tile === tile) this.closeTileActions()
    else this.openTileActions(tile)
    return true
  }

  /** A tile that is selected by itself. */
  getChosenTile(): HTMLElement | null {
    const range = this._editorStore.oEditor?.getRange()
    const tile = range && !range.collapsed && getElementAt(range)
    if (!tile || !tile.matches(TILES)) return null
    return range.startContainer === range.endContainer && range.endOffset === range.startOffset + 1 ? tile : null
  }

  @actionBound @log() openTileActions(tile: HTMLElement) {
    const field = this._editorStore.oEditor
    const button = tile.querySelector(TILE_BUTTONS)
    if (!field || !button) return
    const { left, top } = field.frame.getBoundingClientRect()
    const { x, y, width, height } = button.getBoundingClientRect()
    field.select(tile)
    this.oTileActions = { tile, box: { left: left + x, top: top + y, width, height } }
  }

  @actionBound @log() closeTileActions() {
    this.oTileActions = null
  }

  /** As if somebody had selected the tile and pressed the keys for it. */
  @actionBound @log('command') runOnTile(command: 'copy' | 'delete') {
    const field = this._editorStore.oEditor
    const tile = this.oTileActions?.tile
    if (!field || !tile) return
    field.focus() // closes the actions
    field.select(tile)
    field.run(command)
  }

  /** The tile in which the selection stands goes as a whole. */
  @actionBound @log() deleteSelection() {
    const field = this._editorStore.oEditor
    if (!field) return
    const tile = getElementAt(field.getRange())?.closest(TILES)
    if (tile) field.select(tile)
    field.run('delete')
  }

  @actionBound @log() reset() {
    this.oShowDeleteWarning = false
    this.oTileActions = null
  }

  /** More images have come to a series whose tile is there. */
  showSeriesLength(url: string, length: number) {
    this.changeTiles(body => {
      for (const tile of body.querySelectorAll<HTMLElement>(`.${FILE_TILE}[data-dicom]`)) {
        const shown = tile.dataset.url === url && tile.querySelector(`.${SERIES_LENGTH}`)
        if (shown) shown.textContent = String(length)
      }
    })
  }

  private changeTiles(change: (body: HTMLElement) => void) {
    const field = this._editorStore.oEditor
    if (!field) return
    field.amend(() => change(field.body))
    field.fit()
    this._editorStore.updateContent()
  }
}
