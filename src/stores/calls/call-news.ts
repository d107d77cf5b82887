/*
 * Turns messages of the server about a call into method calls on that call or on one of its
 * participants. A table holds one reader for each message type, and `readNewsOf` makes a list of
 * subscriptions from it for a given call. Every callback compares the call id first, so several
 * calls can listen to the same messages side by side.
 */
import type { CallNews } from 'src/api/call-payloads'
import { CallSocketMessage as M, RemoteParticipantStatus } from 'src/api/socket-messages'
import type { NewsSubscription } from 'src/api/signals'
import { StreamType } from 'src/core/records/call-enums'
import type { CallParticipantStore } from './call-participant-store'
import type { CallStore } from './call-store'
import { tellEndOfCall } from './end-notice'

/** The manager of a session's calls hears these itself. */
type ForManager = M.RequestIn | M.MergedIn

/**
 * A mapped type without optional keys: a message type added to `CallNews` does not compile until
 * it has a reader here or is left to the manager.
 */
type Readers = { [T in Exclude<keyof CallNews, ForManager>]: (call: CallStore, news: CallNews[T]) => unknown }

/** Passes it to the participant whom it is about; nobody else's business is told. */
const about =
  <News extends { participantId: string }>(tell: (participant: CallParticipantStore, news: News) => unknown) =>
  (call: CallStore, news: News) => {
    // A message can arrive after its participant has gone; it is then dropped.
    const participant = call.findParticipant(news.participantId)
    return participant && tell(participant, news)
  }

/** Where others go on without this user, it is no end like any other. */
function leaveRemoved(call: CallStore) {
  // Worked out before everybody is ended, since that changes the list it counts. The list holds
  // the others only, so it takes two of them for a talk to go on without this user.
  const goesOn = call.oLocalAcceptTime !== null && call.oParticipants.length > 1
  call.endAllParticipants()
  if (goesOn) tellEndOfCall('flash.warnings.removed_from_call')
}

/** What each message of the server does to a call. */
const READERS: Readers = {
  [M.AcceptIn]: about(participant => participant.handleMessageAcceptIn()),
  [M.DeclineIn]: about(participant => participant.handleMessageDeclineIn()),
  [M.NotReachedIn]: about(participant => participant.handleMessageNotReachedIn()),
  [M.HoldIn]: about(participant => participant.handleMessageHoldIn()),
  [M.ResumeIn]: about(participant => participant.handleMessageResumeIn()),
  [M.DescriptionIn]: about((participant, news) => participant.handleMessageDescriptionIn(news)),
  [M.IceIn]: about((participant, news) => participant.handleMessageIceIn(news)),
  [M.RequestMergeIn]: about((participant, news) => participant.handleMessageRequestMergeIn(news)),

  [M.AcceptedElsewhereIn]: call => call.resolveElsewhere(),
  [M.DeclinedElsewhereIn]: call => call.resolveElsewhere(),
  [M.EndIn]: (call, news) => call.closeCall(true, news),
  [M.InviteParticipantIn]: (call, { newParticipant }) =>
    call.addParticipant({ quorlId: newParticipant, status: RemoteParticipantStatus.Requesting }),
  [M.ParticipantMergedIn]: (call, { participant }) => call.addParticipant(participant),
  // The user is not among the participants, so their own removal has to end the call for everybody
  // here.
  [M.RemoveParticipantIn]: (call, { participantId }) =>
    participantId === call._session.userId ? leaveRemoved(call) : call.endParticipant(participantId),
  [M.SwitchOwnerIn]: (call, { newOwner }) => call.handleNewOwner(newOwner),
  [M.DeclineMergeIn]: (call, { targetCallId }) => call.handleMergeDeclined(targetCallId !== undefined),
  [M.RequestRemoveStreamIn]: call => {
    // Asked before the sharing is stopped, as the stream would no longer be active afterwards and
    // the user would not be told.
    if (call.localStreams[StreamType.Sharing].cIsActive) call.showMessage('content.descriptions.sharing_stopped')
    call.stopScreensharing()
  },
  [M.RequestRemoveTrackIn]: call => {
    call.showMessage('content.descriptions.audio_muted_from_remote')
    return call.toggleMainLocalTrack('audio', false)
  },
}

export const readNewsOf = (call: CallStore): NewsSubscription[] =>
  Object.entries(READERS).map(
    ([type, read]) =>
      ({
        type,
        // The cast is needed because `Object.entries` loses the tie between a type and its reader;
        // the table's own type has already checked each pair.
        callback: (news: CallNews[keyof Readers]) =>
          news.callId === call.id ? (read as (call: CallStore, news: unknown) => unknown)(call, news) : undefined,
      }) as NewsSubscription,
  )
