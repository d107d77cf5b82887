import type { ConnectionType } from 'src/core/record-enums'
import type { PeerMessage } from './peer-messages'

/** What a link reports to its owner. */
export type LinkOwner = {
  onConnectionMessage(data: string | ArrayBuffer): void
  /** A frame went out. */
  startIdleTimer(): void
}

/** The road between two devices: frames arrive in the order in which they were sent, or not at all. */
export interface Link {
  /** Observable. */
  readonly cConnected: boolean
  readonly lastConnectionType: ConnectionType | null
  /** A frame sent while there is no connection is lost. */
  sendMessage(message: PeerMessage | null, binary?: ArrayBuffer): void
  onRemoteDescription(description: RTCSessionDescriptionInit): Promise<void>
  onRemoteCandidate(candidate: RTCIceCandidateInit): Promise<void>
  destroy(): void
}
