/*
 * Keeps which panels a session shows and how wide they are, and writes that onto their cells.
 * Showing, hiding, a changed window width and a withdrawn feature leave a recalculate request with
 * the wished set; a reaction on it works out what fits, stores the widths in panelsState and
 * updates oVisiblePanels and the cells. That reaction waits for the end of the outermost action,
 * so new requests build on the waiting one. Dragging skips the request and writes widths directly.
 * Layouts side by side are saved to the user's settings after a pause, and destroy releases the
 * window listener.
 */
import { actionBound, computed, computedStruct, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { debounce } from 'src/core/concurrency/debounce'
import { bind, log } from 'src/core/base/decorators'
import { PanelId } from 'src/core/base/panel-id'
import { getReadingDirection } from 'src/core/language/reading-direction'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { dragPanels } from './drag-panels'
import { PANEL_AVAILABILITY } from './panel-availability'
import { getValidVisibility } from './panel-visibility'
import { calculatePanelWidths, resizePanelsToWidth } from './panel-widths'
import { getSlots, hasMaxWidth, PANEL_MIN_WIDTH, PANELS, PANELS_IN_ORDER, type PanelWidths, panelsOf } from './panels'

const PANELS_SAVE_DEBOUNCE_MS = 500
const RESIZING_BODY_CLASS = 'panelResizing'
/** On a panel's cell while its right border can be dragged. */
const HANDLE_VISIBLE_CLASS = 'handleVisible'
/** On a cell with another one before it. */
const DIVIDED_CLASS = 'divided'

/**
 * recalculate asks only whether panels were lost: PanelNotAvailable and PanelHidden keep the old
 * widths for a return, the other two drop them.
 */
enum PanelEvent {
  WindowResized = 'WindowResized',
  PanelNotAvailable = 'PanelNotAvailable',
  PanelShowed = 'PanelShowed',
  PanelHidden = 'PanelHidden',
}

type PanelState = {
  /** The panel's place in the layout, once it is drawn. */
  element: HTMLElement | null
  /** In pixels; 0 is not shown. */
  width: number
  /** The right border can be dragged. */
  resizable: boolean
  /** Counted from the left among the visible panels. */
  index: number | null
}

type RecalculateRequest = { reason: PanelEvent; panels: ReadonlySet<PanelId> }
/**
 * Distances are measured from x and applied to startState, so the moves of one drag don't add up.
 */
type ResizeStart = { index: number; x: number; startState: PanelWidths; lastDelta: number }

const pointerX = (event: MouseEvent | TouchEvent): number | undefined =>
  'touches' in event ? event.touches[0]?.clientX : event.clientX

/** Which panels one session's window shows, and how wide each is. */
export class PanelsStore extends BaseStore {
  static readonly getValidVisibility = getValidVisibility
  static readonly resizePanelsToWidth = resizePanelsToWidth

  readonly _root: RootStore
  /** Not observed: widths go straight onto the cells, so that dragging renders nothing. */
  readonly panelsState = Object.fromEntries(
    Object.values(PanelId).map(panel => [panel, { element: null, width: 0, resizable: false, index: null }]),
  ) as unknown as Record<PanelId, PanelState>
  /**
   * Set by showPanel and cleared when the panel is no longer offered; in a narrow window it wins
   * the slot.
   */
  lockedPanel: PanelId | null = null
  fallbackStaticPanel = PanelId.Home
  /** What a run of window resizes started from. */
  beforeWindowResizedPanels: ReadonlySet<PanelId> | null = null
  /** The widths before the last panel left, for its return. */
  oneStepCache: PanelWidths | null = null
  /**
   * Side panels dragged down to exactly 320 px. They are handed to the width calculation, so that
   * a wider window doesn't widen them again.
   */
  readonly manuallyMinifiedPanels = new Set<PanelId>()
  resizeStart: ResizeStart | null = null
  readonly debouncedSavePanelsState = debounce(() => this.savePanelsState(), PANELS_SAVE_DEBOUNCE_MS)

  @observable accessor oAvailableWidth = window.innerWidth
  /**
   * Null when nothing waits. A new request replaces the waiting one, so it has to take over what
   * that one asked for.
   */
  @observableRef accessor oRecalculateRequest: RecalculateRequest | null = null
  @observableRef accessor oVisiblePanels: ReadonlySet<PanelId> = new Set()
  /**
   * May name a panel that isn't visible; cAlone is null then.
   */
  @observable accessor oFullscreenPanel: PanelId | null = null
  @observable accessor oEnableJobsPanel = false

  constructor(readonly _session: SessionStore) {
    super('Panels')
    this._root = _session._root
    this.setupReactions(
      reaction(() => this.cAvailablePanels, this.handleAvailablePanelsChanged),
      reaction(() => this.oAvailableWidth, this.handleAvailableWidthChanged),
      reaction(
        () => this.oRecalculateRequest,
        request => request && this.recalculate(request),
      ),
    )
    window.addEventListener('resize', this.handleWindowResize)
    this.applyPanelsWidth()
  }

  /**
   * 1600 px give 5 slots, 1280 give 4, 600 give 1, and even less than 320 still 1.
   */
  @computed get cAvailableSlots(): number {
    return getSlots(this.oAvailableWidth)
  }

  /**
   * Compared by content: a changed input that yields the same list starts no reaction.
   */
  @computedStruct get cAvailablePanels(): PanelId[] {
    const { _root: root, _session: own, oEnableJobsPanel: jobsEnabled } = this
    const asked = { root, own, active: root.sessionsStore.cActiveSession, jobsEnabled }
    return PANELS_IN_ORDER.filter(panel => PANEL_AVAILABILITY[panel](asked))
  }

  /**
   * Left to right, whatever the order of showing; moveBorder relies on it, since a border's index
   * counts in this order.
   */
  @computed get cVisiblePanelsArray(): PanelId[] {
    return PANELS_IN_ORDER.filter(panel => this.oVisiblePanels.has(panel))
  }

  @computed get cChatIsVisible(): boolean {
    return this.oVisiblePanels.has(PanelId.Dialog)
  }
  @computed get cNavigatorIsVisible(): boolean {
    return this.oVisiblePanels.has(PanelId.WebApps)
  }
  @computed get cViewerIsVisible(): boolean {
    return this.oVisiblePanels.has(PanelId.Viewer)
  }
  @computed get cJobsIsVisible(): boolean {
    return this.oVisiblePanels.has(PanelId.Jobs)
  }

  /** The only panel in sight, while one fills the window. */
  @computed private get cAlone(): PanelId | null {
    return this.oFullscreenPanel && this.oVisiblePanels.has(this.oFullscreenPanel) ? this.oFullscreenPanel : null
  }

  @bind isInSight(panel: PanelId): boolean {
    return this.cAlone ? panel === this.cAlone : this.oVisiblePanels.has(panel)
  }

  /** What will be visible once a recalculation that waits is done. */
  private get requestedPanels(): ReadonlySet<PanelId> {
    return this.oRecalculateRequest?.panels ?? this.oVisiblePanels
  }

  /**
   * Only losses need a new layout; a panel that is newly offered doesn't open by itself.
   */
  @actionBound private handleAvailablePanelsChanged(available: PanelId[]) {
    if (this.oFullscreenPanel && !available.includes(this.oFullscreenPanel)) this.setFullscreenPanel(null)
    const { passed, failed } = this.getAvailablePanels(this.requestedPanels)
    if (!failed.size) return
    if (this.lockedPanel && failed.has(this.lockedPanel)) this.lockedPanel = null
    this.setRecalculateRequest({ reason: PanelEvent.PanelNotAvailable, panels: passed })
  }

  @actionBound private handleAvailableWidthChanged() {
    // Set by the first resize of a run and kept: shrinking from 1600 to 900 to 500 loses nothing,
    // and back at 1600 the original set is asked for again.
    this.beforeWindowResizedPanels ??= this.requestedPanels
    const { passed } = this.getAvailablePanels(this.beforeWindowResizedPanels)
    this.setRecalculateRequest({ reason: PanelEvent.WindowResized, panels: passed })
  }

  /**
   * The order matters: the old widths are copied before applyPanelsState overwrites them, arrange
   * still needs the previous oneStepCache, and the cells need the new oVisiblePanels when one
   * panel fills the window. Clearing the request triggers the reaction once more, which ignores
   * null.
   */
  @actionBound private recalculate({ reason, panels }: RecalculateRequest) {
    const isReversible = reason === PanelEvent.PanelNotAvailable || reason === PanelEvent.PanelHidden
    const before = isReversible ? this.getCurrentPanelsCache() : null
    const { visible, widths } = this.arrange(panels)
    this.applyPanelsState(widths)
    this.setVisiblePanels(visible)
    this.applyPanelsWidth()
    this.oneStepCache = before
    this.setRecalculateRequest(null)
  }

  /**
   * Assigns no field, so getComingWidth can try a request out. The cached widths count as a return
   * only if they name exactly the visible panels: after Dialog was hidden from Home, Dialog and
   * WebApps, showing it makes three again, and all have a cached width.
   */
  private arrange(panels: ReadonlySet<PanelId>) {
    const visible = getValidVisibility(panels, this.cAvailableSlots, this.lockedPanel, this.fallbackStaticPanel)
    const cache = this.oneStepCache
    const isReturn = cache && panelsOf(cache).length === visible.size && [...visible].every(panel => cache[panel])
    return { visible, widths: isReturn ? cache : this.getCalculatedPanelsState(visible) }
  }

  /** Of a panel that is shown, or about to be: its place may still be on its way. */
  @bind getComingWidth(panel: PanelId): number {
    // The panel fills the window in these cases, so the stored pixels wouldn't tell its width.
    if (this.oFullscreenPanel === panel || this.cAvailableSlots < 2) return this.oAvailableWidth
    const { widths } = this.oRecalculateRequest
      ? this.arrange(this.oRecalculateRequest.panels)
      : { widths: this.getCurrentPanelsCache() }
    return widths[panel] ?? 0
  }

  /** The caller has made the panel available. */
  @actionBound @log('panel') showPanel(panel: PanelId) {
    this.setFullscreenPanel(null)
    // Among panels that are still to be placed, a narrow window may leave this one out.
    if (!this.oRecalculateRequest && this.oVisiblePanels.has(panel)) return
    // This and fallbackStaticPanel aren't observed, so both must be set before the action ends and
    // recalculate reads them.
    this.lockedPanel = panel
    if (PANELS[panel].static) this.fallbackStaticPanel = panel
    this.requestPanels(PanelEvent.PanelShowed, [...this.requestedPanels, panel])
  }

  /** A main panel that stands alone stays; any other one leaves its place to the main panel shown last. */
  @actionBound @log('panel') hidePanel(panel: PanelId) {
    this.setFullscreenPanel(null)
    const shown = this.requestedPanels
    // A lone Viewer may go: the request is then empty, and fallbackStaticPanel takes over.
    if (!shown.has(panel) || (shown.size === 1 && PANELS[panel].static)) return
    this.requestPanels(
      PanelEvent.PanelHidden,
      [...shown].filter(other => other !== panel),
    )
  }

  private requestPanels(reason: PanelEvent, panels: PanelId[]) {
    // A deliberate choice ends the memory of the resize, or widening would bring back a panel
    // hidden since.
    this.beforeWindowResizedPanels = null
    // The placeholder only fills free space, so it isn't carried over as a wish but decided anew.
    this.setRecalculateRequest({ reason, panels: new Set(panels.filter(panel => panel !== PanelId.Placeholder)) })
  }

  @actionBound @log('panel') togglePanel(panel: PanelId) {
    const isVisible = this.oVisiblePanels.has(panel)
    if (this.oFullscreenPanel) {
      this.setFullscreenPanel(null)
      // The panel was open behind the full one, so uncovering it is what the press achieves; going
      // on would hide it at once.
      if (isVisible) return
    }
    if (isVisible) this.hidePanel(panel)
    else this.showPanel(panel)
  }

  /**
   * Changes only the observable; the cells follow at the next applyPanelsWidth.
   */
  @actionBound @log('panel') toggleFullscreenPanel(panel: PanelId) {
    this.setFullscreenPanel(this.oFullscreenPanel === panel ? null : panel)
  }

  @actionBound @log() enableJobsPanel() {
    this.setEnableJobsPanel(true)
    this.showPanel(PanelId.Jobs)
  }

  @actionBound @log() disableJobsPanel() {
    // Withdrawing the offer alone isn't enough: failed deliveries can keep Jobs available, and
    // then it would stay open.
    this.hidePanel(PanelId.Jobs)
    this.setEnableJobsPanel(false)
  }

  /** Shows what was visible when the widths were saved, as far as it is offered and fits. */
  @actionBound @log('state') restorePanelsState(state: PanelWidths) {
    for (const panel of Object.values(PanelId)) this.panelsState[panel].width = state[panel] ?? 0
    const { passed } = this.getAvailablePanels(new Set(panelsOf(this.getCurrentPanelsCache())))
    const visible = getValidVisibility(passed, this.cAvailableSlots, null, this.fallbackStaticPanel)
    // The placeholder's width is not saved: it takes what the others leave.
    const taken = [...visible].reduce((sum, panel) => sum + this.panelsState[panel].width, 0)
    // With Home saved at 384 in 1280 px, the placeholder gets 896. If nothing was restored, taken
    // is 0 and the sharing is left to the calculation below.
    if (taken && visible.has(PanelId.Placeholder)) {
      this.panelsState[PanelId.Placeholder].width = window.innerWidth - taken
    }
    this.applyPanelsState(this.getCalculatedPanelsState(visible))
    this.setVisiblePanels(visible)
    this.applyPanelsWidth()
  }

  @bind getAvailablePanels(panels: ReadonlySet<PanelId>) {
    const available = new Set(this.cAvailablePanels)
    const only = (wanted: boolean) => new Set([...panels].filter(panel => available.has(panel) === wanted))
    return { passed: only(true), failed: only(false) }
  }

  /**
   * A copy, so it can be kept as a start state while panelsState changes. Panels of width 0 are
   * left out, so panelsOf yields only those that are shown.
   */
  @bind getCurrentPanelsCache(): PanelWidths {
    const shown = Object.values(PanelId).filter(panel => this.panelsState[panel].width)
    return Object.fromEntries(shown.map(panel => [panel, this.panelsState[panel].width]))
  }

  @bind getCalculatedPanelsState(panels: Iterable<PanelId>): PanelWidths {
    return calculatePanelWidths(panels, window.innerWidth, this.getCurrentPanelsCache(), this.manuallyMinifiedPanels)
  }

  /**
   * Panels that the record lacks are closed. With three shown, 0 and 1 can be dragged and 2 can't,
   * having nothing to its right.
   */
  @bind @log('state') applyPanelsState(state: PanelWidths) {
    const shown = PANELS_IN_ORDER.filter(panel => state[panel])
    for (const panel of Object.values(PanelId)) {
      const index = shown.indexOf(panel)
      Object.assign(this.panelsState[panel], {
        width: state[panel] ?? 0,
        resizable: index >= 0 && index < shown.length - 1,
        index: index < 0 ? null : index,
      })
    }
    // A single slot or a full window says nothing about widths side by side, so it schedules no
    // save.
    if (this.cAvailableSlots > 1 && !this.oFullscreenPanel) this.debouncedSavePanelsState()
  }

  /** Writes the widths onto the cells; those of a session that isn't shown are written when it is. */
  @bind applyPanelsWidth() {
    if (this._root.sessionsStore.cActiveSession !== this._session) return
    const fillsWindow = Boolean(this.cAlone) || this.cAvailableSlots < 2
    let hasNeighbour = false
    // Goes from left to right, so hasNeighbour tells whether a shown cell came before.
    for (const panel of this.cAvailablePanels) {
      const { element, width, resizable } = this.panelsState[panel]
      if (!element) continue
      const isShown = fillsWindow ? this.isInSight(panel) : width > 0
      element.toggleAttribute('inert', !isShown) // nobody should tab into what can't be seen
      element.classList.toggle(HANDLE_VISIBLE_CLASS, resizable && panel !== this.cAlone)
      if (!isShown) continue // it keeps its layout
      element.style.width = fillsWindow ? '100%' : `${width}px`
      element.classList.toggle(DIVIDED_CLASS, hasNeighbour)
      hasNeighbour = true
    }
  }

  @bind @log('panel', 'x') startResizing(panel: PanelId, x: number) {
    // Ends a drag whose release never arrived, so that only one start state is in use.
    this.stopResizing()
    this.resizeStart = {
      index: this.panelsState[panel].index ?? 0,
      x,
      startState: this.getCurrentPanelsCache(),
      lastDelta: 0,
    }
    document.body.classList.add(RESIZING_BODY_CLASS)
    // On the document, as the pointer can leave the border while dragging; stopResizing removes
    // the same bound functions.
    for (const type of ['mousemove', 'touchmove'] as const) document.addEventListener(type, this.handleResizePanel)
    for (const type of ['mouseup', 'touchend', 'touchcancel']) document.addEventListener(type, this.stopResizing)
  }

  @bind stopResizing() {
    this.resizeStart = null
    document.body.classList.remove(RESIZING_BODY_CLASS)
    for (const type of ['mousemove', 'touchmove'] as const) document.removeEventListener(type, this.handleResizePanel)
    for (const type of ['mouseup', 'touchend', 'touchcancel']) document.removeEventListener(type, this.stopResizing)
  }

  @bind handleResizePanel(event: MouseEvent | TouchEvent) {
    const x = pointerX(event)
    if (!this.resizeStart || x === undefined) return
    // The full distance since the press, signed along the reading direction.
    const delta = (x - this.resizeStart.x) * getReadingDirection()
    // The same distance again, be it on the other side, is no step.
    if (!delta || Math.abs(delta) === Math.abs(this.resizeStart.lastDelta)) return
    this.resizeStart.lastDelta = delta
    this.moveBorder(this.resizeStart.index, this.resizeStart.startState, delta)
  }

  /** Moves the right border of a panel from where it is now, for the keyboard. */
  @bind nudgeBorder(panel: PanelId, delta: number) {
    this.moveBorder(this.panelsState[panel].index ?? 0, this.getCurrentPanelsCache(), delta)
  }

  private moveBorder(index: number, start: PanelWidths, delta: number) {
    const widths = dragPanels(this.cVisiblePanelsArray, start, index, delta)
    // The widths kept for a return date from before this move and would undo it.
    this.oneStepCache = null
    for (const panel of panelsOf(widths)) {
      // Home at 320 is marked, at 360 unmarked; Dialog has no maximum and is never marked.
      if (hasMaxWidth(panel) && widths[panel] === PANEL_MIN_WIDTH) this.manuallyMinifiedPanels.add(panel)
      else this.manuallyMinifiedPanels.delete(panel)
    }
    this.applyPanelsState(widths)
    this.applyPanelsWidth()
  }

  @bind handleWindowResize() {
    this.setAvailableWidth(window.innerWidth)
  }

  @bind @log() savePanelsState() {
    if (this.destroyed) return
    // Home, Dialog, WebApps and CallerBoard pass; the others, such as Jobs and the placeholder,
    // leave no width behind.
    const widths = Object.entries(this.getCurrentPanelsCache()).filter(([panel]) => PANELS[panel as PanelId].restore)
    this._session.userSettingsStore.setPanelsState(Object.fromEntries(widths))
  }

  @bind destroy() {
    super.destroy()
    this.stopResizing()
    // A save that still waits is dropped, not brought forward.
    this.debouncedSavePanelsState.cancel()
    window.removeEventListener('resize', this.handleWindowResize)
  }

  @actionBound @log('value') setFullscreenPanel(value: PanelId | null) {
    this.oFullscreenPanel = value
  }
  @actionBound @log('value') setAvailableWidth(value: number) {
    this.oAvailableWidth = value
  }
  @actionBound @log('value') setRecalculateRequest(value: RecalculateRequest | null) {
    this.oRecalculateRequest = value
  }
  @actionBound @log('value') setVisiblePanels(value: ReadonlySet<PanelId>) {
    this.oVisiblePanels = value
  }
  @actionBound @log('value') setEnableJobsPanel(value: boolean) {
    this.oEnableJobsPanel = value
  }
}
