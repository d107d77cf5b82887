import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useSession } from 'src/components/contexts'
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
  const [tiles, setTiles] = useState<HTMLElement | null>(null)
  useEffect(() => {
    if (!tiles) return
    const watcher = new ResizeObserver(() =>
      board.updatePanelSize({ width: tiles.clientWidth, height: tiles.clientHeight }),
    )
    watcher.observe(tiles)
    return () => watcher.disconnect()
  }, [tiles, board])
  const { cViewerIsVisible } = useSession().panelsStore
  const { oWantsFocus, endFocusing } = board.panel
  useEffect(() => {
    if (!tiles || !oWantsFocus || !cViewerIsVisible) return
    tiles.querySelector<HTMLElement>(`[data-tile=${board.oTiles.active}]`)?.focus({ preventScroll: true })
    endFocusing()
  }, [tiles, oWantsFocus, cViewerIsVisible, board, endFocusing])
  return (
    <>
      <ViewerSubHeader board={board} />
      <ViewerThumbnails board={board} />
      <div
        ref={setTiles}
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
