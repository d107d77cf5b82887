import type { ConnectionType } from 'src/core/records/record-enums'
import type { PeerMessage } from './peer-messages'

export type Bytes = ArrayBuffer | Uint8Array<ArrayBuffer>

/** What a link asks of its owner, and reports to it. */
export type LinkOwner = {
  /** The remote device and its user. */
  readonly id: string
  readonly deviceId: string
  readonly userId: string
  onConnectionMessage(data: string | ArrayBuffer): void
  /** A frame has left, or much of what the line was still busy with: what only waits in a queue shows nothing of it. */
  startIdleTimer(frame?: string | Bytes): void
}

/** The road between two devices: frames arrive in the order in which they were sent, or not at all. */
export interface Link {
  /** Observable. */
  readonly cConnected: boolean
  readonly lastConnectionType: ConnectionType | null
  /** A frame sent while there is no connection is lost. Bytes must stay as they are until the other side answers. */
  sendMessage(message: PeerMessage | null, binary?: Bytes): void
  /** The offer comes from an app that knows nothing of this link: it was started anew, or has given the link up. */
  isForsaken(offer: RTCSessionDescriptionInit): boolean
  onRemoteDescription(description: RTCSessionDescriptionInit): Promise<void>
  onRemoteCandidate(candidate: RTCIceCandidateInit): Promise<void>
  destroy(): void
}
