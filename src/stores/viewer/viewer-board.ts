import {
  actionBound,
  compareStructural,
  computed,
  computedStruct,
  observable,
  observableRef,
  reaction,
  runInAction,
  when,
} from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { debounce } from 'src/core/concurrency/debounce'
import { bind, log } from 'src/core/base/decorators'
import { PanelId } from 'src/core/base/panel-id'
import {
  TileName,
  VIEWER_LAYOUTS,
  type ViewerLayout,
  ViewerSourceOrigin,
  ViewMode,
} from 'src/core/viewer/viewer-sources'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import type { SessionStore } from '../session/session-store'
import { countSegments } from '../transfer/peer-messages'
import { chooseLayout } from './active-layout'
import { ApproachedSeries } from './images/approached-series'
import { findPartner } from './images/plane-pairs'
import { type PlaneFile, splitSeries } from './images/viewer-cs-dicom-biplane'
import { PanelOpener } from './panel-opener'
import { findArrived, releaseAddresses } from './sources/chat-sources'
import { readDraftSources } from './sources/draft-sources'
import { PressedSource } from './sources/pressed-source'
import type { ReceivingFiles } from './sources/receiving-files'
import { showSource } from './sources/source-stores'
import { getSourceOrder, type SortedThumb, sortThumbs } from './strip'
import { StripPaging } from './strip-paging'
import { BoardBinds } from './tools/board-binds'
import {
  arrangeTiles,
  fillTiles,
  getTileGrid,
  getVisibleTiles,
  keepSources,
  moveSource,
  NO_TILES,
  putSource,
  type TileGrid,
  type Tiles,
} from './tiles'
import { isOf, type ShownSource, type SourceBinds, type ViewerSource } from './sources/viewer-source'
import { ViewerCsSave } from './tools/viewer-cs-save'
import { ViewerScreenshots } from './tools/viewer-screenshots'

const { Chat, Editor } = ViewerSourceOrigin

/** Since the last change: who cuts a file out of a message may put it elsewhere. */
const FOLLOW_DELAY_MS = 3000
const TILE_NAMES = Object.values(TileName)

/** The files that are on show, and the tiles in which some of them stand. */
export class ViewerBoard extends BaseStore {
  @observableRef accessor oSrcList: readonly ShownSource[] = []
  @observable accessor oPlace = Chat
  @observableRef accessor oTiles: Tiles = NO_TILES
  @observable accessor oSelectedLayout: ViewerLayout = ViewerAction.LayoutOneTile
  /** Of the place that the tiles share. */
  @observableRef accessor oPanelSize = { width: 0, height: 0 }

  readonly screenshots = new ViewerScreenshots(this)
  readonly _viewerCsSaveStore = new ViewerCsSave(this, this.screenshots)
  readonly paging = new StripPaging(this)
  private readonly binds = new BoardBinds(this)
  readonly applyBind = this.binds.applyBind
  readonly isBindOn = this.binds.isBindOn
  readonly panel: PanelOpener
  readonly pressed: PressedSource
  readonly approached: ApproachedSeries
  /** Once for each session: screens are seldom made for a diagnosis. */
  @observable accessor oShowNotDiagnosticMsg: boolean
  /** The message whose files are on show was sent, thrown away or deleted: what is still there waits for an answer. */
  @observable private accessor oIsOrphaned = false
  private readonly followSoon = debounce(() => this.followDraft(), FOLLOW_DELAY_MS)

  constructor(
    readonly _session: SessionStore,
    private readonly receiving: ReceivingFiles,
  ) {
    super('ViewerBoard')
    this.panel = new PanelOpener(_session)
    this.pressed = new PressedSource(_session)
    this.approached = new ApproachedSeries(_session, id => this.oSrcList.some(isOf(id)))
    this.oShowNotDiagnosticMsg = _session.userSettingsStore.oViewerShowNotDiagnosticMsg
    const isFollowing = () => this.oPlace === Editor && this.oSrcList.length > 0 && !this.oIsOrphaned
    const getDraft = () => (isFollowing() ? _session.editorStore.oContent : null)
    this.setupReactions(
      receiving.listen(hash => void this.takeArrived(hash)),
      // What was sent or thrown away is gone at once.
      reaction(getDraft, draft => draft === '' && void this.leaveMessage()),
      // What had to wait for an answer, or for somebody who sees the question, comes then.
      reaction(
        () => [getDraft(), this._viewerCsSaveStore.cSaving, _session.panelsStore.isInSight(PanelId.Viewer)],
        ([draft]) => draft && this.followSoon(),
        { equals: compareStructural },
      ),
    )
  }

  @computedStruct get cTileGrid(): TileGrid {
    return getTileGrid(this.oSelectedLayout, this.oPanelSize.width)
  }
  @computed get cSortedThumbs(): SortedThumb[] {
    return sortThumbs(this.oSrcList, this.oPlace)
  }
  @computed get cOrder(): string[] {
    return getSourceOrder(this.cSortedThumbs)
  }
  @computed get cActiveSrc(): ShownSource | null {
    return this.getSrcByTile(this.oTiles.active)
  }
  @computed get cActiveBindsStore(): SourceBinds | null {
    return this.cActiveSrc?.store?.oBindsStore ?? null
  }

  /** Somebody would lose what they have drawn or measured. */
  @computed get cHasMarks(): boolean {
    return TILE_NAMES.some(this._viewerCsSaveStore.hasChanges)
  }

  /** Pictures of what is on show can't go into the message to which it belongs. */
  get isMessageOver(): boolean {
    return this.oPlace === Chat || this.oIsOrphaned
  }

  getSrcById = (id: string | undefined): ShownSource | null => this.oSrcList.find(source => source.id === id) ?? null
  getSrcByTile = (tile: TileName): ShownSource | null => this.getSrcById(this.oTiles.sources[tile])

  /** In per cent; null for what isn't on its way. */
  getProgress({ fileHash, size, srcs }: ViewerSource): number | null {
    const segments = srcs[0] || !fileHash ? undefined : this.receiving.oSegments.get(fileHash)
    return segments === undefined ? null : Math.min((segments / countSegments(size)) * 100, 100)
  }

  /**
   * Takes the place of everything that was on show. Addresses of files in the chat belong to the viewer from now on.
   * False when nobody has said yet what becomes of marks there.
   */
  @bind @log() async view(
    sources: readonly ViewerSource[],
    place: ViewerSourceOrigin,
    activeId?: string,
  ): Promise<boolean> {
    return this.changeTiles(
      () => NO_TILES,
      () => this.open(sources, place, activeId),
    )
  }

  private open(sources: readonly ViewerSource[], place: ViewerSourceOrigin, activeId?: string) {
    this.clear()
    this.oPlace = place
    this.oSrcList = sources.map(this.pressed.take)
    this.panel.open()
    const first = this.getSrcById(activeId ?? this.cOrder[0])
    if (first) {
      const { panelsStore, viewerStore } = this._session
      this.oSelectedLayout = chooseLayout(viewerStore, first, this.oSrcList, panelsStore.getComingWidth(PanelId.Viewer))
      this.setTiles(fillTiles(first.id, this.cTileGrid.count, this.cOrder))
    }
    // What arrived while the sources were read was told to nobody.
    for (const { fileHash, srcs } of sources) if (fileHash && !srcs[0]) void this.takeArrived(fileHash)
  }

  /** Behind another one, or as the last. */
  @actionBound @log('source', 'after') addSrc(source: ViewerSource, after: string) {
    const place = this.oSrcList.findIndex(({ id }) => id === after) + 1 || this.oSrcList.length
    this.oSrcList = this.oSrcList.toSpliced(place, 0, showSource(this._session, source))
  }

  /** Where it is in sight already, it only becomes the active one. */
  @actionBound @log('id') openExistingSrc(id: string) {
    const { sources } = this.oTiles
    const tile = getVisibleTiles(this.cTileGrid.count).find(name =>
      this.oSrcList.some(source => source.id === sources[name] && isOf(id)(source)),
    )
    if (tile) this.setActiveTile(tile)
    else void this.showInTile(this.oSrcList.find(isOf(id))?.id ?? id)
    this.panel.open()
  }

  @bind @log('id', 'tile') async showInTile(id: string, tile = this.oTiles.active): Promise<boolean> {
    const partner = findPartner(this.oSrcList, this.oTiles, id, tile)
    if (partner && this.oSelectedLayout === ViewerAction.LayoutOneTile) {
      this.oSelectedLayout = ViewerAction.LayoutTwoTiles
    }
    return this.changeTiles(() => {
      if (!this.getSrcById(id)) return this.oTiles
      const tiles = putSource(this.oTiles, id, tile)
      return partner ? putSource(tiles, partner.id, partner.tile) : tiles
    })
  }
  @bind @log('from', 'to') async moveToTile(from: TileName, to: TileName): Promise<boolean> {
    return this.changeTiles(() => (from === to ? this.oTiles : moveSource(this.oTiles, from, to)))
  }
  @actionBound setActiveTile(active: TileName) {
    if (active !== this.oTiles.active) this.oTiles = { ...this.oTiles, active }
  }
  @bind @log('layout') async updateSelectedLayout(layout: ViewerLayout): Promise<boolean> {
    const { count } = VIEWER_LAYOUTS[layout]
    return this.changeTiles(
      () => arrangeTiles(this.oTiles, count, this.cOrder),
      () => (this.oSelectedLayout = layout),
    )
  }
  @actionBound endNotDiagnosticMsg() {
    this.oShowNotDiagnosticMsg = false
  }
  @actionBound updatePanelSize(size: { width: number; height: number }) {
    if (size.width) this.oPanelSize = size
  }

  /** Asks first what becomes of marks that would go. False when somebody is being asked already. */
  private async changeTiles(plan: () => Tiles, apply?: () => void): Promise<boolean> {
    const findLeaving = () => {
      const next = plan().sources
      const { sources } = this.oTiles
      return TILE_NAMES.filter(tile => sources[tile] && sources[tile] !== next[tile])
    }
    const settled = this.settleMarks(findLeaving)
    if (settled !== true && !(await settled)) return false
    runInAction(() => {
      this.setTiles(plan())
      apply?.()
    })
    return true
  }

  /** True at once where nothing can be lost. `findTiles`: while somebody answers, others may have come. */
  private settleMarks(findTiles: () => readonly TileName[], comesByItself = false): true | Promise<boolean> {
    const settled = this._viewerCsSaveStore.handleSaveActionsForTilesList(findTiles(), true, comesByItself)
    return settled === true || settled.then(isSettled => isSettled && this.settleMarks(findTiles, comesByItself))
  }
  private settleSource(id: string) {
    return this.settleMarks(() => TILE_NAMES.filter(tile => this.getSrcByTile(tile)?.id === id))
  }

  /** As the browser draws it by itself. */
  @bind @log('id') showPlain(id: string) {
    const source = this.getSrcById(id)
    if (source) this.replace(source, showSource(this._session, source, ViewMode.Image))
  }

  /** Whatever it is, as a text. */
  @bind @log('id') async showAnyway(id: string) {
    const settled = this.settleSource(id)
    if (settled !== true && !(await settled)) return
    const source = this.getSrcById(id)
    if (!source) return
    const shown = showSource(this._session, source, ViewMode.Text)
    this.replace(source, shown)
    await shown.store?.loadTile(this.oTiles.active)
    if (shown.store?.oError) BaseStore.emitError({ message: 'flash.errors.file_not_shown_as_text' })
  }

  /** An archive that could not be reached may be there again. */
  @bind @log('id') async tryAgain(id: string) {
    const settled = this.settleSource(id)
    if (settled !== true && !(await settled)) return
    const source = this.getSrcById(id)
    if (source) this.replace(source, showSource(this._session, source))
  }

  /** What is being written is still where it came from. */
  canSave = ({ srcs }: ViewerSource): boolean => this.oPlace === Chat && Boolean(srcs[0])

  /** Both views of a series are one file. */
  @bind @log('id') async saveFile(id: string) {
    const file = await this._session.db.File.read.single(this.getSrcById(id)?.seriesId ?? id)
    if (file) await this._session.chatStore._chatFileSaveStore.saveFile(file)
  }

  @bind @log() async closeViewerPanel(): Promise<boolean> {
    return this.changeTiles(() => NO_TILES, this.close)
  }

  /**
   * Before the message being written is sent or emptied: marks on its images may be meant for it. True at once where there
   * are none; false while somebody is being asked already.
   */
  leaveDraft(isSent: boolean): true | Promise<boolean> {
    return (
      this.oPlace !== Editor ||
      this.oIsOrphaned ||
      this._viewerCsSaveStore.handleSaveActionsForTilesList(TILE_NAMES, isSent)
    )
  }

  /** What is on show goes as soon as nobody can lose what they have drawn on it. */
  @bind @log() async leaveMessage(): Promise<void> {
    this.setOrphaned(true)
    this.screenshots.resetPendingScreenshotSelection()
    if (this._viewerCsSaveStore.cSaving) await when(() => !this._viewerCsSaveStore.cSaving)
    if (this.oIsOrphaned) await this.closeViewerPanel()
  }

  /** Whatever stands there. */
  @actionBound @log() close() {
    this.clear()
    this.panel.giveBack()
  }

  private clear() {
    const sources = this.oSrcList
    this.screenshots.resetPendingScreenshotSelection()
    this.setTiles(NO_TILES)
    this.oSelectedLayout = ViewerAction.LayoutOneTile
    this.oSrcList = []
    this.oIsOrphaned = false
    for (const source of sources) this.release(source)
  }

  private release({ store, ...source }: ShownSource) {
    store?.destroy()
    if (this.oPlace === Chat) releaseAddresses(source)
  }

  @actionBound private setTiles(next: Tiles) {
    const { sources } = this.oTiles
    this.oTiles = next
    for (const tile of TILE_NAMES) {
      if (sources[tile] === next.sources[tile]) continue
      this._viewerCsSaveStore.discardSaveActionsForTiles([tile])
      this.getSrcById(sources[tile])?.store?.resetTile?.(tile)
      this.load(tile)
    }
  }

  private load(tile: TileName) {
    const source = this.getSrcByTile(tile)
    source?.store?.loadTile(tile).catch(error => {
      console.error('A file can’t be shown', error)
      source.store?.viewError()
    })
  }

  /** Of each pair of views, both become sources; the newest pair takes the place of the series. */
  @actionBound splitSeries(id: string, files: readonly PlaneFile[]) {
    const whole = this.getSrcById(id)
    if (!whole) return
    const tiles = TILE_NAMES.filter(tile => this.oTiles.sources[tile] === id)
    const views = splitSeries(this._session, whole, files)
    this.oSrcList = this.oSrcList.flatMap(source => (source === whole ? views : [source]))
    whole.store?.destroy()
    if (this.oPlace === Chat) releaseAddresses({ srcs: [], thumbSrc: whole.thumbSrc }) // each has a picture of its own
    const newest = this.cSortedThumbs.find(({ id }) => views.some(view => view.id === id)) ?? views[0]
    for (const tile of tiles) void this.showInTile(newest.id, tile)
  }

  @actionBound private replace(old: ShownSource, source: ShownSource) {
    this.oSrcList = this.oSrcList.map(other => (other === old ? source : other))
    old.store?.destroy()
    for (const tile of TILE_NAMES) if (this.oTiles.sources[tile] === source.id) this.load(tile)
  }

  /** A series that has got more images is another file. What is drawn on the one that is shown is asked about first. */
  private async renew(id: string) {
    const findTiles = () =>
      TILE_NAMES.filter(tile => [this.getSrcByTile(tile)].some(source => source && isOf(id)(source)))
    const canAsk = !this._viewerCsSaveStore.cSaving && this._session.panelsStore.isInSight(PanelId.Viewer)
    if (!canAsk && findTiles().some(this._viewerCsSaveStore.hasChanges)) return
    const settled = this.settleMarks(findTiles, true)
    if (settled !== true && !(await settled)) return
    const source = this.oPlace === Editor && !this.oIsOrphaned && this.readDraft().find(file => file.id === id)
    const views = this.oSrcList.filter(isOf(id)) // all that were taken from the series, or itself
    const [first] = views
    if (!source || !first || first.draftFile === source.draftFile) return
    const isView = (id: string | undefined) => views.some(view => view.id === id)
    const tiles = findTiles()
    const series = showSource(this._session, source)
    if (first.id === source.id) return this.replace(first, series)
    runInAction(() => {
      this.setTiles(keepSources(this.oTiles, id => !isView(id)))
      this.oSrcList = this.oSrcList.flatMap(other => (other === first ? series : isView(other.id) ? [] : other))
      for (const { store } of views) store?.destroy()
      if (tiles[0]) this.setTiles(putSource(this.oTiles, source.id, tiles[0]))
    })
  }

  private async takeArrived(hash: string) {
    const isWaiting = ({ fileHash, srcs }: ShownSource) => fileHash === hash && !srcs[0]
    for (const waiting of this.oSrcList.filter(isWaiting)) {
      try {
        const content = await findArrived(this._session.db, waiting)
        const current = this.getSrcById(waiting.id)
        if (!content.srcs[0]) continue
        if (!current || current.srcs !== waiting.srcs) releaseAddresses(content)
        else {
          this.replace(current, showSource(this._session, { ...current, ...content }))
          if (content.thumbSrc) releaseAddresses({ srcs: [], thumbSrc: current.thumbSrc })
        }
      } catch (error) {
        console.error('A file that has arrived is not shown', error)
      }
    }
  }

  /** The files of the message that is being written. */
  readDraft(): ViewerSource[] {
    const { editorStore } = this._session
    return readDraftSources(editorStore.oContent, editorStore._editorFilesStore.urlToFileInput)
  }

  /** `replaced`: by which new source each of them is followed in its tiles. */
  @actionBound followDraft(replaced: ReadonlyMap<string, string> = new Map()) {
    if (this.oPlace !== Editor || this.oIsOrphaned) return
    const sources = this.readDraft()
    // What somebody has drawn on stays, also without its file's tile: that may come back, or they are asked when they leave.
    const marked = TILE_NAMES.filter(this._viewerCsSaveStore.hasChanges)
    if (!sources.length && !marked.length) return this.close()
    const free = TILE_NAMES.filter(tile => !marked.includes(tile))
    const successors = free.map(tile => [tile, replaced.get(this.oTiles.sources[tile] ?? '')] as const)
    const find = (id: string) => this.oSrcList.filter(isOf(id))
    const held = marked.map(tile => this.getSrcByTile(tile)!)
    const kept = new Set([...sources.flatMap(({ id }) => find(id)), ...held])
    const gone = this.oSrcList.filter(source => !kept.has(source))
    this.setTiles(keepSources(this.oTiles, id => kept.has(this.getSrcById(id)!)))
    const listed = sources.flatMap(source => {
      const shown = find(source.id)
      return shown.length ? shown : [showSource(this._session, source)]
    })
    this.oSrcList = [...new Set([...listed, ...held])]
    for (const source of gone) this.release(source)
    for (const { id, draftFile } of sources) if (find(id)[0]?.draftFile !== draftFile) void this.renew(id)
    for (const [tile, id] of successors) if (id) this.setTiles(putSource(this.oTiles, id, tile))
  }

  @actionBound private setOrphaned(value: boolean) {
    this.oIsOrphaned = value
  }

  @bind override destroy() {
    super.destroy()
    this.followSoon.cancel()
    this._viewerCsSaveStore.destroy()
    this.pressed.drop()
    this.approached.leave()
    this.clear()
  }
}
