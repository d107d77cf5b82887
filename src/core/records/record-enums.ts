/** The three lists of a message's addressees. */
export enum ListType {
  To = 'to',
  Cc = 'cc',
  Bcc = 'bcc',
}

/** How a peer link ran: inside one network, directly between two, or relayed. */
export enum ConnectionType {
  Host = 'Host',
  PeerToPeer = 'PeerToPeer',
  Turn = 'Turn',
}

export enum Gender {
  Male = 'M',
  Female = 'F',
  Other = 'O',
}

export enum CallHistoryEventType {
  Start = 0,
  Stop = 1,
}
