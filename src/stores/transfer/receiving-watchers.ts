import type { SessionStore } from '../session/session-store'
import type { MessageContentPayload } from './peer-messages'

/** Shows files in the viewer as soon as they are here. Hashes of thumbnails end in "-thumb". */
type ReceivingViewer = {
  /** The set shrinks as the items arrive. */
  handleFilesReceivingStarted(itemHashes: ReadonlySet<string>): void
  handleFileSegmentReceived(hash: string, segment: number): void
  handleFileReceived(hash: string): unknown
  handleFilesReceivingStopped(itemHashes: ReadonlySet<string>): void
}

/** Hands images that arrive to other medical software. */
type ReceivingBridge = {
  addReceiveNotificationToQueue(notice: { senderId: string; files: MessageContentPayload['files'] }): void
  addOutboxFileToQueue(hash: string, messageId: string): void
}

type Watchers = {
  viewerStore?: { _viewerChatSyncStore?: ReceivingViewer }
  dicomBridgeStore?: Partial<ReceivingBridge>
}

/** Who follows what arrives, besides the chat. Each comes with a part of the app that not every session has. */
export function getReceivingWatchers(session: SessionStore) {
  const { viewerStore, dicomBridgeStore } = session as Watchers
  return { viewer: viewerStore?._viewerChatSyncStore, bridge: dicomBridgeStore }
}
