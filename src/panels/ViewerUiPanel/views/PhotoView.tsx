import { observer } from 'mobx-react-lite'
import { type PointerEvent, useEffect, useRef } from 'react'
import { useSession } from 'src/components/contexts'
import { ViewerMouseTool } from 'src/core/viewer/viewer-tools'
import type { CsPictureRenderer } from 'src/stores/viewer/images/cs-picture-renderer'
import type { ViewerCsImageStore } from 'src/stores/viewer/images/viewer-cs-image-store'
import { turnBySwipe } from '../turn'
import { ImageScreen } from './ImageScreen'
import styles from './PictureView.module.css'
import type { ViewProps } from './view-props'

/** A photo or a scan: the browser draws it at once, and the tools take over when they are there. */
export const PhotoView = observer(function PhotoView({ source, store, tile }: ViewProps<ViewerCsImageStore>) {
  const viewport = store.getViewportByTile(tile)
  const isDrawn = (viewport?.oShownIndex ?? null) !== null
  const renderer = store.oRendererStore as CsPictureRenderer | null
  useEffect(
    () => (isDrawn ? renderer?.layPicture(tile, source.name) : undefined),
    [isDrawn, renderer, tile, source.name],
  )
  const { board } = useSession().viewerStore
  const start = useRef<{ x: number; y: number } | null>(null)
  // A finger that only moves up and down for its tool is free to go to the next picture.
  const canSwipe = viewport?._toolStore.oActiveTool === ViewerMouseTool.ZoomUpDown
  const press = ({ pointerType, isPrimary, clientX: x, clientY: y }: PointerEvent) => {
    start.current = canSwipe && pointerType === 'touch' && isPrimary ? { x, y } : null
  }
  const release = ({ clientX, clientY }: PointerEvent) => {
    if (start.current) turnBySwipe(board.part, clientX - start.current.x, clientY - start.current.y)
    start.current = null
  }
  return (
    <div className={styles.photo} onPointerDown={press} onPointerUp={release}>
      {viewport && <ImageScreen key={viewport.id} source={source} store={store} tile={tile} viewport={viewport} />}
      {!isDrawn && store.oUrl && (
        <img src={store.oUrl} alt={source.name} className={styles.preview} onError={store.showPlain} />
      )}
    </div>
  )
})
