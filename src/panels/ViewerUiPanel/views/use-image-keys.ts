import { type RefObject, useEffect, useEffectEvent } from 'react'
import type { CsRendererViewportStore } from 'src/stores/viewer/images/cs-renderer-viewport-store'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'
import { VIEWER_SHORTCUTS } from '../shortcuts'

/** Keys that are meant for something else than the image, wherever in the panel it is. */
const OTHERS = 'input, textarea, [contenteditable], [role=dialog], [role=menu], [role=slider]'
const PRESSED = 'button, a'

/** The keys of the panel act on the image in its active tile. */
export function useImageKeys(
  board: ViewerBoard,
  viewport: CsRendererViewportStore,
  frame: RefObject<HTMLElement | null>,
) {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const { key, target, ctrlKey, metaKey, altKey, defaultPrevented } = event
    if (board._viewerCsSaveStore.cSaving) return // every image waits for the answer
    if (defaultPrevented || ctrlKey || metaKey || altKey || !(target instanceof Element)) return
    if (board.cActiveSrc?.store?.getViewportByTile?.(board.oTiles.active) !== viewport) return
    if (!frame.current?.closest('[data-panel]')?.contains(target) || target.closest(OTHERS)) return
    if (key === ' ' && target.closest(PRESSED)) return
    const shortcut = VIEWER_SHORTCUTS.find(row => row.key.toLowerCase() === key.toLowerCase())
    if (!shortcut) return
    event.preventDefault()
    void shortcut.act(viewport, board)
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event)
    document.addEventListener('keydown', listener)
    return () => document.removeEventListener('keydown', listener)
  }, [])
}
