import { observer } from 'mobx-react-lite'
import { type CSSProperties, useEffect, useState } from 'react'
import { useCall } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { useTranslation } from 'src/components/UI/use-translation'
import { calculateCallTilesLayout, type TileBox } from 'src/core/call-tiles'
import type { CallSource } from 'src/stores/calls/call-participant-store'
import film from '../ViewerUiPanel/film.module.css'
import styles from './CallTiles.module.css'
import { OwnTile } from './OwnTile'
import { ParticipantTile } from './ParticipantTile'
import { useShownSize } from './use-shown-size'
import { VideoLayer } from './VideoLayer'

type Size = { width: number; height: number }

const MINIATURE = { width: 160, height: 90 }
/** A narrower panel has the miniatures above the large picture. */
const NARROW = 480

function useSize() {
  const [element, setElement] = useState<HTMLElement | null>(null)
  const [size, setSize] = useState<Size | null>(null)
  useEffect(() => {
    if (!element) return
    const observer = new ResizeObserver(() => setSize({ width: element.clientWidth, height: element.clientHeight }))
    observer.observe(element)
    return () => observer.disconnect()
  }, [element])
  return [size, setElement] as const
}

const getFullSize = ({ width, height }: Size): Size =>
  width < NARROW ? { width, height: height - MINIATURE.height } : { width: width - MINIATURE.width, height }

type PlaceProps = {
  source: CallSource
  /** Its place in the grid. */
  box?: TileBox
  /** How large it is, where it has no place in the grid. */
  size?: Size
  mini?: boolean
  /** The small one of what is shown large. */
  selected?: boolean
}

const placeBox = ({ left, top, width, height }: TileBox): CSSProperties => ({
  insetInlineStart: left,
  top,
  width,
  height,
})

const Place = observer(function Place({ source, box, size = box!, mini = false, selected = false }: PlaceProps) {
  const setTile = useShownSize(source, !selected)
  const { participant, callStream } = source
  const avatarSize = Math.round(Math.min(0.4 * Math.min(size.width, size.height), 160))
  // A picture needs none: so it is not drawn anew with every step of a panel that grows.
  const look = { callStream, mini, selected, avatarSize: callStream.oVideo?.active && !selected ? 0 : avatarSize }
  return (
    <div ref={setTile} className={classNames(styles.place, mini && styles.mini)} style={box && placeBox(box)}>
      {participant ? <ParticipantTile participant={participant} {...look} /> : <OwnTile {...look} />}
    </div>
  )
})

/** Everybody in the call, and what they share: side by side, or one large with the others small beside it. */
export const CallTiles = observer(function CallTiles() {
  const t = useTranslation()
  const { cActiveStream, cAllGridSources, cAllMiniaturesSources } = useCall()
  const [size, setElement] = useSize()
  const layout = size && !cActiveStream && calculateCallTilesLayout(size.width, size.height, cAllGridSources.length)
  return (
    <div
      ref={setElement}
      className={classNames(film.onFilm, styles.stage)}
      role="group"
      aria-label={t('content.labels.call_tiles')}
    >
      <VideoLayer>
        {cActiveStream && size && (
          <>
            <div className={styles.full}>
              <Place key={cActiveStream.id} source={cActiveStream} size={getFullSize(size)} />
            </div>
            <div className={styles.strip}>
              {cAllMiniaturesSources.map(source => (
                <Place
                  key={source.id}
                  mini
                  source={source}
                  size={MINIATURE}
                  selected={source.id === cActiveStream.id}
                />
              ))}
            </div>
          </>
        )}
        {layout && (
          <div className={styles.grid}>
            <div className={styles.content} style={{ height: layout.height }}>
              {cAllGridSources.map((source, i) => (
                <Place key={source.id} source={source} box={layout.tiles[i]} />
              ))}
            </div>
          </div>
        )}
      </VideoLayer>
    </div>
  )
})
