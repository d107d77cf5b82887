/*
 * Checks the panel layout as pure calculations: how many slots a window has, which panels fill
 * them, how wide they get, and how dragging a border moves pixels between them. Most cases are
 * table rows whose first column names the rule.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { PanelId } from 'src/core/base/panel-id'
import { dragPanels } from './drag-panels'
import { getValidVisibility } from './panel-visibility'
import { calculatePanelWidths, resizePanelsToWidth } from './panel-widths'
import { type PanelWidths, getSlots } from './panels'

const { Home, Dialog, WebApps, Auth, ActiveCall, Viewer, Placeholder } = PanelId

// Removes the spies on `console.warn`, so that a silenced one doesn't reach the next test.
afterEach(() => void vi.restoreAllMocks())

// The rows fit one slot per full 320 pixels: 960 holds three, 959 only two, and 319 still counts
// as one.
it.each([
  [1000, 3],
  [960, 3],
  [959, 2],
  [319, 1],
])('a window of %i px has %i slots', (width, slots) => {
  expect(getSlots(width)).toBe(slots)
})

// Columns: name, requested panels, slots, locked panel, fallback panel, result. The result is
// compared as an array, so its order counts too.
it.each<[string, PanelId[], number, PanelId | null, PanelId | null, PanelId[]]>([
  ['the most important ones stay', [WebApps, Dialog, Home], 2, null, Home, [Home, Dialog]],
  ['the panel opened last comes first', [Home, Dialog, Auth], 2, Auth, Home, [Auth, Home]],
  ['a call keeps its place beside it', [Home, Dialog, ActiveCall, Auth], 2, Auth, Home, [Auth, ActiveCall]],
  ['one slot shows the panel opened last', [Dialog, Home], 1, Dialog, Home, [Dialog]],
  ['nothing asked for: the last main panel', [], 3, null, Dialog, [Dialog]],
  ['narrow panels alone leave space', [Home], 4, Home, Home, [Home, Placeholder]],
  ['a wide panel takes the space', [Home, Viewer], 4, Viewer, Home, [Viewer, Home]],
  ['narrow panels on a full row', [Home, Auth], 2, Auth, Home, [Auth, Home]],
])('visible panels: %s', (_, requested, slots, locked, fallback, visible) => {
  expect([...getValidVisibility(requested, slots, locked, fallback)]).toEqual(visible)
})

// Columns: name, current widths, target, result. In the third row the ratio is 1920 / 960 = 2, so
// Home would get 640; it stops at 400, and Dialog takes the remaining 1520.
it.each<[string, PanelWidths, number, PanelWidths]>([
  ['in proportion', { Dialog: 400, Viewer: 800 }, 1500, { Dialog: 500, Viewer: 1000 }],
  ['the minimum is kept', { Home: 320, Dialog: 1280 }, 1280, { Home: 320, Dialog: 960 }],
  ['the maximum is kept', { Home: 320, Dialog: 640 }, 1920, { Home: 400, Dialog: 1520 }],
  ['both limits at once', { Home: 350, Dialog: 400, Viewer: 4000 }, 1600, { Home: 320, Dialog: 320, Viewer: 960 }],
  ['none can take more', { Home: 320, Auth: 320 }, 900, { Home: 400, Auth: 400 }],
])('scaled widths: %s', (_, current, target, widths) => {
  expect(resizePanelsToWidth(current, target)).toEqual(widths)
})

/**
 * Name, panels, window width, current widths, minified panels, expected widths.
 */
type Layout = [string, PanelId[], number, PanelWidths, PanelId[], PanelWidths]
// Where fractions are lost, 500 * 1.001 is floored to 500 twice, and the missing pixel goes to
// Dialog, the first of two equals. Where the window was narrow, a width of 1 counts as none: all
// three start at 320, Home stops at 400, and the others halve 1040.
it.each<Layout>([
  ['the first panel fills the window', [Dialog], 1280, {}, [], { Dialog: 1280 }],
  ['home joins at its minimum', [Dialog, Home], 1280, { Dialog: 1280 }, [], { Home: 320, Dialog: 960 }],
  ['free space goes to the placeholder', [Home, Placeholder], 1280, {}, [], { Home: 400, Placeholder: 880 }],
  [
    'a new wide panel is as wide as the others',
    [Dialog, Viewer],
    1600,
    { Dialog: 1600 },
    [],
    { Dialog: 800, Viewer: 800 },
  ],
  [
    'lost fractions are handed out',
    [Dialog, Viewer],
    1001,
    { Dialog: 500, Viewer: 500 },
    [],
    { Dialog: 501, Viewer: 500 },
  ],
  [
    'a narrowed panel stays narrow',
    [Home, Dialog],
    1921,
    { Home: 320, Dialog: 960 },
    [Home],
    { Home: 320, Dialog: 1601 },
  ],
  [
    'nobody falls under the minimum',
    [Home, Auth, Dialog],
    1000,
    { Home: 320, Auth: 400, Dialog: 320 },
    [],
    { Home: 320, Auth: 360, Dialog: 320 },
  ],
  [
    'a window that was narrow gives all their share',
    [Home, Dialog, WebApps],
    1440,
    { Dialog: 1 },
    [],
    { Home: 400, Dialog: 520, WebApps: 520 },
  ],
  ['one slot needs no widths', [Home], 500, { Home: 320 }, [], { Home: 1 }],
])('widths: %s', (_, panels, windowWidth, current, minified, widths) => {
  const warn = vi.spyOn(console, 'warn')
  expect(calculatePanelWidths(panels, windowWidth, current, new Set(minified))).toEqual(widths)
  // A warning would mean that the widths don't add up to the window.
  expect(warn).not.toHaveBeenCalled()
})

it('says how many pixels nobody could take', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // Auth has no width yet and starts at 320 like Home. Both would scale to 450 but stop at 400, so
  // 100 of the 900 pixels remain.
  expect(calculatePanelWidths([Auth, Home], 900, { Home: 320 }, new Set())).toEqual({ Auth: 400, Home: 400 })
  expect(warn).toHaveBeenCalledWith('Tail was not fully resolved!', 100)
})

const row = [Home, Dialog, Viewer]
const start = { Home: 400, Dialog: 500, Viewer: 600 }
// `index` is the panel whose right border moves, and a negative `delta` moves it left. With -200
// at index 1, Dialog gives 180 down to its minimum of 320, Home gives the other 20, and Viewer
// gains 200. With -900 the two can give only 180 + 80 = 260, so Viewer ends at 860.
it.each<[string, PanelId[], PanelWidths, number, number, PanelWidths]>([
  ['left: the panel shrinks, its neighbour grows', row, start, 1, -50, { Home: 400, Dialog: 450, Viewer: 650 }],
  ['left: what it cannot give, those behind it give', row, start, 1, -200, { Home: 380, Dialog: 320, Viewer: 800 }],
  ['left: no further than all can shrink', row, start, 1, -900, { Home: 320, Dialog: 320, Viewer: 860 }],
  [
    'left: no further than the right side can grow',
    [Dialog, Auth],
    { Dialog: 900, Auth: 380 },
    0,
    -90,
    { Dialog: 880, Auth: 400 },
  ],
  ['right: the nearest shrinks first', row, { ...start, Home: 320 }, 0, 60, { Home: 380, Dialog: 440, Viewer: 600 }],
  ['right: no wider than the maximum', row, { ...start, Home: 320 }, 0, 300, { Home: 400, Dialog: 420, Viewer: 600 }],
  [
    'right: the next one shrinks after the nearest',
    [Dialog, WebApps, Viewer],
    { Dialog: 400, WebApps: 400, Viewer: 400 },
    0,
    100,
    { Dialog: 500, WebApps: 320, Viewer: 380 },
  ],
])('dragging %s', (_, panels, widths, index, delta, dragged) => {
  expect(dragPanels(panels, widths, index, delta)).toEqual(dragged)
})
