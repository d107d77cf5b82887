/*
 * Shows one tile of an image series: the image with its tools, the facts over it, a way to go
 * through the images, and the controls of a running film. The viewport store of the tile holds the
 * state, and this component passes it on to the parts. Moving the pointer or clicking brings the
 * film controls back, and the pointer on them keeps them there.
 */
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { useSession } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { Loader } from 'src/components/UI/Loader/Loader'
import { Environment } from 'src/core/environment/environment'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import type { ViewerCsSource } from 'src/stores/viewer/images/viewer-cs-source'
import film from '../film.module.css'
import { CineControls } from './CineControls'
import { DicomFacts } from './DicomFacts'
import { DicomRuler } from './DicomRuler'
import styles from './DicomView.module.css'
import { ImageScreen } from './ImageScreen'
import { StepButtons } from './StepButtons'
import { useFleeting } from 'src/components/UI/use-fleeting'
import type { ViewProps } from './view-props'

/** A series of medical images. */
export const DicomView = observer(function DicomView({ source, store, tile }: ViewProps<ViewerCsSource>) {
  const viewport = store.getViewportByTile(tile)
  const { isShown, show, keep } = useFleeting()
  const running = store.getFilm(tile)
  const isFilm = Boolean(running?._toolStore.oCinePlayOptions)
  useEffect(() => {
    if (isFilm) show()
  }, [isFilm, show])
  const { cViewerIsVisible } = useSession().panelsStore
  // A film is stopped once the viewer is out of sight; nothing here starts it again when the
  // viewer returns.
  useEffect(() => {
    if (!cViewerIsVisible) running?._toolStore.toggleCinePlayState(false)
  }, [cViewerIsVisible, running])
  // Has to stay below the hooks: React needs the same hooks in the same order on every render,
  // with or without a viewport.
  if (!viewport) return <Loader transparent className={film.onFilm} />
  // oStackIndex is the image asked for, oShownIndex the one on the screen, or null. The facts
  // follow the shown one, so that they fit the picture, unless the image is broken; the ruler
  // follows the one asked for.
  const { oStackIndex, oShownIndex, oView, cFacts, cIsBroken, renderer, updateStackIndex } = viewport
  const count = renderer.imageIds.length
  // On a mobile system the controls stay as long as the film does.
  const hasControls = isFilm && (isShown || Environment.isMobileOs)
  // The key gives another viewport a new ImageScreen, so listeners and finger position don't carry
  // over.
  return (
    <div
      className={classNames(styles.area, hasControls && (Environment.isMobileOs ? styles.parted : styles.raised))}
      onPointerMove={show}
      onClick={show}
    >
      <ImageScreen key={viewport.id} source={source} store={store} tile={tile} viewport={viewport}>
        {store.oBindsStore?.isOn(ViewerAction.MiscToggleLabel, tile) && (
          <DicomFacts
            source={source}
            image={cFacts}
            index={cIsBroken ? oStackIndex : (oShownIndex ?? oStackIndex)}
            count={count}
            view={cIsBroken ? null : oView}
          />
        )}
        {count > 1 &&
          (Environment.isMobileOs ? (
            <StepButtons viewport={viewport} />
          ) : (
            <DicomRuler
              index={oStackIndex}
              count={count}
              loaded={renderer.getLoadedRange(oStackIndex)}
              onMove={updateStackIndex}
            />
          ))}
      </ImageScreen>
      {running && hasControls && <CineControls source={source} viewport={running} onEnter={keep} onLeave={show} />}
    </div>
  )
})
