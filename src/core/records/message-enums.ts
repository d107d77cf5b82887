export enum MessageType {
  /** Written in the editor. */
  Editor = 'Editor',
  Call = 'Call',
  /** Somebody asks for communication. */
  ComAccess = 'ComAccess',
  /** The content has been removed. */
  Deleted = 'Deleted',
}

export enum ComAccessStage {
  New = 'New',
  Accepted = 'Accepted',
}

/** A receiver without a status and without a delivery time is still pending. */
export enum DeliverStatus {
  Failed = 'Failed',
  /** Handed to another of the sender's own devices. */
  Delegated = 'Delegated',
  /** A mail that was handed over without an answer: it may have arrived. */
  Unknown = 'Unknown',
}

export enum LastEventType {
  Text = 'Text',
  Image = 'Image',
  Audio = 'Audio',
  Video = 'Video',
  File = 'File',
  Multimedia = 'Multimedia',
  InCall = 'InCall',
  OutCall = 'OutCall',
  MissedCall = 'MissedCall',
  ComAccess = 'ComAccess',
}

type CountedEvent = LastEventType.Image | LastEventType.Audio | LastEventType.Video | LastEventType.File

/** What a chat shows of its newest message; stored with the chat. */
export type LastEvent =
  | { type: LastEventType.Text; data: { text: string } }
  | { type: CountedEvent; data: { count: number } }
  | { type: LastEventType.Multimedia | LastEventType.MissedCall; data?: undefined }
  | { type: LastEventType.InCall | LastEventType.OutCall; data: { duration: number; declined: boolean } }
  | { type: LastEventType.ComAccess; data: { stage: ComAccessStage } }
