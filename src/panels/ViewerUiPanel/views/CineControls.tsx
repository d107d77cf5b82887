/*
 * Puts player controls over a series that runs as a film, with the image index as the position and
 * a slider for the frame rate. Playing and rate go to the tool store, the position goes to the
 * viewport, and both come back as observed values. Holding the slider stops the film, and letting
 * go may start it again. The owner is told when somebody comes to the controls or leaves them, by
 * pointer or by focus.
 */
import { observer } from 'mobx-react-lite'
import { Button } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import { CustomSlider } from 'src/components/UI/CustomSlider/CustomSlider'
import { PlayerControls, PlayerControlsTheme } from 'src/components/UI/PlayerControls/PlayerControls'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import { MAX_FPS } from 'src/imaging/pixels/frame-rate'
import type { CsRendererViewportStore } from 'src/stores/viewer/images/cs-renderer-viewport-store'
import type { ShownSource } from 'src/stores/viewer/sources/viewer-source'
import film from '../film.module.css'
import styles from './CineControls.module.css'

type Props = {
  source: ShownSource
  viewport: CsRendererViewportStore
  /** Somebody is about to use them. */
  onEnter: () => void
  onLeave: () => void
}

/** Of a series that runs as a film. */
export const CineControls = observer(function CineControls({ source, viewport, onEnter, onLeave }: Props) {
  const t = useTranslation()
  // Taken off the viewport and called by itself, so updateStackIndex must work without its object
  // in front.
  const { _toolStore: tools, renderer, oStackIndex, updateStackIndex } = viewport
  // Before there are play options the film counts as stopped, at a rate of 0.
  const { play, fps } = tools.oCinePlayOptions ?? { play: false, fps: 0 }
  // The index starts at 0 and the text at 1: index 5 of 40 images reads "6 / 40", and the slider
  // ends at 39.
  const count = renderer.imageIds.length
  // Pointer moves stop here and are reported through onEnter, so elements around the controls
  // don't handle them too.
  return (
    <div
      className={classNames(film.onFilm, Environment.isMobileOs && styles.under)}
      onPointerMove={event => (event.stopPropagation(), onEnter())}
      onPointerLeave={onLeave}
      onFocus={onEnter}
      onBlur={onLeave}
    >
      <PlayerControls
        theme={Environment.isMobileOs ? PlayerControlsTheme.Default : PlayerControlsTheme.Transparent}
        exist
        playing={play}
        duration={`${oStackIndex + 1} / ${count}`}
        position={oStackIndex}
        max={count - 1}
        hideVolume
        name={source.name}
        size={source.size}
        onPlayClick={() => tools.toggleCinePlayState()}
        // The film waits while somebody looks for a place in it, and goes on from there.
        onHold={() => {
          // The explicit false stops the film whatever its state; a call without it, as on the
          // play button, switches over.
          tools.toggleCinePlayState(false)
          // Here play is still the value from before the hold, as the function was made in that
          // render. A running film goes on after a mere press, a stopped one only after a drag:
          // false and false leaves it stopped.
          return isDragged => (play || isDragged) && tools.toggleCinePlayState(true)
        }}
        onPositionChange={index => void updateStackIndex(Math.round(index))}
        rightElement={
          <PopupActions
            hasFields
            getPopupClassName={() => classNames(styles.popup, film.onFilm)}
            renderOpener={(isOpen, toggle) => (
              <Button className={styles.rate} opens="dialog" expanded={isOpen} onClickEvent={toggle}>
                FPS: {fps}
              </Button>
            )}
          >
            {() => (
              <CustomSlider
                isVertical
                label={t('content.labels.frame_rate')}
                min={1}
                max={MAX_FPS}
                value={fps}
                onChange={tools.assignFpsToCinePlay}
              />
            )}
          </PopupActions>
        }
      />
    </div>
  )
})
