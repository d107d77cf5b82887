/*
 * Shows an icon for each stream type that has a status in at least one direction, followed by an
 * arrow for sending and one for receiving. The quality picks the arrow's style, and its tooltip
 * tells the size of the picture.
 */
import { Icon } from 'src/components/UI/Icon/Icon'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { useTranslation } from 'src/components/UI/use-translation'
import { StreamQuality, StreamType } from 'src/core/records/call-enums'
import type { StreamStatus } from 'src/stores/calls/streams-controller'
import styles from './StreamTile.module.css'

/**
 * Has an entry for each type, also for one that is idle, so its directions can be read without a
 * check.
 */
export type StreamStatuses = Readonly<Record<StreamType, StreamStatus>>

const GLYPHS = { [StreamType.Main]: 'videoCamera', [StreamType.Sharing]: 'shareScreen' } as const
/**
 * A quality that has no entry here leaves the arrow without a class of its own.
 */
const LOOKS: Partial<Record<StreamQuality, string>> = {
  [StreamQuality.Low]: styles.low,
  [StreamQuality.Medium]: styles.medium,
  [StreamQuality.High]: styles.high,
}

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Direction({ status, icon }: { status: StreamStatus['in']; icon: 'sendRes' | 'receiveRes' }) {
  const t = useTranslation()
  const arrow = (
    <span className={status ? LOOKS[status.quality] : undefined}>
      <Icon name={icon} size={16} />
    </span>
  )
  // Without a status there is no size to tell, so the arrow stands bare beside the one that may
  // have a tooltip.
  if (!status) return arrow
  return (
    <Tooltip text={t('content.labels.picture_size', { size: `${status.width}x${status.height}` })}>{arrow}</Tooltip>
  )
}

/** How good the pictures are that go to somebody and come from them. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function TileStatistics({ statuses }: { statuses: StreamStatuses }) {
  // One direction is enough: with in empty and out set, the type is listed and both arrows are
  // drawn.
  const running = Object.values(StreamType).filter(type => statuses[type].in ?? statuses[type].out)
  if (!running.length) return null
  return (
    <div className={styles.statistics}>
      {running.map(type => (
        <span key={type}>
          <Icon name={GLYPHS[type]} size={16} />
          <Direction status={statuses[type].out} icon="sendRes" />
          <Direction status={statuses[type].in} icon="receiveRes" />
        </span>
      ))}
    </div>
  )
}
