/*
 * Turns one of the user's own streams into the props of a stream tile. The same component serves
 * the camera and the shared screen, and the stream's type decides which actions it offers and what
 * closing means: leaving the call, or only ending the sharing. An action that isn't offered is
 * passed as undefined.
 */
import { observer } from 'mobx-react-lite'
import { useRoot, useSession } from 'src/components/contexts'
import { AvatarPulsation } from 'src/components/UI/Avatar/Avatar'
import { CallStatus, StreamType } from 'src/core/records/call-enums'
import { StreamTile, type TileLook } from './StreamTile'

/** The user's own camera and microphone, or the screen that they share. */
export const OwnTile = observer(function OwnTile(look: TileLook) {
  const { cFormattedUserData } = useSession()
  // May be missing, hence the optional reads below. Only an explicit false takes a control away,
  // and only in a call with an inviter; an undefined value leaves it there.
  const invitation = useRoot().oUrlParserManagerStore.oUrlComParserStore
  const { type, callStore: call, toggleVideoMode, oVideo } = look.callStream
  // Switching tracks, the video mode and the hold sound belong to the main stream, so the tile of
  // a shared screen has none of them.
  const isMain = type === StreamType.Main
  // Somebody may have been invited to speak only.
  const isAllowed = (has: boolean | undefined) => isMain && (!call.inviter || has !== false)
  // The button for the hold sound is there only while the other side holds the call.
  const isWaiting = call.cStatus === CallStatus.RemoteHolding
  return (
    <StreamTile
      {...look}
      contact={cFormattedUserData}
      message={look.mini ? null : call.oMessage} // it stands over the large picture then
      messageTitle={call.oMessageTitle}
      isOwner={isMain && !call.oRemoteOwner}
      pulsation={AvatarPulsation.Warning}
      isOpening={{ audio: isMain && call.processingAudio, video: isMain && call.processingVideo }}
      hasHoldSound={!call.oMuteHoldSound}
      closeText={isMain ? 'content.labels.leave_call' : 'content.labels.stop_this_sharing'}
      endsCall={isMain}
      onAudioToggle={isAllowed(invitation?.cHasAudio) ? () => void call.toggleMainLocalTrack('audio') : undefined}
      onVideoToggle={isAllowed(invitation?.cHasVideo) ? () => void call.toggleMainLocalTrack('video') : undefined}
      onVideoModeToggle={isMain && oVideo ? toggleVideoMode : undefined}
      onHoldMute={isMain && isWaiting ? call.toggleHoldSound : undefined}
      onSelect={() => call.setSelectedStream({ streamType: type, participantId: null })}
      onClose={isMain ? () => call.closeCall() : call.stopScreensharing}
    />
  )
})
