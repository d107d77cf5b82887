/*
 * Drives PanelsStore through its methods and reads the result from plain section elements: their
 * inline widths, the inert attribute and two classes. openWindow builds two sessions, activates
 * the first and puts a new store into the shared variable that the helpers read, so it has to run
 * before them. Resizes and drags are real events on window and document. The clock is fake, so a
 * delayed save happens only when a test advances it, and afterEach destroys the store so that its
 * listeners don't answer the next test's events.
 */
import { runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PanelId } from 'src/core/base/panel-id'
import type { SessionStore } from '../session/session-store'
import { createTestRoot, createTestSession } from '../settings/test-settings'
import { PanelsStore } from './panels-store'
import type { PanelWidths } from './panels'

const { Home, Dialog, WebApps, Jobs, CallerBoard, ActiveCall, Viewer } = PanelId

let store: PanelsStore

/**
 * The width is assigned before the event, because the store's listener reads window.innerWidth at
 * once.
 */
const resizeWindow = (width: number) => {
  Object.assign(window, { innerWidth: width })
  window.dispatchEvent(new Event('resize'))
}

/** The widths that the cells have on the page, without those that are closed. */
const readCells = () =>
  Object.fromEntries(
    Object.entries(store.panelsState).flatMap(([panel, { element }]) =>
      element?.style.width && !element.hasAttribute('inert') ? [[panel, element.style.width]] : [],
    ),
  )

const handles = () =>
  Object.values(PanelId).filter(panel => store.panelsState[panel].element?.classList.contains('handleVisible'))

let activateOther: () => void

/**
 * The width must stand before the store is built, which reads it for its first oAvailableWidth.
 * Only the first session gets the files; the second has none.
 */
function openWindow(width: number, files: unknown[] = []) {
  Object.assign(window, { innerWidth: width })
  const { root, activate } = createTestRoot()
  const [session, other] = [files, []].map(oSrcList => {
    const session = createTestSession(root) as SessionStore
    const jobsManagerStore = { cFailedJobsCount: { external: 0 } }
    return Object.assign(session, { viewerStore: { oSrcList }, jobsManagerStore })
  })
  activate(session)
  activateOther = () => activate(other)
  store = new PanelsStore(session)
  for (const panel of Object.values(PanelId)) store.panelsState[panel].element = document.createElement('section')
  return session.userSettingsStore
}

/**
 * Steps are distances from the press at 500, not from each other: 10, 20, 30 ends 30 px to the
 * right.
 */
const drag = (panel: PanelId, ...steps: number[]) => {
  store.startResizing(panel, 500)
  for (const step of steps) document.dispatchEvent(new MouseEvent('mousemove', { clientX: 500 + step }))
  document.dispatchEvent(new MouseEvent('mouseup'))
}

beforeEach(() => void vi.useFakeTimers())
// The store goes first, so that it cancels its pending save while the fake clock is still in
// place.
afterEach(() => {
  store.destroy()
  vi.useRealTimers()
})

it('starts with the chat and the list of chats beside it', () => {
  openWindow(1280)
  store.showPanel(Dialog)
  store.showPanel(Home)
  expect(readCells()).toEqual({ Home: '320px', Dialog: '960px' })
  expect(handles()).toEqual([Home])
})

it.each([1600, 1280, 600])('in a window of %i px, a panel knows how wide it is going to be', width => {
  openWindow(width, ['ct.zip'])
  for (const panel of [Dialog, Home]) store.showPanel(panel)
  // Inside the action the recalculation still waits, so this width comes from trying the
  // arrangement out; the later call reads the stored one.
  const coming = runInAction(() => {
    store.showPanel(Viewer)
    return store.getComingWidth(Viewer)
  })
  // 600 px is one slot, floor(600 / 320) = 1: the cell says 100% while the store answers 600.
  expect([readCells().Viewer, store.getComingWidth(Viewer)]).toEqual([width < 640 ? '100%' : `${coming}px`, coming])
  expect(coming).toBeGreaterThan(0)
  store.setFullscreenPanel(Viewer)
  expect(store.getComingWidth(Viewer)).toBe(width)
})

it('open images stay open while another user of the device has the window', () => {
  openWindow(1600, ['ct.zip'])
  store.showPanel(Dialog)
  store.showPanel(Viewer)
  // The second session has no images, so a rule that asked the active session would close the
  // Viewer here.
  activateOther()
  expect(store.cVisiblePanelsArray).toEqual([Dialog, Viewer])
})

it('panels shown in one go are all shown', () => {
  openWindow(1280)
  // The second call builds on the set that the first one requested, as oVisiblePanels is still
  // empty.
  runInAction(() => {
    store.showPanel(Dialog)
    store.showPanel(Home)
  })
  expect(store.cVisiblePanelsArray).toEqual([Home, Dialog])
})

it('what is shown or hidden together with a withdrawal or a new width counts', () => {
  openWindow(1600)
  for (const panel of [Dialog, Home]) store.showPanel(panel)
  store.enableJobsPanel()
  runInAction(() => {
    store.setEnableJobsPanel(false)
    store.showPanel(WebApps)
  })
  expect(store.cVisiblePanelsArray).toEqual([Home, Dialog, WebApps])
  // By the time the new width is handled, the request without WebApps is there, and the resize
  // starts from it.
  runInAction(() => {
    resizeWindow(1500)
    store.hidePanel(WebApps)
  })
  expect(store.cVisiblePanelsArray).toEqual([Home, Dialog])
})

it('a hidden panel comes back as wide as it was', () => {
  openWindow(1600)
  for (const panel of [Dialog, Home, WebApps]) store.showPanel(panel)
  drag(Dialog, 123)
  const before = readCells()
  store.hidePanel(Dialog)
  expect(readCells()).not.toHaveProperty('Dialog')
  store.showPanel(Dialog)
  expect(readCells()).toEqual(before)
})

it('the last panel stays', () => {
  openWindow(1280)
  store.showPanel(Dialog)
  store.hidePanel(Dialog)
  expect(store.cVisiblePanelsArray).toEqual([Dialog])
})

it('a narrow window shows the panel opened last, and the others return when it widens', () => {
  openWindow(1600)
  for (const panel of [Dialog, Home, WebApps]) store.showPanel(panel)
  // Slots go 2, 1, 1. All three panels return because the set from before the first step is kept.
  for (const width of [900, 500, 400]) resizeWindow(width)
  expect(readCells()).toEqual({ WebApps: '100%' })
  expect(handles()).toEqual([])
  resizeWindow(1600)
  expect(store.cVisiblePanelsArray).toEqual([Home, Dialog, WebApps])
})

it('one slot: a panel takes the place of the other', () => {
  openWindow(360)
  store.showPanel(Home)
  store.showPanel(Dialog)
  expect(readCells()).toEqual({ Dialog: '100%' })
  // Dialog is still visible when it is asked for again; if the waiting request didn't count,
  // WebApps would take the slot.
  runInAction(() => {
    store.showPanel(WebApps)
    store.showPanel(Dialog)
  })
  expect(readCells()).toEqual({ Dialog: '100%' })
})

it('one slot: the jobs close although a failed delivery still offers them', () => {
  openWindow(360)
  store.showPanel(Dialog)
  Object.assign(store._session.jobsManagerStore, { cFailedJobsCount: { external: 1 } })
  store.enableJobsPanel()
  expect(readCells()).toEqual({ Jobs: '100%' })
  // Nothing is left after Jobs, so the main panel shown last, Dialog, fills in.
  store.disableJobsPanel()
  expect(store.cAvailablePanels).toContain(Jobs)
  expect(readCells()).toEqual({ Dialog: '100%' })
})

it('a panel shown alone fills the window until it is gone', () => {
  const settings = openWindow(1280)
  store.showPanel(Dialog)
  store.enableJobsPanel()
  store.setFullscreenPanel(Jobs)
  store.applyPanelsWidth()
  expect(readCells()).toEqual({ Jobs: '100%' })
  store.setEnableJobsPanel(false)
  expect(store.oFullscreenPanel).toBeNull()
  expect(store.cVisiblePanelsArray).toEqual([Dialog])
  expect(settings.oPanelsState).toEqual({})
})

it('leaving full screen by the button of a visible panel keeps the panel', () => {
  openWindow(1280)
  for (const panel of [Dialog, Home]) store.showPanel(panel)
  store.toggleFullscreenPanel(Dialog)
  // The first press only uncovers Home, which was open behind Dialog; the second one closes it.
  store.togglePanel(Home)
  expect([store.oFullscreenPanel, store.cVisiblePanelsArray]).toEqual([null, [Home, Dialog]])
  store.togglePanel(Home)
  expect(store.cVisiblePanelsArray).toEqual([Dialog])
})

it('a panel behind one that fills the window keeps its place as it was, with the line between panels', () => {
  openWindow(1280)
  for (const panel of [Dialog, Home]) store.showPanel(panel)
  const { element } = store.panelsState.Dialog
  const isDivided = () => [Home, Dialog].map(panel => store.panelsState[panel].element!.classList.contains('divided'))
  expect(isDivided()).toEqual([false, true])
  store.toggleFullscreenPanel(Home)
  store.applyPanelsWidth()
  expect(readCells()).toEqual({ Home: '100%' })
  expect([element!.style.width, isDivided()]).toEqual(['960px', [false, true]])
  // With Home out of sight, Dialog is the first cell shown and loses its line.
  store.toggleFullscreenPanel(Dialog)
  store.applyPanelsWidth()
  expect(isDivided()).toEqual([false, false])
})

it('features offer their panels', () => {
  openWindow(1600)
  expect(store.cAvailablePanels).toEqual([Home, Dialog, WebApps, PanelId.Placeholder])
  store._session.userSettingsStore.setCallerPanelIconVisible(true)
  expect(store.cAvailablePanels).toContain(CallerBoard)
  expect(store.cAvailablePanels).not.toContain(Viewer)
  expect(store.cAvailablePanels).not.toContain(ActiveCall)
})

// At 1280 px, Home is capped at 400 and Dialog takes the rest, 880. Beside a lone Home of 384, the
// placeholder gets 1280 - 384 = 896. When nothing saved is on offer, Home stands in at its cap and
// 880 stay free.
it.each<[string, PanelWidths, Record<string, string>]>([
  ['scaled to the window', { Home: 400, Dialog: 400 }, { Home: '400px', Dialog: '880px' }],
  ['without a gap for a panel that is not offered now', { Dialog: 400, CallerBoard: 400 }, { Dialog: '1280px' }],
  ['beside free space', { Home: 384 }, { Home: '384px', Placeholder: '896px' }],
  ['with a panel in any case', { CallerBoard: 400 }, { Home: '400px', Placeholder: '880px' }],
])('restores what was visible: %s', (_, saved, cells) => {
  openWindow(1280)
  store.restorePanelsState(saved)
  expect(readCells()).toEqual(cells)
})

it('remembers the widths of the main panels once the dragging rests', () => {
  const settings = openWindow(1600)
  for (const panel of [Dialog, Home]) store.showPanel(panel)
  store.enableJobsPanel()
  // Three moves make one save, 500 ms after the last; Jobs is visible but not remembered.
  drag(Home, 10, 20, 30)
  expect(settings.oPanelsState).toEqual({})
  vi.advanceTimersByTime(500)
  expect(settings.oPanelsState).toEqual({ Home: store.panelsState.Home.width, Dialog: store.panelsState.Dialog.width })
})

it('a panel dragged to its minimum stays there until it is dragged wider', () => {
  openWindow(1280)
  for (const panel of [Dialog, Home]) store.showPanel(panel)
  drag(Home, 60)
  expect(readCells()).toEqual({ Home: '380px', Dialog: '900px' })
  // Home stops at 320 and is marked as minified, so the wider window gives it nothing: 1921 - 320
  // = 1601. At 360 the mark is gone, and Home grows to its cap of 400.
  drag(Home, -200)
  resizeWindow(1921)
  expect(readCells()).toEqual({ Home: '320px', Dialog: '1601px' })
  drag(Home, 40)
  resizeWindow(2400)
  expect(readCells()).toEqual({ Home: '400px', Dialog: '2000px' })
})

it('a released border no longer follows the pointer', () => {
  openWindow(1280)
  for (const panel of [Dialog, Home]) store.showPanel(panel)
  drag(Home, 60)
  // Were the drag still on, 510 would mean 10 px from the press and change the widths.
  document.dispatchEvent(new MouseEvent('mousemove', { clientX: 510 }))
  expect(readCells()).toEqual({ Home: '380px', Dialog: '900px' })
  expect(document.body.className).toBe('')
})

it('leaves the cells alone while another session is on the screen', () => {
  openWindow(1280)
  runInAction(() => Object.assign(store._root.sessionsStore, { cActiveSession: null }))
  store.showPanel(Dialog)
  expect(store.panelsState.Dialog.element?.style.width).toBe('')
})
