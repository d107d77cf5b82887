/*
 * Lays out the streams of a call, either as a grid of equal standing or as one large picture with
 * a strip of miniatures. The call's active stream decides between the two. Each layout measures
 * its own element and works out avatar sizes from that, and both draw their streams through the
 * same wrapper, which picks the tile for the user or for somebody else. The video layer lies
 * around both layouts and so stays mounted when one replaces the other.
 */
import { observer } from 'mobx-react-lite'
import type { CSSProperties } from 'react'
import { useCall } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { useTranslation } from 'src/components/UI/use-translation'
import type { CallSource } from 'src/stores/calls/call-participant-store'
import film from '../ViewerUiPanel/film.module.css'
import { arrangeTiles, getAvatarSize } from './arrange-tiles'
import styles from './CallTiles.module.css'
import { OwnTile } from './OwnTile'
import { ParticipantTile } from './ParticipantTile'
import { Strip } from './Strip'
import { useArrangement } from './use-arrangement'
import { useShownSize } from './use-shown-size'
import { VideoLayer } from './VideoLayer'

/**
 * Used both for the space that the strip takes from the large picture and for the avatars in the
 * strip.
 */
const MINIATURE = { width: 160, height: 90 }
/** A narrower panel has the miniatures above the large picture. */
const NARROW = 480

/**
 * Takes the strip off the side where it stands. A panel of 400 by 600 leaves 400 by 510 for the
 * large picture, one of 900 by 600 leaves 740 by 600; a width of exactly 480 counts as wide.
 */
const getFullAvatarSize = (width: number, height: number) =>
  width < NARROW ? getAvatarSize(width, height - MINIATURE.height) : getAvatarSize(width - MINIATURE.width, height)

type PlaceProps = {
  source: CallSource
  avatarSize: number
  /** In the grid. */
  style?: CSSProperties
  /**
   * Marks a tile in the strip; left out, it is false, as in the grid and for the large picture.
   */
  mini?: boolean
  /** The small one of what is shown large. */
  selected?: boolean
}

const Place = observer(function Place({ source, avatarSize, style, mini = false, selected = false }: PlaceProps) {
  // The stream shown large can have a second tile in the strip. That one passes false here and the
  // large one true, so the two are told apart.
  const setTile = useShownSize(source, !selected)
  const { participant, callStream } = source
  // Where a picture stands, the avatar's size is no reason to draw the tile anew.
  const hasPicture = callStream.oVideo?.active && !selected
  // An observer component skips a render when its props are equal. With a picture the size stays 0
  // while the panel is resized, so nothing changes for the tile. The selected miniature shows no
  // picture here and needs the real size.
  const look = { callStream, mini, selected, avatarSize: hasPicture ? 0 : avatarSize }
  return (
    <div ref={setTile} className={classNames(styles.place, mini && styles.mini)} style={style}>
      {participant ? <ParticipantTile participant={participant} {...look} /> : <OwnTile {...look} />}
    </div>
  )
})

const Grid = observer(function Grid() {
  const { cAllGridSources: sources } = useCall()
  const count = sources.length
  // The count goes in twice: the function works with it, and the hook gets it as a value to
  // compare, as the number of people can change while the element keeps its size.
  const [arrangement, setElement] = useArrangement((width, height) => arrangeTiles(width, height, count), count)
  return (
    <div ref={setElement} className={styles.grid}>
      {arrangement && (
        <div className={styles.content} style={{ height: arrangement.height }}>
          {sources.map((source, i) => {
            // Places and sources belong together by index, so both must keep the same order. The
            // place brings the avatar's size and the style for the tile.
            const place = arrangement.places[i] // whoever has just come has one with the next arrangement
            return place && <Place key={source.id} source={source} {...place} />
          })}
        </div>
      )}
    </div>
  )
})

/**
 * The call's message stands over the picture only for somebody else's stream, because the user's
 * own large tile already shows it.
 */
const FullView = observer(function FullView({ source }: { source: CallSource }) {
  const t = useTranslation()
  const { cAllMiniaturesSources, oMessage, oMessageTitle } = useCall()
  // Nothing is known before the element has been measured, and the avatar's size is 0 until then.
  const [avatarSize, setElement] = useArrangement(getFullAvatarSize)
  return (
    <div ref={setElement} className={styles.view}>
      <div className={styles.full}>
        <Place key={source.id} source={source} avatarSize={avatarSize ?? 0} />
        {source.participant && oMessage && (
          <p role="status" className={styles.notice}>
            {oMessageTitle && <b>{t(oMessageTitle)}</b>}
            {t(oMessage)}
          </p>
        )}
      </div>
      <Strip count={cAllMiniaturesSources.length}>
        {cAllMiniaturesSources.map(other => (
          <Place
            key={other.id}
            mini
            source={other}
            avatarSize={getAvatarSize(MINIATURE.width, MINIATURE.height)}
            selected={other.id === source.id}
          />
        ))}
      </Strip>
    </div>
  )
})

/** Everybody in the call, and what they share: side by side, or one large with the others small beside it. */
export const CallTiles = observer(function CallTiles() {
  const t = useTranslation()
  const { cActiveStream } = useCall()
  return (
    <div className={classNames(film.onFilm, styles.stage)} role="group" aria-label={t('content.labels.call_tiles')}>
      <VideoLayer>{cActiveStream ? <FullView source={cActiveStream} /> : <Grid />}</VideoLayer>
    </div>
  )
})
