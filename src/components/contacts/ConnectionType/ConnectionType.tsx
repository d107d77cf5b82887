/*
 * Draws a badge that tells a direct connection from a relayed one. The type selects its texts from
 * a table, and the translated description serves as both tooltip and accessible name.
 */
import type { TextKey } from 'src/core/language/i18n'
import { ConnectionType } from 'src/core/records/record-enums'
import { classNames } from '../../UI/class-names'
import { Icon } from '../../UI/Icon/Icon'
import { Tooltip } from '../../UI/Tooltip/Tooltip'
import { useTranslation } from '../../UI/use-translation'
import styles from './ConnectionType.module.css'

/**
 * Host and PeerToPeer share the visible text; their tooltips and a second shield for Host tell
 * them apart. The Record type makes the compiler demand an entry for each connection type.
 */
const TYPES: Record<ConnectionType, { tooltip: TextKey; text: string }> = {
  [ConnectionType.Host]: { tooltip: 'content.descriptions.host_connection', text: 'P2P' },
  [ConnectionType.PeerToPeer]: { tooltip: 'content.descriptions.p2p_connection', text: 'P2P' },
  [ConnectionType.Turn]: { tooltip: 'content.descriptions.turn_connection', text: 'TURN' },
}

/**
 * `noText` hides only the visible text; the accessible name stays.
 */
type Props = { type: ConnectionType; noText?: boolean; className?: string }

/** How a message or a call travelled: directly, or through a relay. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ConnectionTypeBadge({ type, noText, className }: Props) {
  const t = useTranslation()
  const { tooltip, text } = TYPES[type]
  return (
    <Tooltip text={t(tooltip)}>
      <span
        role="img"
        aria-label={t(tooltip)}
        className={classNames(styles.badge, type !== ConnectionType.Turn && styles.direct, className)}
      >
        <Icon name="shield" size={16} />
        {type === ConnectionType.Host && <Icon name="shieldOut" size={16} />}
        {!noText && text}
      </span>
    </Tooltip>
  )
}
