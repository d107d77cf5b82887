import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import type { CsPictureRenderer } from 'src/stores/viewer/cs-picture-renderer'
import type { ViewerCsImageStore } from 'src/stores/viewer/viewer-cs-image-store'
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
  return (
    <>
      {viewport && <ImageScreen key={viewport.id} source={source} store={store} tile={tile} viewport={viewport} />}
      {!isDrawn && store.oUrl && (
        <img src={store.oUrl} alt={source.name} className={styles.preview} onError={store.showPlain} />
      )}
    </>
  )
})
