/*
 * Times segments of 1 MiB over the app's own link and over a bare data channel, so that the two
 * can be compared. For the app's link, one page calls `send` and the other `receive` with the
 * first one's `comSessionId`, after `links` has connected them. For the bare one, the offer from
 * `joinBare` goes to the other page's `joinBare`, and the answer comes back to the first.
 * `measure` then runs on the page that sends.
 */
import { type PeerMessage, PeerMessageType } from 'src/stores/transfer/peer-messages'
import { links } from './link-page.ts'

/**
 * 64 slices of 16,384 bytes make 1,048,576 bytes, which is 1 MiB.
 */
const SLICE = new ArrayBuffer(16_384)
const SLICES = 64
const comSessionId = crypto.randomUUID()
const as = (fields: object) => ({ comSessionId, ...fields }) as PeerMessage

/**
 * Kept between calls, so that the answer reaches the same connection that made the offer.
 */
let bare: RTCPeerConnection | undefined
/** Each brings one segment of 1 MiB over and waits for its confirmation. */
const sendSegment: Record<'app' | 'bare', () => Promise<void>> = { app: Promise.reject, bare: Promise.reject }

const speed = {
  comSessionId,

  /** The app's link: its frames go the whole way from the transceiver here to the one there. */
  send() {
    const [transceiver] = links.transceivers
    const { connection } = transceiver
    const payload = { fileHash: '0'.repeat(64), segment: 0, isLast: false }
    // The sender is registered once and calls whatever `confirm` holds at that moment; each
    // segment puts its own `done` there.
    let confirm = () => {}
    const sender = { id: comSessionId, validateResponseMessage: async () => confirm(), destroy() {} }
    transceiver.setSender(sender as never)
    sendSegment.app = () =>
      new Promise(done => {
        // Set before the first frame leaves, so that the confirmation can't resolve the segment
        // before this one.
        confirm = done
        connection.sendMessage(as({ type: PeerMessageType.FileSegmentStart, payload }))
        for (let i = 0; i < SLICES; i++) connection.sendMessage(null, SLICE)
        connection.sendMessage(as({ type: PeerMessageType.FileSegmentEnd }))
      })
  },
  receive(comSessionId: string) {
    const [transceiver] = links.transceivers
    const onMessage = (message: PeerMessage | ArrayBuffer) => {
      // Slices are dropped on arrival; only the end of a segment is answered.
      if (message instanceof ArrayBuffer || message.type !== PeerMessageType.FileSegmentEnd) return
      transceiver.connection.sendMessage({ comSessionId, type: PeerMessageType.Confirm })
    }
    transceiver.setReceiver({ request: { comSessionId }, onMessage, destroy() {} } as never)
  },

  /** A bare data channel for the same frames. Without a description it makes the offer. */
  async joinBare(description?: RTCSessionDescriptionInit) {
    const connection = (bare ??= new RTCPeerConnection())
    if (description) await connection.setRemoteDescription(description)
    else {
      const channel = connection.createDataChannel('bare')
      sendSegment.bare = () =>
        new Promise(done => {
          channel.onmessage = () => done()
          for (let i = 0; i < SLICES; i++) channel.send(SLICE)
          channel.send('end')
        })
    }
    // With the answer in place the offering side is done and has no description of its own left to
    // make.
    if (description?.type === 'answer') return undefined
    connection.ondatachannel = ({ channel }) => {
      // The slices are binary, so a string can only be the end mark.
      channel.onmessage = ({ data }) => typeof data === 'string' && channel.send('ok')
    }
    // Listens before `setLocalDescription`, which starts the gathering. The description is read
    // only when gathering is complete, so it holds the candidates and no separate exchange of them
    // is needed.
    const gathered = new Promise<void>(done => {
      connection.onicegatheringstatechange = () => connection.iceGatheringState === 'complete' && done()
    })
    await connection.setLocalDescription()
    await gathered
    return connection.localDescription!.toJSON() as RTCSessionDescriptionInit
  },
  get isBareJoined() {
    return bare?.sctp?.state === 'connected'
  },

  /** Milliseconds for so many segments. */
  async measure(road: 'app' | 'bare', segments: number) {
    const start = performance.now()
    // One segment at a time: the result includes the wait for each confirmation.
    for (let i = 0; i < segments; i++) await sendSegment[road]()
    return performance.now() - start
  },
}
export type LinkSpeed = typeof speed

Object.assign(globalThis, { speed })
