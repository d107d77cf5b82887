import type { CallParticipantEntry, CallSocketMessage as M, ServerCall } from './socket-messages'

type OfCall<Fields = unknown> = { callId: string } & Fields
/** `participantId`: whom it is about, or whose message it is. */
type OfParticipant<Fields = unknown> = OfCall<{ participantId: string } & Fields>

type Description = { description: RTCSessionDescriptionInit }
type Candidate = { candidate: RTCIceCandidateInit }

/** What the server tells about calls; each message also names the session that it is for. */
export type CallNews = {
  /** The receiver stands among the participants. */
  [M.RequestIn]: OfCall<{ owner: string; requestId: string; participants: CallParticipantEntry[] }>
  [M.NotReachedIn]: OfParticipant
  [M.DeclineIn]: OfParticipant
  [M.DeclinedElsewhereIn]: OfCall
  [M.AcceptIn]: OfParticipant
  [M.AcceptedElsewhereIn]: OfCall
  [M.DescriptionIn]: OfParticipant<Description>
  [M.IceIn]: OfParticipant<Candidate>
  [M.InviteParticipantIn]: OfCall<{ newParticipant: string }>
  [M.RemoveParticipantIn]: OfParticipant
  [M.RequestRemoveTrackIn]: OfCall
  [M.RequestRemoveStreamIn]: OfCall
  [M.EndIn]: OfCall<{ notAvailable?: boolean }>
  [M.RequestMergeIn]: OfParticipant<{ targetCallId: string; targetCallParticipants: string[] }>
  /** With `targetCallId` it is for somebody who has agreed, in vain. */
  [M.DeclineMergeIn]: OfCall<{ targetCallId?: string }>
  /** Without `newCall` nothing takes the place of the call that was merged away. */
  [M.MergedIn]: OfCall<{ newCall?: ServerCall }>
  [M.ParticipantMergedIn]: OfCall<{ participant: CallParticipantEntry }>
  [M.HoldIn]: OfParticipant
  [M.ResumeIn]: OfParticipant
  [M.SwitchOwnerIn]: OfCall<{ newOwner: string }>
}

/** What the app tells the server; each message also names the session that speaks. */
export type CallOrders = {
  [M.RequestOut]: OfCall<{ participants: string[] }>
  [M.DeclineOut]: OfCall<{ notAvailable?: boolean }>
  [M.AcceptOut]: OfCall<{ hold: boolean }>
  [M.DescriptionOut]: OfParticipant<Description>
  [M.IceOut]: OfParticipant<Candidate>
  [M.InviteParticipantOut]: OfCall<{ newParticipant: string }>
  [M.RemoveParticipantOut]: OfParticipant
  [M.RequestRemoveTrackOut]: OfParticipant<{ streamId: string; trackType: 'audio' }>
  [M.RequestRemoveStreamOut]: OfParticipant<{ streamId: string }>
  [M.EndOut]: OfCall
  [M.RequestMergeOut]: OfCall<{ targetCallId: string }>
  [M.DeclineMergeOut]: OfCall<{ targetCallId: string }>
  [M.ConfirmMergeOut]: OfCall<{ targetCallId: string }>
  [M.HoldOut]: OfCall
  [M.ResumeOut]: OfCall
  [M.SwitchOwnerOut]: OfCall<{ newOwner: string }>
}
