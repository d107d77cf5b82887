/*
 * Draws one stream of a call as a figure with the picture or an avatar, a message and a name. The
 * video element belongs to the stream's store and is put into the page by hand, outside React's
 * own rendering. For another participant's stream, the size of the tile is measured and passed to
 * that stream's controller, which is also told when the tile goes. A source without a participant
 * is the user's own.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { getContactAvatarProps } from 'src/components/contacts/Avatar/contact-avatar'
import { useCall, useSession } from 'src/components/contexts'
import { Avatar, AvatarPulsation } from 'src/components/UI/Avatar/Avatar'
import { useTranslation } from 'src/components/UI/use-translation'
import { ParticipantStatus } from 'src/core/call-enums'
import type { TextKey } from 'src/core/i18n'
import type { CallParticipantStore, CallSource } from 'src/stores/calls/call-participant-store'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import styles from './ActiveCallUiPanel.module.css'

/**
 * A status that isn't listed gives undefined, and the avatar then has no pulsation.
 */
const RINGS: Partial<Record<ParticipantStatus, AvatarPulsation>> = {
  [ParticipantStatus.RemoteAccepting]: AvatarPulsation.Success,
  [ParticipantStatus.Negotiating]: AvatarPulsation.Success,
  [ParticipantStatus.Reconnecting]: AvatarPulsation.Danger,
  [ParticipantStatus.Speaking]: AvatarPulsation.Warning,
}

/**
 * Ringing goes before whatever message the participant has.
 */
const getMessage = ({ cStatus, cMessage }: CallParticipantStore): TextKey | null =>
  cStatus === ParticipantStatus.RemoteAccepting ? 'content.descriptions.ringing' : cMessage

/** Tells the other side how large a picture is of use here. */
function useWantedSize(participant: CallParticipantStore | undefined, type: CallSource['callStreamType']) {
  // State and not a ref, since the effect has to run again once the element is there.
  const [tile, setTile] = useState<HTMLElement | null>(null)
  useEffect(() => {
    // The user's own stream has no participant, so there is nobody to tell a size.
    const controller = participant?.streamsControllers[type]
    if (!tile || !controller) return
    // A resize observer also reports once when it begins to observe, so the first size goes out
    // without any resizing.
    const observer = new ResizeObserver(() => {
      // Layout pixels become device pixels: a tile of 320 by 180 at a ratio of 1.5 asks for 480 by
      // 270.
      const [width, height] = [tile.clientWidth, tile.clientHeight].map(px => Math.round(px * devicePixelRatio))
      // The spread keeps the other wishes for this stream. A tile without width or height counts
      // as not visible.
      controller.setRemote({ ...controller.oRemote, width, height, visible: width > 0 && height > 0 })
    })
    observer.observe(tile)
    return () => {
      // Disconnected first, so that no late measurement says visible again after the next line has
      // said the opposite.
      observer.disconnect()
      controller.setRemote({ ...controller.oRemote, visible: false })
    }
  }, [tile, participant, type])
  // The setter serves as the ref callback: React calls it with the element, and with null when the
  // element goes.
  return setTile
}

/** One stream of the call: its picture, or whose it is. */
export const CallTile = observer(function CallTile({ source }: { source: CallSource }) {
  const t = useTranslation()
  const call = useCall()
  const { cFormattedUserData, userSettingsStore } = useSession()
  const { participant, callStream, callStreamType } = source
  const setTile = useWantedSize(participant, callStreamType)
  const [slot, setSlot] = useState<HTMLElement | null>(null)
  const contact = participant ? participant.oParticipantData : cFormattedUserData
  const message = participant ? getMessage(participant) : call.oMessage
  // A video that isn't active counts as none, and the avatar takes its place.
  const picture = callStream.oVideo?.active ? callStream.oVideo.node : null

  useEffect(() => {
    // The slot has no children in the JSX, so React doesn't interfere with what is put in here.
    // Without a picture the call empties it.
    slot?.replaceChildren(...(picture ? [picture] : []))
    // Taken out of the page and put in again, it would stand still.
    void (picture as HTMLVideoElement | null)?.play().catch(() => undefined)
  }, [slot, picture])

  // Without a contact the name is empty, and the avatar is left out too.
  const name = contact ? getContactFullName(contact, false, userSettingsStore.oLastNameIsFirst) : ''
  return (
    <figure ref={setTile} className={styles.tile} aria-label={name}>
      <div ref={setSlot} className={styles.picture} />
      {!picture && contact && (
        <Avatar size={96} {...getContactAvatarProps(contact)} pulsation={participant && RINGS[participant.cStatus]} />
      )}
      {message && <p className={styles.message}>{t(message)}</p>}
      <figcaption className={styles.name}>{name}</figcaption>
    </figure>
  )
})
