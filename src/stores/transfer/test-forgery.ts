/*
 * Lets a test send hand-made messages over the real connection between two devices, so that it can
 * say what the app itself wouldn't. The sender must have been started. Each message waits for the
 * link, and then for the world to come to rest, so its effects can be looked at right after the
 * call.
 */
import { randomUUID } from 'node:crypto'
import { ThumbKind } from 'src/core/media/file-types'
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { DATA_CHANNEL_SLICE_SIZE, type MessageContentPayload, type PeerMessage, PeerMessageType } from './peer-messages'
import { placeFiles, type TestDevice, type TestFile, type TestWorld } from './test-delivery'

/** Speaks to a device without the rules. */
export function forge(world: TestWorld, from: TestDevice, to: TestDevice) {
  const { connectionsManager } = from.session.jobsManagerStore
  const { connection } = connectionsManager.getOrCreateTransceiver(to.deviceId, to.userId, true)
  // Shared by all messages of one call of forge().
  const comSessionId = randomUUID()
  // The fields come last, so they can replace even the session id or the type.
  const say = async (type: PeerMessageType, fields: object = {}) => {
    await world.until(() => connection.cConnected)
    connection.sendMessage({ comSessionId, type, ...fields } as PeerMessage)
    await world.rest()
  }
  return {
    say,
    ask: (messageId: string, filesHashes: string[] = [], child = false) =>
      say(PeerMessageType.MessageRequest, { delegation: false, child, messageId, filesHashes }),
    sendSegment: async (fileHash: string, segment: number, data: Uint8Array<ArrayBuffer>, isLast = true) => {
      await say(PeerMessageType.FileSegmentStart, { payload: { fileHash, segment, isLast } })
      for (let at = 0; at < data.length; at += DATA_CHANNEL_SLICE_SIZE) {
        // `slice` copies, so the buffer holds these bytes alone; that of a `subarray` would be the
        // whole data. Empty data sends only the start and the end.
        connection.sendMessage(null, data.slice(at, at + DATA_CHANNEL_SLICE_SIZE).buffer)
      }
      await say(PeerMessageType.FileSegmentEnd)
    },
  }
}

/** Content as Anna could send it to Ben. */
export const makePayload = (
  message: Partial<MessageContentPayload['message']>,
  files: (TestFile & { name?: string })[] = [],
  child = false,
): MessageContentPayload => ({
  child,
  message: {
    id: randomUUID(),
    type: MessageType.Editor,
    senderId: '1000000000000001',
    createdAt: 1,
    ...message,
    eHtml: placeFiles(message.eHtml ?? 'forged', files),
  },
  receivers: [{ listType: ListType.To, contactId: '2000000000000002' }],
  files: files.map(({ id, hash, bytes, type, name = 'file' }) => ({
    id,
    hash,
    type,
    name,
    size: bytes.length,
    thumb: ThumbKind.None,
  })),
})
