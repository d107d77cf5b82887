/*
 * Turns one stream of another participant into the props of a stream tile. What is shown comes
 * from the participant, the connection and the stream's controller; what can be done depends on
 * whether this side leads the call. Without that lead, muting, handing over and removing are
 * passed as undefined, while selecting the stream stays possible for everybody.
 */
import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { AvatarPulsation } from 'src/components/UI/Avatar/Avatar'
import { CallResponse, ParticipantStatus, StreamType } from 'src/core/records/call-enums'
import type { CallParticipantStore } from 'src/stores/calls/call-participant-store'
import { StreamTile, type TileLook } from './StreamTile'

/**
 * Asked only when the participant isn't away, which is why reconnecting has no entry: it gives the
 * danger ring before this is read. Somebody offline whose connection and data channel still work
 * isn't away, and gets the warning ring when speaking. An unlisted status gives none.
 */
const RINGS: Partial<Record<ParticipantStatus, AvatarPulsation>> = {
  [ParticipantStatus.RemoteAccepting]: AvatarPulsation.Success,
  [ParticipantStatus.Negotiating]: AvatarPulsation.Success,
  [ParticipantStatus.Speaking]: AvatarPulsation.Warning,
}

/** Somebody who isn't there and to whom nothing runs either. */
const isAway = ({ oIsOnline, cStatus, connection }: CallParticipantStore) =>
  cStatus === ParticipantStatus.Reconnecting ||
  (!oIsOnline && !(connection.oConnectionState === 'connected' && connection.oDataChannelIsOpened))

const { Main, Sharing } = StreamType

/** Another person's camera and microphone, or the screen that they share. */
export const ParticipantTile = observer(function ParticipantTile(
  look: TileLook & { participant: CallParticipantStore },
) {
  // The participant is kept out of the rest, which goes on to the tile as it is.
  const { participant, callStream, ...rest } = look
  const { oShowCallStreamsStatistic } = useSession().userSettingsStore
  const { userId, callStore: call, connection, streamsControllers } = participant
  const { type, oAudio, oVideo, toggleVideoMode } = callStream
  // Decides what closing does: on the main stream it removes the person from the call, on a shared
  // screen only that stream.
  const isMain = type === Main
  const hasJoined = participant.oCallResponse === CallResponse.Accepted // nobody leads a call that still rings
  // Read during the render, so the tile's actions come and go when the lead changes hands.
  const isOwnCall = call.members.cIsLedHere
  // Holds the status of both streams, whichever of them this tile shows. Switched off, or in a
  // miniature, the expression is false, which is turned into undefined for the tile.
  const statistics = oShowCallStreamsStatistic &&
    !look.mini && {
      [Main]: streamsControllers[Main].cStreamStatus,
      [Sharing]: streamsControllers[Sharing].cStreamStatus,
    }
  return (
    <StreamTile
      {...rest}
      callStream={callStream}
      contact={participant.cContact}
      message={participant.cMessage}
      isOwner={isMain && call.oRemoteOwner === userId}
      pulsation={isAway(participant) ? AvatarPulsation.Danger : RINGS[participant.cStatus]}
      connectionType={connection.oConnectionType}
      statistics={statistics || undefined}
      isLoading={streamsControllers[type].oRemoteLoader}
      closeText={isMain ? 'content.labels.remove_from_call' : 'content.labels.stop_this_sharing'}
      onAudioToggle={isOwnCall && oAudio ? () => call.requestRemoveParticipantTrack(userId, type, 'audio') : undefined}
      onVideoModeToggle={isMain && oVideo ? toggleVideoMode : undefined}
      onMakeOwner={isOwnCall && isMain && hasJoined ? () => call.requestSwitchOwner(userId) : undefined}
      onSelect={() => call.setSelectedStream({ streamType: type, participantId: userId })}
      onClose={
        isOwnCall
          ? () => (isMain ? call.kickParticipant(userId) : call.requestRemoveParticipantStream(userId, type))
          : undefined
      }
    />
  )
})
