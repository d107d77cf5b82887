import type { DataSet } from 'dicom-parser'
import { actionBound, computed, observable, observableRef, observableStruct } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import { type ImageFacts, readImageFacts } from 'src/imaging/pixels/image-facts'
import { goToImage, type Look, readLook, readView, restoreLook, type View } from 'src/imaging/pixels/looks'
import { closeViewport, drawAtOnce, openViewport, resizeViewports } from 'src/imaging/pixels/toolkit'
import { bringTextsBack, readSight } from 'src/imaging/pixels/sight'
import { findAnnotation, removeAnnotation } from 'src/imaging/pixels/tools'
import { VIEW_ACTIONS, zoomBy } from 'src/imaging/pixels/view-actions'
import { CsToolStore } from '../tools/cs-tool-store'
import { CsAnnotations, type Marks } from './cs-annotations'
import type { CsRenderer } from './cs-renderer'

type Viewport = ReturnType<typeof openViewport>
type Image = ReturnType<Viewport['getCornerstoneImage']>
/** Twice in and twice out is where it was. */
const ZOOM_STEP = 1.1
/** Then the image is a third as large. */
const MOST_STEPS_OUT = 12
const NOWHERE = -1

/** Two for the same place are not the same: another image may stand there by then. */
type Request = { index: number }
/** What somebody has done to an image, as it was at a moment. */
export type ActionsLog = { index: number; view: View | null; marks: Marks }
type CtxMenu = { antnId: string; left: number; top: number }

/** What one tile shows of the images of a source. */
export class CsRendererViewportStore extends BaseStore {
  readonly id = crypto.randomUUID()
  /** The image that somebody wants to see. */
  @observable accessor oStackIndex = 0
  /** The image that is drawn; null before the first. */
  @observable accessor oShownIndex: number | null = null
  /** The same, as Cornerstone has it: another one stands at its place once the images are in order. */
  @observableRef private accessor oShownImage: Image | undefined
  /** How it is drawn. */
  @observableStruct accessor oView: View | null = null
  /** How it was drawn at first, or when it was last saved. */
  @observableStruct private accessor oSavedView: View | null = null
  /** Of something drawn on the image. */
  @observableRef accessor oCtxMenu: CtxMenu | null = null
  readonly _toolStore = new CsToolStore(this)
  private readonly annotations = new CsAnnotations(
    this.id,
    id => this.findPlace(id),
    index => void this.stay(index),
  )
  private viewport: Viewport | undefined
  private element: HTMLDivElement | undefined
  private leaveTools: (() => void) | undefined
  /** From the last time that it was on the page. */
  private look: Look | undefined
  /** The images among which the viewport finds its own, in their order. */
  private stack: readonly string[] | undefined
  private requests = 0
  private answered = 0
  private next: Request | null = null
  /** The image about which somebody is being asked. */
  private held: string | null = null

  constructor(readonly renderer: CsRenderer) {
    super('CsRendererViewport')
  }

  /** The image that somebody wants to see can't be read. */
  @computed get cIsBroken(): boolean {
    return this.renderer.oFailed.has(this.oStackIndex)
  }
  get oAnnotations() {
    return this.annotations.oMarks
  }
  @computed get oMadeInvert(): boolean {
    return Boolean(this.oView && this.oSavedView && this.oView.isInverted !== this.oSavedView.isInverted)
  }
  @computed get oMadeWindowLevelChange(): boolean {
    const [now, before] = [this.oView?.window, this.oSavedView?.window]
    return Boolean(now && before && (now.width !== before.width || now.center !== before.center))
  }

  /** Answers what takes it back: the element leaves the page. */
  @bind updateContainer(element: HTMLDivElement) {
    this.element = element
    this.viewport = openViewport(this.id, element, this.updateView)
    this.leaveTools = this._toolStore.tools.use(this.viewport)
    void this.updateStackIndex(this.oStackIndex)
    return () => this.close()
  }

  /** The element has another size now. */
  @bind makeResize() {
    if (this.viewport) resizeViewports(this.showHeld)
  }

  @bind @log() zoomIn() {
    this.change(zoomBy(ZOOM_STEP))
  }
  @bind @log() zoomOut() {
    this.change(zoomBy(1 / ZOOM_STEP))
  }
  @bind @log('action') applyAction(action: ViewerAction) {
    const change = VIEW_ACTIONS[action]
    if (change) this.change(change)
    if (action !== ViewerAction.MiscReset) return
    this._toolStore.tools.stop()
    this.annotations.removeAll()
    void this.updateStackIndex(0)
  }

  /** The image as Cornerstone has it. */
  getImageData() {
    return this.oShownImage
  }

  /** Of the image that is drawn. */
  @computed get cFacts(): ImageFacts | null {
    const dataset = this.cIsBroken ? undefined : this.getDataset()
    return dataset ? readImageFacts(dataset) : null
  }

  /** What the file says of the image. */
  getDataset() {
    return (this.getImageData() as { data?: DataSet } | undefined)?.data
  }

  /** All of the image at a place; other tiles may show it, too. */
  private readActionsLog(index: number): ActionsLog {
    const marks = [...this.renderer.oViewports.values()].flatMap(({ oAnnotations }) => [...oAnnotations])
    return { index, view: this.oView, marks: new Map(marks.filter(([, { stackIndex }]) => stackIndex === index)) }
  }
  /** The same of the image about which somebody is being asked: it may have got another place meanwhile. */
  readHeldActions(): ActionsLog {
    return this.readActionsLog(this.findPlace(this.held ?? undefined))
  }
  /** Only what a picture of the tile would hold now. */
  readSeenActions(): ActionsLog {
    const { viewport } = this
    // Behind the word that an image is damaged, the one before keeps its place.
    const log = this.readActionsLog(this.cIsBroken ? NOWHERE : (this.oShownIndex ?? this.oStackIndex))
    const isKept = (id: string) => {
      if (!viewport) return false
      const { isSeen, isWhole, isReadable } = readSight(id, viewport)
      // Of the image that somebody is asked about, as much is in sight as there can be.
      return this.held ? isSeen : isWhole && isReadable
    }
    return { ...log, marks: new Map([...log.marks].filter(([id]) => isKept(id))) }
  }
  /** That is kept somewhere, or its author wants none of it; not what was done since. */
  @actionBound resetActionsLog({ view, marks }: ActionsLog) {
    this.oSavedView = view
    for (const { annotations } of this.renderer.oViewports.values()) annotations.markAsSaved(marks)
  }

  private findPlace(imageId?: string): number {
    const place = imageId ? this.renderer.imageIds.indexOf(imageId) : -1
    return place < 0 ? (this.oShownIndex ?? this.oStackIndex) : place
  }

  /** Somebody draws on an image, or is asked about it: no film takes it away, nor another one that is on its way. */
  private stay(index: number): Promise<void> | undefined {
    // Of two views, the second one may have begun a film before the first was there.
    for (const { _toolStore } of [this, this.renderer.findFilm(this)]) _toolStore.toggleCinePlayState(false)
    return this.oStackIndex === index && this.oShownIndex === index ? undefined : this.updateStackIndex(index)
  }

  /** Shows this image with all marks on it and no other one, until it is called with null. */
  @bind @log('index') async hold(index: number | null): Promise<void> {
    this.held = index === null ? null : this.renderer.imageIds[index]
    if (index === null) return
    await this.stay(index)
    this.showHeld()
  }

  /** Of the image about which somebody is asked all marks are in sight, whatever has become of its tile. */
  @bind private showHeld() {
    if (this.held && this.viewport && this.oShownIndex !== null) this.showWhole(this.viewport)
  }

  private showWhole(viewport: Viewport) {
    const marks = [...this.readHeldActions().marks.keys()]
    const isEach = (sight: 'isWhole' | 'isReadable') => marks.every(id => readSight(id, viewport)[sight])
    if (isEach('isWhole') && isEach('isReadable')) return
    this.applyAction(ViewerAction.ZoomFitScreen)
    // Arrows may begin beside the image.
    for (let steps = 0; steps < MOST_STEPS_OUT && !isEach('isWhole'); steps++) this.zoomOut()
    bringTextsBack(marks, viewport)
  }

  private change(apply: (viewport: Viewport) => void) {
    if (!this.viewport || this.oShownIndex === null) return
    apply(this.viewport)
    this.viewport.render()
  }

  @bind @log('index') async updateStackIndex(index: number): Promise<void> {
    const place = this.held ? this.findPlace(this.held) : index
    const wanted = Math.max(0, Math.min(place, this.renderer.imageIds.length - 1))
    // What somebody is drawing ends on the image on which it began.
    if (this.oShownImage && this.renderer.imageIds[wanted] !== this.oShownImage.imageId) this._toolStore.tools.stop()
    this.setStackIndex(wanted)
    const request = ++this.requests
    const isThere = await this.renderer.load(wanted)
    // An image that has taken longer than a later one would jump back.
    if (!isThere || request < this.answered) return
    this.answered = request
    await this.draw(wanted)
  }

  /** The images have other places now. Who has neither gone anywhere yet nor drawn anything wants to see the first one. */
  @actionBound follow(findPlace: (index: number) => number) {
    this.annotations.follow(findPlace)
    if (this.viewport && this.stack) this.look = readLook(this.viewport)
    const stays = this.oStackIndex || this.oAnnotations.size
    void this.updateStackIndex(stays && findPlace(this.oStackIndex))
  }

  /** One after the other, only the newest of those that wait. */
  private async draw(index: number) {
    const { viewport } = this
    if (!viewport) return
    const isDrawing = this.next !== null
    this.next = { index }
    if (isDrawing) return
    try {
      for (let drawn: Request | null = null; drawn !== this.next; ) {
        drawn = this.next
        await this.drawNext(viewport, drawn.index)
      }
    } catch (error) {
      if (this.viewport === viewport) throw error
    } finally {
      if (this.viewport === viewport) this.next = null
    }
  }

  private async drawNext(viewport: Viewport, index: number) {
    const { imageIds } = this.renderer
    const isFirst = this.stack !== imageIds
    if (isFirst) await viewport.setStack([...imageIds], index)
    else await goToImage(viewport, index)
    if (this.viewport !== viewport) return
    const image = viewport.getCornerstoneImage()
    const isThere = image?.imageId === imageIds[index]
    this.stack = isThere ? imageIds : undefined
    // What has left the memory meanwhile and can't be read again: Cornerstone goes on showing the image before it.
    if (!isThere) return this.renderer.setFailed(imageIds[index], true)
    if (isFirst && this.look) restoreLook(viewport, this.look)
    this.setShown(index, image)
    if (isFirst) drawAtOnce(viewport)
    else viewport.render()
    if (isFirst) this.showHeld() // the question may have come while somebody else had the window
  }

  /** What is drawn at the pointer, or so near to it, can be removed. */
  @actionBound openCtxMenu({ clientX: left, clientY: top }: Pick<MouseEvent, 'clientX' | 'clientY'>, reach?: number) {
    if (!this.element || this.oShownIndex === null || this.cIsBroken) return
    const box = this.element.getBoundingClientRect()
    const antnId = findAnnotation(this.element, left - box.left, top - box.top, reach)
    this.oCtxMenu = antnId ? { antnId, left, top } : null
  }
  @actionBound closeCtxMenu() {
    this.oCtxMenu = null
  }
  @bind removeAnnotationFromCtxMenu() {
    if (this.oCtxMenu) removeAnnotation(this.oCtxMenu.antnId)
    this.viewport?.render()
    this.closeCtxMenu()
  }

  @actionBound private updateView() {
    this.oView = this.viewport && this.oShownIndex !== null ? readView(this.viewport) : null
    this.oSavedView ??= this.oView
    if (this.oShownIndex !== null && !this.renderer.hasBegun) setTimeout(this.renderer.goOn) // the page is drawn first
  }
  @actionBound private setStackIndex(value: number) {
    this.oStackIndex = value
  }
  @actionBound private setShown(index: number | null, image?: Image) {
    this.oShownIndex = index
    this.oShownImage = image
  }

  private close() {
    if (!this.viewport) return
    if (this.oShownIndex !== null) this.look = readLook(this.viewport)
    this.leaveTools?.()
    this.viewport = undefined
    this.stack = undefined
    this.next = null
    this.setShown(null)
    closeViewport(this.id)
  }

  @bind override destroy() {
    super.destroy()
    this.close()
    this.annotations.destroy()
    this._toolStore.destroy()
  }
}
