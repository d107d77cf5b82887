/** What somebody in a call sends: camera and microphone, and beside them a shared screen. */
export enum StreamType {
  Main = 'Main',
  Sharing = 'Sharing',
}

/** The values are those of `object-fit`. */
export enum VideoMode {
  Contain = 'contain',
  Cover = 'cover',
}

/** From nothing to everything: steps go up and down along this order. */
export enum StreamQuality {
  Stop = 'Stop',
  Low = 'Low',
  Medium = 'Medium',
  High = 'High',
}

/** Who is asked to join another call, and stays silent for so long, says no: here and at the back end. */
export const MERGE_ANSWER_MS = 60_000

export enum ParticipantStatus {
  /** This user has not answered yet. */
  LocalAccepting = 'LocalAccepting',
  /** The participant has not answered yet. */
  RemoteAccepting = 'RemoteAccepting',
  Negotiating = 'Negotiating',
  Speaking = 'Speaking',
  Reconnecting = 'reconnecting',
  LocalHolding = 'LocalHolding',
  RemoteHolding = 'RemoteHolding',
  Finished = 'Finished',
}

export enum CallStatus {
  Active = 'Active',
  Reconnecting = 'Reconnecting',
  LocalHolding = 'LocalHolding',
  RemoteHolding = 'RemoteHolding',
  Finished = 'Finished',
}

export enum CallResponse {
  Accepted = 'Accepted',
  NotReached = 'NotReached',
  Declined = 'Declined',
}

/** How somebody found a call, once it is over. */
export enum FeedbackScore {
  Awful = 'awful',
  Neutral = 'neutral',
  Excellent = 'excellent',
}
