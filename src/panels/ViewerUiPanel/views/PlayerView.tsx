/*
 * Plays a sound or a film and keeps its own controls in step with it. The media element is the
 * source of truth: buttons and keys act on it through the ref, and its events write playing state
 * and time back into React state. Calls and a hidden viewer only pause it; nothing here resumes it
 * when they are over. A failure goes to the store, except at first on iOS, where a button for an
 * external player takes the place of the element.
 */
import { observer } from 'mobx-react-lite'
import { type ReactEventHandler, useEffect, useRef, useState } from 'react'
import { useRoot, useSession } from 'src/components/contexts'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { ActionGroup } from 'src/components/UI/ActionButton/ActionGroup'
import { Button } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import { PlayerControls, PlayerControlsTheme } from 'src/components/UI/PlayerControls/PlayerControls'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import { AttachmentType } from 'src/core/media/file-types'
import { formatDuration } from 'src/core/language/formatters'
import { MediaService } from 'src/storage/media-service'
import type { ViewerPlayerStore } from 'src/stores/viewer/sources/viewer-player-store'
import film from '../film.module.css'
import styles from './PlayerView.module.css'
import { useFleeting } from 'src/components/UI/use-fleeting'
import type { ViewProps } from './view-props'

const SPEEDS = [0.25, 0.5, 1, 1.5, 2]
/**
 * Media elements count in seconds, while the durations to be written are passed in milliseconds.
 */
const SECOND = 1000
const JUMP_S = 5

/**
 * Both at once, so that one ref and one set of handlers fit whichever of the two tags is rendered.
 */
type Media = HTMLVideoElement & HTMLAudioElement

/** Sound or film with its controls. */
export const PlayerView = observer(function PlayerView({ source, store, tile }: ViewProps<ViewerPlayerStore>) {
  const t = useTranslation()
  const { panelsStore, viewerStore } = useSession()
  const media = useRef<Media>(null)
  const [isPlaying, setIsPlaying] = useState(false)
  const [time, setTime] = useState({ now: 0, end: 0 })
  const [volume, setVolume] = useState(1)
  const [speed, setSpeed] = useState(1)
  const [needsOther, setNeedsOther] = useState(false)
  const { isShown, show, hide } = useFleeting()
  const isFilm = source.attachmentType === AttachmentType.Video
  const { cViewerIsVisible } = panelsStore

  useEffect(() => {
    if (!cViewerIsVisible) media.current?.pause()
  }, [cViewerIsVisible])

  const call = useRoot().sessionsCallsStore?.cActiveCall
  // Keeps the call of the first render, as later values given to useState are ignored. Opened
  // during a call with Ben, the player goes on; when Ada's call replaces it, the two differ and it
  // pauses. Without a call nothing disturbs.
  const [callAtStart] = useState(call)
  // What is opened during a call is meant to be heard.
  const isDisturbing = Boolean(call) && call !== callAtStart
  // The call itself is a dependency too: from one disturbing call to the next `isDisturbing` stays
  // true, and what was started again in between would not be paused.
  useEffect(() => {
    if (call && isDisturbing) media.current?.pause()
  }, [call, isDisturbing])

  useEffect(
    () =>
      store.registerControls(tile, {
        // A sound has no picture to take, and a film has none before its element is there: both
        // answer null.
        takeScreenshot: async () =>
          isFilm && media.current ? MediaService.getScreenshotFromVideo(media.current, false, 1) : null,
      }),
    [store, tile, isFilm],
  )

  useEffect(show, [show])

  // Browsers reject this promise when they forbid playing or a pause comes in between. It is
  // caught here, so callers need not wait for it.
  const play = () => media.current?.play().catch(error => console.warn('A film does not play', error))
  // Asks the element and not `isPlaying`, which follows only with the next event and render.
  const toggle = () => {
    if (media.current?.paused) void play()
    else media.current?.pause()
    show()
  }
  // Pauses for as long as something is held and answers what ends it. That plays on only if it was
  // playing before; without an element `paused` is undefined, which counts as not playing.
  const hold = () => {
    const wasPlaying = media.current?.paused === false
    media.current?.pause()
    return () => void (wasPlaying && play())
  }
  // Kept between 0 and the known end: 5 seconds back from second 3 would be -2 and becomes 0.
  // While the end is still 0, each jump leads to the start.
  const seek = (seconds: number) => {
    if (media.current) media.current.currentTime = Math.min(Math.max(seconds, 0), time.end)
    show()
  }
  // The duration is NaN before it is known and Infinity for a stream. The end then goes along with
  // the current time, so the position never lies beyond it.
  const readTime: ReactEventHandler<Media> = ({ currentTarget: { currentTime, duration } }) =>
    setTime({ now: currentTime, end: Number.isFinite(duration) ? duration : currentTime })
  // Reached by an error, and by a film that loaded without a width, of which only the sound would
  // play. On iOS the first failure switches to the external player, which opens at once if this is
  // the only tile; elsewhere the store is told.
  const fail = () => {
    if (!Environment.isIosApp || needsOther) return store.viewError()
    setNeedsOther(true)
    // Among others it waits until somebody wants it.
    if (viewerStore.board.part.cTileGrid.count === 1) void store.openExternalPlayer()
  }

  // Has to stay below the hooks, which React needs in the same number and order in each render.
  if (needsOther) {
    return (
      <div className={classNames(styles.other, film.onFilm)}>
        <Button onClick={() => void store.openExternalPlayer()}>
          {t(isFilm ? 'content.labels.play_video' : 'buttons.play')}
        </Button>
      </div>
    )
  }
  const Player = isFilm ? 'video' : 'audio'
  const keys: Record<string, (() => void) | undefined> = {
    ' ': toggle,
    // A jump starts from the time of the last event, so it is as exact as the browser reports
    // time.
    ArrowLeft: () => seek(time.now - JUMP_S),
    ArrowRight: () => seek(time.now + JUMP_S),
  }
  return (
    <div
      className={classNames(styles.player, film.onFilm)}
      role="group"
      aria-label={source.name}
      tabIndex={0}
      onPointerMove={show}
      onKeyDown={event => {
        // Keys pressed on a control inside belong to that control: a space on a focused button
        // would otherwise also toggle from here. For the keys that are used, the page is kept from
        // scrolling.
        const act = event.target === event.currentTarget && keys[event.key]
        if (!act) return
        event.preventDefault()
        act()
      }}
      onClick={() => (Environment.isMobileOs ? (isShown ? hide() : show()) : toggle())}
    >
      {store.oUrl && (
        <Player
          ref={media}
          src={store.oUrl}
          // Others would all speak at once.
          autoPlay={viewerStore.board.part.oTiles.active === tile && cViewerIsVisible && !isDisturbing}
          playsInline
          className={styles.media}
          onPlay={() => setIsPlaying(true)}
          onPause={() => setIsPlaying(false)}
          onTimeUpdate={readTime}
          onDurationChange={readTime}
          onLoadedData={({ currentTarget }) => isFilm && !currentTarget.videoWidth && fail()}
          onError={fail}
        />
      )}
      {!isFilm &&
        (source.audioHasThumb && store.oThumbUrl ? (
          <img src={store.oThumbUrl} alt="" className={styles.media} onError={store.thumbViewError} />
        ) : (
          <Icon name={source.isAudioRecordedInQuorl ? 'recordAudio' : 'audio'} size={112} className={styles.sound} />
        ))}
      <PlayerControls
        theme={PlayerControlsTheme.Transparent}
        className={classNames(isFilm && isPlaying && !isShown && styles.hidden)}
        exist={Boolean(store.oUrl)}
        playing={isPlaying}
        duration={`${formatDuration(time.now * SECOND)} / ${formatDuration(time.end * SECOND)}`}
        position={time.now}
        max={time.end}
        volume={volume}
        name={source.name}
        size={source.size}
        onFocus={show}
        onPlayClick={toggle}
        onHold={hold}
        onPositionChange={seek}
        onVolumeChange={value => {
          setVolume(value)
          // Volume is no attribute of the tag, so it is set on the element, and the state only
          // feeds the controls.
          if (media.current) media.current.volume = value
        }}
        rightElement={
          <PopupActions openerIcon="speed" openerTooltipText={t('content.labels.playback_speed')}>
            {() => (
              <ActionGroup title={t('content.labels.playback_speed')}>
                {SPEEDS.map(value => (
                  <ActionButton
                    key={value}
                    activeIcon={value === speed}
                    onClick={() => {
                      setSpeed(value)
                      // Like the volume, speed exists only as a property of the element. The state
                      // marks the chosen entry.
                      if (media.current) media.current.playbackRate = value
                    }}
                  >
                    {`${value} ×`}
                  </ActionButton>
                ))}
              </ActionGroup>
            )}
          </PopupActions>
        }
      />
    </div>
  )
})
