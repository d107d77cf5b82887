/*
 * Checks that the panel gives the focus to the active image after a change of sources only if the
 * focus was last inside the panel's section. The header, the strip and the tiles are replaced by
 * stubs, so that only the focus handling of the panel itself runs.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { afterEach, expect, it, vi } from 'vitest'
import { SessionContext } from 'src/components/contexts'
import { TileName } from 'src/core/viewer/viewer-sources'
import type { SessionStore } from 'src/stores/session/session-store'
import { ViewerUiPanel } from './ViewerUiPanel'

vi.mock('./ViewerSubHeader', () => ({ ViewerSubHeader: () => null }))
vi.mock('./ViewerThumbnails', () => ({ ViewerThumbnails: () => null }))
// The panel looks the active tile up by data-tile, and the negative tabIndex lets a plain div take
// the focus.
vi.mock('./ViewerTile', () => ({
  ViewerTile: ({ tile }: { tile: string }) => <div data-tile={tile} data-testid="image" tabIndex={-1} />,
}))

afterEach(cleanup)

it.each([
  ['the chat', 'in the chat', false],
  ['the viewer', 'in the viewer', true],
])(
  'when a pressed button of %s goes and a file arrives, the image gets the keys of the viewer only',
  async (_, name, isTaken) => {
    // Observed by reference only: a new source has to come as a new array, since a push into the
    // old one would go unnoticed.
    const board = observable(
      {
        ...{ cTileGrid: { rows: 1, cols: 1, count: 1 }, oTiles: { active: TileName.Tile1 }, oSrcList: [] as string[] },
        ...{ _viewerCsSaveStore: { cSaving: false }, panel: { oWantsFocus: false }, updatePanelSize() {} },
      },
      {},
      { deep: false },
    )
    const session = { viewerStore: { board: { oPart: board } }, panelsStore: {} } as unknown as SessionStore
    render(
      <SessionContext value={session}>
        <button type="button">in the chat</button>
        <section data-panel="Viewer">
          <button type="button">in the viewer</button>
          <ViewerUiPanel />
        </section>
      </SessionContext>,
    )
    const button = screen.getByText<HTMLButtonElement>(name)
    button.focus()
    // Blurring sends no focusin, so the panel still remembers where the focus was last, as when a
    // focused button disappears.
    button.blur()
    button.disabled = true
    // The panel moves the focus in a microtask; the awaited act lets it run before the check.
    await act(async () => runInAction(() => (board.oSrcList = ['arrived'])))
    expect(document.activeElement === screen.getByTestId('image')).toBe(isTaken)
  },
)
