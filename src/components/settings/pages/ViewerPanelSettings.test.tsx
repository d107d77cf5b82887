/*
 * Tests the viewer settings page and its tool dialog together, on real settings and viewer stores.
 * Before each test the page is rendered with a fresh session; a test then opens a row, reads the
 * tool buttons by their label prefix and compares them, or presses one and looks at both the
 * dialog and the stored settings.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import type { SessionStore } from 'src/stores/session/session-store'
import { createTestRoot, createTestSession, runOn } from 'src/stores/settings/test-settings'
import type { UserSettingsStore } from 'src/stores/settings/user-settings-store'
import { ViewerStore } from 'src/stores/viewer/viewer-store'
import { SessionContext } from '../../contexts'
import { ViewerPanelSettings } from './ViewerPanelSettings'

let settings: UserSettingsStore

beforeEach(async () => {
  runOn('shell')
  const { root } = createTestRoot()
  const session = createTestSession(root) as unknown as SessionStore
  // The viewer store takes the session in its constructor, so it can only be attached once the
  // session exists.
  Object.assign(session, { viewerStore: new ViewerStore(root, session) })
  settings = session.userSettingsStore
  render(
    <SessionContext value={session}>
      <ViewerPanelSettings />
    </SessionContext>,
  )
  // The page shows its rows only when the viewer tools are there, so the tests must wait for this
  // heading before they click.
  await screen.findByText('content.labels.medical_images')
})
afterEach(cleanup)

const PREFIX = 'tooltips.viewer_bind_'
/**
 * Throws when the row is missing or no dialog appears, so a broken row fails here rather than in a
 * later comparison.
 */
const open = (row: string) => {
  fireEvent.click(screen.getByRole('button', { name: row }))
  return within(screen.getByRole('dialog'))
}
const press = (tool: string) => fireEvent.click(screen.getByRole('button', { name: PREFIX + tool }))
/**
 * Gives names without the prefix, in the order shown: 'tooltips.viewer_bind_move_pan_img' is
 * listed as 'move_pan_img'. An empty start lists all tools, and the default filter, Boolean, keeps
 * each button because an element is truthy.
 */
const listTools = (start: string, isWanted: (button: HTMLButtonElement) => boolean = Boolean) =>
  within(screen.getByRole('dialog'))
    .queryAllByRole<HTMLButtonElement>('button', { name: name => name.startsWith(PREFIX + start) })
    .filter(isWanted)
    .map(button => button.getAttribute('aria-label')!.slice(PREFIX.length))
const isPressed = (button: HTMLButtonElement) => button.getAttribute('aria-pressed') === 'true'

const PRESETS = ['bone', 'soft_tissue', 'liver', 'brain', 'lung'].map(name => `ctrst_wl_${name}`)

// The columns are the row to open, its contrast tools, its pan and scroll tools, and how many
// volume layouts it has. The right mouse button gets the widest set, as it isn't bound to a
// modality.
it.each([
  ['CT', ['ctrst_window_level', 'ctrst_invert', ...PRESETS], ['move_pan_img', 'move_stack_scroll'], 6],
  ['MR', ['ctrst_window_level', 'ctrst_invert'], ['move_pan_img', 'move_stack_scroll'], 6],
  ['CR', ['ctrst_window_level', 'ctrst_invert'], ['move_pan_img'], 0],
  ['content.labels.default', ['ctrst_window_level', 'ctrst_invert'], ['move_pan_img'], 0],
  [
    'content.labels.right_mouse_key',
    ['ctrst_window_level', 'ctrst_invert', ...PRESETS],
    ['move_pan_img', 'move_stack_scroll'],
    6,
  ],
])('%s offers its own tools', (row, contrast, move, volumeLayouts) => {
  open(row)
  expect(listTools('ctrst')).toEqual(contrast)
  expect(listTools('move').filter(tool => /pan|scroll/.test(tool))).toEqual(move)
  const volume = [...listTools('3d_in'), ...listTools('volume')]
  expect(volume).toHaveLength(volumeLayouts)
  // The 3D layouts are listed but none can be pressed. Where a row has no such layouts this holds
  // trivially.
  expect(listTools('3d_in', button => !button.disabled)).toEqual([])
})

it('a choice for MR is kept at once and leaves CT alone', () => {
  open('MR')
  press('antn_ellipse')
  // This is the heading of the block, which selects the group; the press before it chose the tool
  // within the group.
  fireEvent.click(screen.getByRole('button', { name: 'content.labels.annotation' }))
  expect(listTools('antn', isPressed)).toEqual(['antn_ellipse'])
  expect(settings.oViewerModalityBinds).toMatchObject({
    MR: { selectedGroup: 'Annotation', Annotation: 'AntnEllipse' },
  })
  // CT has no entry of its own until something is chosen for it, so a change to MR must not create
  // one.
  expect(settings.oViewerModalityBinds[Modality.CT]).toBeUndefined()
  fireEvent.click(screen.getByRole('button', { name: 'buttons.ok' }))
  expect(screen.queryByRole('dialog')).toBeNull()
})

it('a mouse button takes one tool, an action too', () => {
  open('content.labels.middle_mouse_click')
  // The empty start searches all groups, which proves that a single tool is pressed in the whole
  // dialog, before and after the change.
  expect(listTools('', isPressed)).toEqual(['move_pan_img'])
  press('zoom100')
  expect(listTools('', isPressed)).toEqual(['zoom100'])
  expect(settings.oViewerMiddleClickBind).toBe(ViewerAction.Zoom100)
})
