/*
 * Draws the tile of one call stream: a figure that either keeps room for the picture or shows an
 * avatar or icons, with message, loader, statistics and controls as they apply. The picture is not
 * rendered here: the figure registers its element under the stream's key, and the video layer
 * moves the picture over it. Pointer, menu, focus and the small form together decide whether the
 * controls are shown, and TileBar reports its menu back for that.
 */
import { labelled } from 'src/core/language/i18n'
import { type PointerEvent, useState } from 'react'
import { observer } from 'mobx-react-lite'
import { getContactAvatarProps } from 'src/components/contacts/contact-avatar'
import { ConnectionTypeBadge } from 'src/components/contacts/ConnectionType/ConnectionType'
import { useSession } from 'src/components/contexts'
import { Avatar, type AvatarPulsation } from 'src/components/UI/Avatar/Avatar'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import { Loader } from 'src/components/UI/Loader/Loader'
import { useFleeting } from 'src/components/UI/use-fleeting'
import { useTranslation } from 'src/components/UI/use-translation'
import { StreamType } from 'src/core/records/call-enums'
import type { TextKey } from 'src/core/language/i18n'
import type { ConnectionType } from 'src/core/records/record-enums'
import type { ShortContact } from 'src/storage/records'
import type { CallStreamStore } from 'src/stores/calls/call-stream-store'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import styles from './StreamTile.module.css'
import { TileBar, type TileActions } from './TileBar'
import { type StreamStatuses, TileStatistics } from './TileStatistics'
import { useVideoSlot } from './VideoLayer'

export type TileLook = {
  callStream: CallStreamStore
  mini: boolean
  /** The small one of what is shown large. */
  selected: boolean
  /** Pixels across; 0 where a picture stands in its place. */
  avatarSize: number
}

/**
 * The whole object is spread into TileBar, so an action that is given to the tile reaches its
 * control without being named here.
 */
type Props = TileLook &
  TileActions & {
    /** Whose stream it is. */
    contact: Omit<ShortContact, 'statuses'> | null
    /**
     * Null leaves the tile without a text, unless the stream is paused, which brings its own.
     */
    message: TextKey | null
    messageTitle?: TextKey | null
    pulsation?: AvatarPulsation
    /** They own the call. */
    isOwner: boolean
    connectionType?: ConnectionType | null
    statistics?: StreamStatuses
    /** A better picture is on its way. */
    isLoading?: boolean
    /** Shows this stream large. */
    onSelect: () => void
  }

/** One stream of a call. Its picture lies behind the tile, which keeps a place for it. */
export const StreamTile = observer(function StreamTile(props: Props) {
  const { callStream, mini, selected, avatarSize, contact, pulsation, connectionType, statistics } = props
  const t = useTranslation()
  const { oLastNameIsFirst } = useSession().userSettingsStore
  const { isShown, show } = useFleeting()
  // Set by TileBar. On somebody else's tile the bar is unmounted as soon as it is not shown, and
  // an open menu would go with it when the pointer rests.
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  // A blur keeps it while the focus moves to something inside the tile, and the focus event that
  // follows decides anew. If the focus goes nowhere, relatedTarget is null, contains gives false
  // and the controls may go.
  const [isFocused, setIsFocused] = useState(false)
  // Used as a ref only while there is a picture. When hasPicture turns false the ref is taken off,
  // and its cleanup gives the place back, so the picture is not left standing over the avatar.
  const setSlot = useVideoSlot(callStream.streamKey)
  const { oVideo, type } = callStream
  // There are three cases: without oVideo nothing is paused and the avatar stands alone; with an
  // inactive oVideo the avatar gets the message about the pause; with an active one the picture is
  // shown.
  const isPaused = Boolean(oVideo && !oVideo.active)
  // The selected tile claims no place even if its video is active. A stream has one picture and
  // the later place wins, so a claim from here could take it away from the large tile.
  const hasPicture = Boolean(oVideo?.active) && !selected
  const isSharing = type === StreamType.Sharing
  // A pause outranks the parent's message. The title belongs to that message, so it is drawn only
  // if the comparison below finds the parent's text still in use.
  const message = isPaused ? 'content.descriptions.inactive_stream' : props.message
  const name = contact ? getContactFullName(contact, false, oLastNameIsFirst) : ''
  const isBarShown = mini || isShown || isMenuOpen || isFocused
  // The user's own stream has no participant. Its bar stays mounted even when it is not shown,
  // while other tiles mount theirs on demand and therefore need a tab stop on the figure itself.
  const isOwn = !callStream.participantStore
  // A shared screen without sound is no reason to warn. The sign also gives way to the bar, so an
  // own small tile, whose bar is shown all the time, does not have it.
  const isMute = isOwn && !isSharing && !callStream.oAudio
  // A finger shows the controls when it has left: coming earlier, one of them would take the press.
  const follow = ({ pointerType }: PointerEvent) => pointerType !== 'touch' && show()
  return (
    <figure
      ref={hasPicture ? setSlot : undefined}
      className={classNames(styles.tile, mini && styles.mini, selected && styles.selected, !hasPicture && styles.blank)}
      aria-label={name}
      tabIndex={mini || isOwn ? undefined : 0} // its controls come with the focus
      onFocus={({ target }) => setIsFocused(target.matches(':focus-visible'))} // a press leaves the picture free again
      onBlur={({ currentTarget, relatedTarget }) => setIsFocused(currentTarget.contains(relatedTarget))}
      onPointerEnter={follow}
      onPointerMove={follow}
      onClick={show}
    >
      {hasPicture && props.isLoading && (
        <div className={styles.loading}>
          <Loader transparent />
        </div>
      )}
      {(!hasPicture || message) && (
        <div className={styles.middle}>
          {selected && <Icon name="activeThumb" />}
          {selected && isSharing && <Icon name="shareScreen" />}
          {!hasPicture && !(selected && isSharing) && contact && (
            <Avatar
              {...getContactAvatarProps(contact)}
              size={avatarSize}
              pulsation={selected ? undefined : pulsation}
            />
          )}
          {message && !selected && (
            <p className={styles.message}>
              {message === props.message && props.messageTitle && <b>{t(props.messageTitle)}</b>}
              {t(message)}
            </p>
          )}
        </div>
      )}
      {mini && !selected && (
        <button
          type="button"
          className={styles.select}
          aria-label={labelled(t('buttons.call_fullview'), name)}
          onClick={props.onSelect}
        />
      )}
      {connectionType && !mini && isBarShown && (
        <span className={styles.connection}>
          <ConnectionTypeBadge type={connectionType} />
        </span>
      )}
      {statistics && <TileStatistics statuses={statistics} />}
      {isMute && !isBarShown && (
        // Whoever talks and is not heard has to see why, also while the controls are away.
        <span role="img" aria-label={t('content.labels.microphone_is_off')} className={styles.mute}>
          <Icon name="microOff" size={20} />
        </span>
      )}
      {(isBarShown || isOwn) && <TileBar {...props} name={name} isShown={isBarShown} onMenuToggle={setIsMenuOpen} />}
    </figure>
  )
})
