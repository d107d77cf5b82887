import { StreamType } from 'src/core/records/call-enums'
import { STREAM_IDS } from './traffic'
import type { VideoLimit } from './video-limits'

export type Transceivers = Readonly<Record<StreamType, Readonly<Record<'audio' | 'video', RTCRtpTransceiver>>>>

/** Each device can write and read these without asking which. */
const VIDEO_CODECS = ['video/VP8', 'video/rtx']

/** The order decides their places in the session description. */
export function addTransceivers(connection: RTCPeerConnection): Transceivers {
  const add = (kind: 'audio' | 'video') => connection.addTransceiver(kind, { direction: 'sendrecv' })
  return {
    [StreamType.Main]: { audio: add('audio'), video: add('video') },
    [StreamType.Sharing]: { audio: add('audio'), video: add('video') },
  }
}

const PLACES = Object.values(STREAM_IDS).flatMap(({ audio, video }) => [audio, video])

/** Those that an offer has brought; null when it isn't one of this system. */
export function findTransceivers(connection: RTCPeerConnection): Transceivers | null {
  const byId = new Map<string | null, RTCRtpTransceiver>()
  for (const transceiver of connection.getTransceivers()) {
    if (transceiver.mid === null) continue
    // Who offers more than that could keep this device busy with pictures that nobody sees.
    transceiver.direction = PLACES.includes(transceiver.mid) ? 'sendrecv' : 'inactive'
    byId.set(transceiver.mid, transceiver)
  }
  const find = (type: StreamType) => {
    const [audio, video] = [byId.get(STREAM_IDS[type].audio), byId.get(STREAM_IDS[type].video)]
    return audio && video && { audio, video }
  }
  const [main, sharing] = [find(StreamType.Main), find(StreamType.Sharing)]
  return main && sharing ? { [StreamType.Main]: main, [StreamType.Sharing]: sharing } : null
}

export function configureTransceivers(transceivers: Transceivers) {
  const known = globalThis.RTCRtpSender?.getCapabilities?.('video')?.codecs ?? []
  const codecs = known.filter(({ mimeType }) => VIDEO_CODECS.includes(mimeType))
  if (!codecs.length) return
  for (const { video } of Object.values(transceivers)) {
    try {
      video.setCodecPreferences(codecs)
    } catch {
      // The browser's own choice serves as well.
    }
  }
}

/** Text on a shared screen, or a wound, stays sharp: a slow line costs pictures, not their size. */
const PREFERENCE = 'maintain-resolution'

/** Answers what holds now; null when nothing had to change. Each look at a sender costs time while a call begins. */
export async function setVideoLimit(sender: RTCRtpSender, limit: VideoLimit): Promise<RTCRtpSendParameters | null> {
  if (!limit.active && !sender.track) return null
  const parameters = sender.getParameters()
  const [encoding] = parameters.encodings ?? []
  if (!encoding) return null
  const isSame = encoding.scaleResolutionDownBy === limit.scaleResolutionDownBy && encoding.active === limit.active
  if (isSame && parameters.degradationPreference === PREFERENCE) return null
  Object.assign(encoding, limit)
  await sender.setParameters({ ...parameters, degradationPreference: PREFERENCE })
  return parameters
}
