import { actionBound, observable, observableStruct } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import type { ViewerAction } from 'src/core/viewer/viewer-tools'
import { closeViewport, moveWindow, openViewport, readView, resizeViewports, type View } from 'src/imaging/toolkit'
import { moveBy, VIEW_ACTIONS, zoomBy } from 'src/imaging/view-actions'
import type { CsDicomRendererStore } from './cs-dicom-renderer-store'

type Viewport = ReturnType<typeof openViewport>

/** What one tile shows of a series. */
export class CsRendererViewportStore extends BaseStore {
  readonly id = crypto.randomUUID()
  /** The image that somebody wants to see. */
  @observable accessor oStackIndex = 0
  /** The image that is drawn; null before the first. */
  @observable accessor oShownIndex: number | null = null
  /** How it is drawn. */
  @observableStruct accessor oView: View | null = null
  private viewport: Viewport | undefined
  private hasStack = false
  private requests = 0
  private answered = 0
  private next: number | null = null

  constructor(private readonly renderer: CsDicomRendererStore) {
    super('CsRendererViewport')
  }

  /** Answers what takes it back: the element leaves the page. */
  @bind updateContainer(element: HTMLDivElement) {
    this.viewport = openViewport(this.id, element, this.updateView)
    this.hasStack = false
    void this.updateStackIndex(this.oStackIndex)
    return () => this.close()
  }

  /** The element has another size now. */
  @bind makeResize() {
    if (this.viewport) resizeViewports()
  }

  @bind zoomBy(factor: number) {
    this.change(zoomBy(factor))
  }
  @bind moveBy(x: number, y: number) {
    this.change(moveBy(x, y))
  }
  /** By parts of everything that the image holds. */
  @bind windowBy(wider: number, higher: number) {
    this.change(viewport => moveWindow(viewport, wider, higher))
  }
  @bind @log('action') applyAction(action: ViewerAction) {
    const change = VIEW_ACTIONS[action]
    if (change) this.change(change)
  }

  /** The image as the toolkit has it. */
  getImageData() {
    return this.viewport?.getCornerstoneImage()
  }

  private change(apply: (viewport: Viewport) => void) {
    if (!this.viewport || this.oShownIndex === null) return
    apply(this.viewport)
    this.viewport.render()
  }

  @bind @log('index') async updateStackIndex(index: number): Promise<void> {
    const wanted = Math.max(0, Math.min(index, this.renderer.imageIds.length - 1))
    this.setStackIndex(wanted)
    const request = ++this.requests
    const isThere = await this.renderer.load(wanted)
    // An image that has taken longer than a later one would jump back.
    if (!isThere || request < this.answered) return
    this.answered = request
    await this.draw(wanted)
  }

  /** One after the other, only the newest of those that wait. */
  private async draw(index: number) {
    const isDrawing = this.next !== null
    this.next = index
    if (isDrawing) return
    try {
      for (let drawn = -1; this.viewport && drawn !== this.next; ) {
        drawn = this.next
        if (this.hasStack) await this.viewport.setImageIdIndex(drawn)
        else await this.viewport.setStack([...this.renderer.imageIds], drawn)
        this.hasStack = true
        this.setShownIndex(drawn)
        this.viewport?.render()
      }
    } finally {
      this.next = null
    }
  }

  @actionBound private updateView() {
    this.oView = this.viewport && this.oShownIndex !== null ? readView(this.viewport) : null
  }
  @actionBound private setStackIndex(value: number) {
    this.oStackIndex = value
  }
  @actionBound private setShownIndex(value: number | null) {
    this.oShownIndex = value
  }

  private close() {
    if (!this.viewport) return
    this.viewport = undefined
    this.setShownIndex(null)
    closeViewport(this.id)
  }

  @bind override destroy() {
    super.destroy()
    this.close()
  }
}
