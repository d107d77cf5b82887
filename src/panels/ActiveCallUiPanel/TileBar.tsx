/*
 * Draws the caption of a tile, with its name and the controls for the handlers that were passed
 * in. Four actions are described once as rows and used twice: as buttons on tiles that are not
 * mini, and together in a popup menu. Sound and video stand apart from the rows, because their
 * look also depends on the tracks of the stream. The parent decides whether the bar is shown and
 * hears through onMenuToggle about the menu.
 */
import { observer } from 'mobx-react-lite'
import { VolumeMeter } from 'src/components/media/VolumeMeter'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { classNames } from 'src/components/UI/class-names'
import { Icon, type IconName } from 'src/components/UI/Icon/Icon'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { useTranslation } from 'src/components/UI/use-translation'
import { StreamType, VideoMode } from 'src/core/records/call-enums'
import type { TextKey } from 'src/core/language/i18n'
import type { CallStreamStore } from 'src/stores/calls/call-stream-store'
import styles from './StreamTile.module.css'

/** What can be done with a stream; what can't has no control. */
export type TileActions = {
  /** The next press is to turn it off; until it is there, it doesn't look as if it were on. */
  isOpening?: { audio: boolean; video: boolean }
  /** People who wait hear music. */
  hasHoldSound?: boolean
  /**
   * Required even without onClose, since the row for closing is built first and dropped afterwards
   * if it has nothing to run.
   */
  closeText: TextKey
  /** Closing it ends the call for this user. */
  endsCall?: boolean
  onAudioToggle?: () => void
  onVideoToggle?: () => void
  onVideoModeToggle?: () => void
  onHoldMute?: () => void
  onMakeOwner?: () => void
  onClose?: () => void
}

type Props = TileActions & {
  callStream: CallStreamStore
  name: string
  isOwner: boolean
  mini: boolean
  selected: boolean
  isShown: boolean
  onMenuToggle: (isOpen: boolean) => void
}

/**
 * Serves both the button and the menu entry. A row without run appears in neither; active and
 * danger change only the button.
 */
type Row = { icon: IconName; text: TextKey; run?: () => void; active?: boolean; danger?: boolean }

/** Whose stream it is, and what can be done with it. */
export const TileBar = observer(function TileBar(props: Props) {
  const { callStream, name, mini, selected, isShown, isOpening, hasHoldSound, onAudioToggle, onVideoToggle } = props
  const t = useTranslation()
  const { type, oAudio, oVideo, oVideoMode, participantStore } = callStream
  const isSharing = type === StreamType.Sharing
  const hasAudio = Boolean(oAudio) || Boolean(isOpening?.audio)
  // An opening track counts for the text alone. With oVideo still empty and isOpening.video true,
  // the tooltip offers to turn the video off, while the icon remains videoCameraOff and is not
  // active.
  const hasVideo = Boolean(oVideo) || Boolean(isOpening?.video)
  const isCover = oVideoMode === VideoMode.Cover
  // Somebody else can only be asked to mute, whatever the state of their sound; the choice between
  // on and off is for the user's own stream. Without onAudioToggle the meter stays, but has
  // neither this text nor a press.
  const audioText = participantStore
    ? 'content.labels.ask_to_mute'
    : hasAudio
      ? 'content.labels.disable_audio_track'
      : 'content.labels.enable_audio_track'

  // The icon is the same in both modes. The text names the mode that the next press leads to,
  // while active tells that Cover is in use now.
  const mode: Row = {
    icon: 'containMode',
    text: isCover ? 'content.labels.enable_contain_video_mode' : 'content.labels.enable_cover_video_mode',
    run: props.onVideoModeToggle,
    active: isCover,
  }
  // A missing hasHoldSound counts as silence, so the text then offers to turn the music on.
  const music: Row = {
    icon: 'backgroundSoundOff',
    text: hasHoldSound ? 'content.labels.mute_hold_sound' : 'content.labels.unmute_hold_sound',
    run: props.onHoldMute,
    active: hasHoldSound,
  }
  const owner: Row = { icon: 'crown', text: 'content.labels.make_owner', run: props.onMakeOwner }
  const close: Row = { icon: 'close', text: props.closeText, run: props.onClose, danger: props.endsCall }
  // Gives undefined or false where no button belongs, and React draws neither. A mini tile
  // therefore has these actions in its menu only.
  const renderButton = ({ icon, text, run, active, danger }: Row) =>
    run &&
    !mini && (
      <IconButton
        icon={icon}
        tooltipText={t(text)}
        active={active}
        onClick={run}
        className={classNames(styles.spare, danger && styles.ends)}
      />
    )
  // Without a single row the whole menu is left out, opener included. The icons serve as React
  // keys in the menu, so two rows must not share one.
  const rows = [mode, music, owner, close].filter(({ run }) => run)
  return (
    <figcaption className={classNames(styles.bar, !isShown && styles.away)}>
      <span className={styles.name}>
        {props.isOwner && <Icon name="crown" size={16} />}
        {isSharing && !selected && <Icon name="shareScreen" size={16} />}
        <bdi>{name}</bdi>
      </span>
      {renderButton(mode)}
      {!isSharing && !selected && (
        <VolumeMeter
          audioEnabled={Boolean(oAudio)}
          mediaStream={isShown ? oAudio?.stream : null}
          tooltipText={onAudioToggle && t(audioText)}
          className={styles.meter}
          onClick={onAudioToggle}
        />
      )}
      {onVideoToggle && !selected && (
        <IconButton
          icon={oVideo ? 'videoCamera' : 'videoCameraOff'}
          active={Boolean(oVideo)}
          tooltipText={t(hasVideo ? 'content.labels.disable_video_track' : 'content.labels.enable_video_track')}
          onClick={onVideoToggle}
        />
      )}
      {renderButton(music)}
      {rows.length > 0 && (
        <PopupActions openerTooltipText={t('content.labels.tile_actions', { name })} onToggle={props.onMenuToggle}>
          {() =>
            rows.map(({ icon, text, run }) => (
              <ActionButton key={icon} icon={icon} onClick={run}>
                {t(text)}
              </ActionButton>
            ))
          }
        </PopupActions>
      )}
      {renderButton(close)}
    </figcaption>
  )
})
