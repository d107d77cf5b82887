/*
 * Lays out the tiles of the board under the header and the strip, and looks after size and focus
 * for them. A resize observer reports the room to the board. Two effects move the focus to the
 * active tile: one wins it back after the sources or tiles change, the other answers a request of
 * the board. Both find the tile through its data-tile attribute, which each tile has to carry.
 */
import { observer } from 'mobx-react-lite'
import { useCallback, useEffect, useRef } from 'react'
import { useSession } from 'src/components/contexts'
import { catchFocus } from 'src/components/UI/use-borrowed-focus'
import { getVisibleTiles } from 'src/stores/viewer/tiles'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'
import { ViewerSubHeader } from './ViewerSubHeader'
import { ViewerThumbnails } from './ViewerThumbnails'
import { ViewerTile } from './ViewerTile'
import styles from './ViewerUiPanel.module.css'

/** Where attachments are looked at: up to six beside one another. */
export const ViewerUiPanel = observer(function ViewerUiPanel() {
  const { oPart } = useSession().viewerStore.board
  return oPart && <Board board={oPart} />
})

const Board = observer(function Board({ board }: { board: ViewerBoard }) {
  const { rows, cols, count } = board.cTileGrid
  const tiles = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const place = tiles.current!
    // An observer also reports once when it starts, so the board learns the first size without a
    // separate call.
    const watcher = new ResizeObserver(() =>
      board.updatePanelSize({ width: place.clientWidth, height: place.clientHeight }),
    )
    watcher.observe(place)
    return () => watcher.disconnect()
  }, [board])
  // The active tile is read when this is called and not when it is made, so it stays the same
  // function for a board and the effects don't run for each change of the active tile.
  const findActive = useCallback(
    () => tiles.current?.querySelector<HTMLElement>(`[data-tile=${board.oTiles.active}]`) ?? null,
    [board],
  )
  const { oTiles, oSrcList, _viewerCsSaveStore: saves } = board
  const { cSaving } = saves
  // A ref, since a move of the focus needs no new render.
  const hadFocus = useRef(false)
  useEffect(() => {
    const panel = tiles.current!.closest('[data-panel]')
    // Only a new focus changes the note. When the focused element vanishes no focusin follows, and
    // the note still says that the panel had the keys.
    const note = ({ target }: FocusEvent) => void (hadFocus.current = Boolean(panel?.contains(target as Node)))
    document.addEventListener('focusin', note)
    return () => document.removeEventListener('focusin', note)
  }, [])
  // The tiles and sources are listed only to run this again when they are replaced. During saving
  // nothing is moved; the end of saving runs it once more.
  useEffect(() => {
    // The keys went to an image or a question that is gone. Whoever was asked while writing goes back there first.
    if (!cSaving) queueMicrotask(() => hadFocus.current && catchFocus(findActive()))
  }, [oTiles, oSrcList, cSaving, findActive])
  const { cViewerIsVisible } = useSession().panelsStore
  const { oWantsFocus, endFocusing } = board.panel
  // A request made while the viewer is hidden waits until it is visible, and is then ended so that
  // it isn't answered twice.
  useEffect(() => {
    if (!oWantsFocus || !cViewerIsVisible) return
    findActive()?.focus({ preventScroll: true })
    endFocusing()
  }, [oWantsFocus, cViewerIsVisible, findActive, endFocusing])
  // Two rows and three columns give "repeat(2, …) / repeat(3, …)". The minimum of 0 lets a tile
  // become smaller than its content, so a large image can't push the grid apart.
  return (
    <>
      <ViewerSubHeader board={board} />
      <ViewerThumbnails board={board} />
      <div
        ref={tiles}
        className={styles.tiles}
        style={{ gridTemplate: `repeat(${rows}, minmax(0, 1fr)) / repeat(${cols}, minmax(0, 1fr))` }}
      >
        {getVisibleTiles(count).map(tile => (
          <ViewerTile key={tile} board={board} tile={tile} />
        ))}
      </div>
    </>
  )
})
