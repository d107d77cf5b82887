import { type AvatarProps, Avatar as AvatarDisc } from '../../UI/Avatar/Avatar'
import { useOnlineStatus } from '../use-online-status'

type Props = AvatarProps & {
  /** Whose online state the dot shows. */
  onlineStatusQuorlId?: string | null
}

/** An avatar that watches whether its person is online. */
// oxlint-disable-next-line mobx/missing-observer -- the hook tells of changes
export function Avatar({ onlineStatusQuorlId, forcedOnlineStatus, ...disc }: Props) {
  const isOnline = useOnlineStatus(onlineStatusQuorlId)
  return <AvatarDisc {...disc} forcedOnlineStatus={forcedOnlineStatus || isOnline} />
}
