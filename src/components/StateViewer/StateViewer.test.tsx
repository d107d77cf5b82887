/*
 * Exercises the debugger window against a real DebugStore hung into a hand-made root that holds
 * only what the window reads. Each test opens the window through the store, then changes the
 * section or clicks, and reads the result back from the page by role and name. The section on show
 * lives in the store, so tests choose it there, not by clicking through the list. The collected
 * logs live outside the store, in debugLogs, which is why collecting is switched off again after a
 * test.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { RootContext } from 'src/components/contexts'
import { DebugSection } from 'src/core/base/debug'
import { debugLogs } from 'src/stores/debug/debug-logs'
import { DEBUG_SECTIONS } from 'src/stores/debug/debug-sections'
import { DebugStore } from 'src/stores/debug/debug-store'
import type { RootStore } from 'src/stores/root-store'
import { StateViewer } from './StateViewer'

const jobs = { recreateAllFailedJobs: vi.fn<() => void>(), failAllJobs: vi.fn<() => void>() }
/**
 * The optional fields come later: the store needs the root to be built, and the calls store is
 * added only by the test that is in a call.
 */
let root: { sessionsStore: object; sessionsCallsStore?: object; debugStore?: DebugStore }
let store: DebugStore

beforeEach(() => {
  root = { sessionsStore: { cActiveSession: { jobsManagerStore: jobs } } }
  store = new DebugStore(root as unknown as RootStore)
  // Closes the circle: the store was built with this root, and StateViewer finds the store through
  // it.
  root.debugStore = store
})
afterEach(() => {
  cleanup()
  // Toggling a section that is being collected stops it; otherwise it would go on into the next
  // test.
  for (const section of store.oCollectedDataTypes) store.toggleCollectedDataType(section)
})

/**
 * Works once per test, as it toggles: a second call would hide the window again.
 */
function open() {
  render(
    <RootContext value={root as unknown as RootStore}>
      <StateViewer />
    </RootContext>,
  )
  act(store.toggleDebugger)
  return screen.getByRole('region', { name: 'Debugger' })
}
/**
 * Icon buttons are known by their aria-label, the flat ones by their text.
 */
const buttons = (place: HTMLElement) =>
  within(place)
    .getAllByRole('button')
    .map(button => button.getAttribute('aria-label') ?? button.textContent)

it('hidden, nothing of it is in the page; it opens again where it was left', () => {
  open()
  act(() => store.setActiveDebugSection(DebugSection.ApiRequests))
  act(store.hideDebugger)
  expect(document.body.textContent).toBe('')
  act(store.toggleDebugger)
  expect(screen.getByRole('heading').textContent).toBe('Api Requests')
})

it.each([
  ['App State', ['Back', 'Refresh', 'Close']],
  ['SocketServer State', ['Back', 'Refresh', 'Take a snapshot', 'Clean', 'Close']],
  ['Public Database State', ['Back', 'Refresh', 'Take a snapshot', 'Clean', 'Close']],
  ['SQL Statements', ['Back', 'Refresh', 'Clean', 'Close']],
  ['Debugger', ['Recr jobs', 'Exp jobs', 'Close']],
])('the head of “%s” offers what can be done there', (title, offered) => {
  const head = open().querySelector('header')!
  // No section is titled “Debugger”, so that row finds nothing and passes null, which is the home
  // screen.
  const section = Object.values(DebugSection).find(name => DEBUG_SECTIONS[name].title === title)
  act(() => store.setActiveDebugSection(section ?? null))
  expect([screen.getByRole('heading').textContent, buttons(head)]).toEqual([title, offered])
})

it('in a call, the notice of a busy computer can be called up', () => {
  const cpuMonitor = {
    setNoOverload: vi.fn<(rounds: number) => void>(),
    setOverloadModal: vi.fn<(state: number) => void>(),
  }
  root.sessionsCallsStore = { cActiveCall: { cpuMonitor } }
  open()
  fireEvent.click(screen.getByText('Over'))
  // One call each: the first with 0, the second with 1.
  expect([cpuMonitor.setNoOverload.mock.calls, cpuMonitor.setOverloadModal.mock.calls]).toEqual([[[0]], [[1]]])
})

it('a log is collected from its start to its stop, and emptied from the list of all', () => {
  open()
  fireEvent.click(screen.getByRole('button', { name: 'Collect Debug Messages' }))
  new DebugStore(root as unknown as RootStore) // says nothing of itself
  fireEvent.click(screen.getByRole('button', { name: 'Stop Debug Messages' }))
  expect(debugLogs.debugMessages).toEqual([])
  // Put in by hand, since nothing was collected above and Clean needs something to remove.
  debugLogs.debugMessages.push({ id: '1', time: '', method: 'constructor', data: {} })
  fireEvent.click(screen.getByRole('button', { name: 'Clean Debug Messages' }))
  // 16 is the number of sections in SECTION_VIEWS; the list keeps its length when a log is
  // emptied.
  expect([debugLogs.debugMessages.length, screen.getAllByRole('listitem').length]).toEqual([0, 16])
})

it('a table shows texts, trees and pictures, and no secret', () => {
  store.publicDatabaseState = {
    Setting: [
      { id: 'Language', value: '{"value":"en"}' },
      { id: 'Broken', value: '{"value' },
      { id: 'Picture', value: 'data:image/png;base64,AAAA' },
      { id: 'Haystacks', value: '***' },
    ],
  }
  open()
  act(() => store.setActiveDebugSection(DebugSection.PublicDatabaseState))
  const cells = screen.getAllByRole('cell').map(cell => cell.textContent)
  // Two cells a row: text that parses shows as a json tree, text cut off in the middle stays as it
  // is, a data URL shows as base64.
  expect(cells).toEqual(['Language', 'json', 'Broken', '{"value', 'Picture', 'base64', 'Haystacks', '••••••'])
  expect(screen.getAllByRole('columnheader').map(head => head.textContent)).toEqual(['id', 'value'])
})

it('the state of the app stays as it was when it was opened, until it is refreshed', () => {
  const state = observable({ count: 'one' })
  Object.assign(root, { state })
  const viewer = open()
  act(() => store.setActiveDebugSection(DebugSection.AppState))
  const look = () => {
    // The second pass opens the branches that appeared when the first one opened theirs.
    for (let depth = 0; depth < 2; depth++) {
      for (const branch of viewer.querySelectorAll<HTMLDetailsElement>('details:not([open])')) {
        branch.open = true
        // A browser sends toggle only some time after open changes, so it is sent here at once.
        fireEvent(branch, new Event('toggle'))
      }
    }
    return viewer.textContent
  }
  expect(look()).toContain('"one"')
  act(() => void runInAction(() => (state.count = 'two')))
  // Read without look(), as the branches are still open; Refresh mounts the view anew, so they
  // must be opened again afterwards.
  expect(viewer.textContent).toContain('"one"')
  fireEvent.click(screen.getByRole('button', { name: 'Refresh' }))
  expect(look()).toContain('"two"')
})
