/*
 * Carries JSON messages between the two sides of a call over a WebRTC data channel, which
 * CallConnectionStore hands over through open and takes away through close. Incoming messages are
 * read by handleMessage and passed on to the participant or call store. Sizes that the other side
 * asks for are applied at once and answered half a second later with the state of the local
 * stream; from such an announcement the receiving side puts up or removes its remote tracks.
 */
import { actionBound, observable } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import type { StreamType } from 'src/core/records/call-enums'
import { DebugSection, report } from 'src/core/base/debug'
import { bind, log } from 'src/core/base/decorators'
import type { CallConnectionStore } from './call-connection-store'
import {
  type CallChannelMessage,
  CallChannelMessageType,
  readChannelMessage,
  type StreamRequirements,
  type StreamsAnnouncement,
  type StreamSizes,
} from './channel-messages'

const ANSWER_DELAY_MS = 500

/** The channel beside sound and pictures, on which two sides settle what each of them sends. */
export class CallChannel {
  readonly _id = makeTraceId('CallChannel')
  private channel: RTCDataChannel | null = null
  private readonly answers = new Map<StreamType, ReturnType<typeof setTimeout>>()

  @observable accessor oIsOpened = false

  constructor(private readonly link: Pick<CallConnectionStore, 'callStore' | 'participantStore' | 'transceivers'>) {}

  @bind @log() open(channel: RTCDataChannel) {
    this.channel = channel
    const update = () => this.setIsOpened(channel.readyState === 'open')
    channel.onopen = update
    channel.onclose = update
    channel.onmessage = this.handleMessage
    // The channel may be open already when it is handed over, and then no event would tell so.
    update()
  }

  close() {
    for (const timer of this.answers.values()) clearTimeout(timer)
    this.answers.clear()
    if (!this.channel) return
    // The handlers go first: a late close event of this channel would otherwise set oIsOpened to
    // false while its successor is open. The flag itself is left to the caller, which resets it in
    // forgetStates.
    this.channel.onopen = this.channel.onclose = this.channel.onmessage = null
    this.channel.close()
    this.channel = null
  }

  private send(message: CallChannelMessage) {
    // While the channel is not open, messages are dropped and not kept for later.
    if (this.channel?.readyState !== 'open') return
    this.channel.send(JSON.stringify(message))
    this.report(true, message)
  }

  private report(isOut: boolean, message: CallChannelMessage) {
    const value = 'payload' in message ? message.payload : null
    report(DebugSection.SocketMessages, () => ({ isOut, name: message.type, value }))
  }

  @bind sendLocalStream(type: StreamType) {
    const { oAudio, oVideo } = this.link.callStore.localStreams[type]
    const { width, height } = oVideo?.track.getSettings() ?? {}
    const { active } = this.link.participantStore.streamsControllers[type].cLocalVideoTrackLimit
    const video = { exist: Boolean(oVideo), active, size: width && height ? { width, height } : null }
    this.send({ type: CallChannelMessageType.Streams, payload: [{ type, audio: Boolean(oAudio), video }] })
  }

  @bind sendRemoteStreamsSizes(type: StreamType, sizes: StreamSizes) {
    this.send({ type: CallChannelMessageType.StreamsSizes, payload: { type, sizes } })
  }

  @bind sendHold() {
    this.send({ type: CallChannelMessageType.Hold })
  }

  @bind sendParticipantsProposal(userIds: string[]) {
    this.send({ type: CallChannelMessageType.ProposeParticipants, payload: userIds })
  }

  @bind @log('event') async handleMessage({ data }: { data: unknown }): Promise<void> {
    const message = readChannelMessage(data)
    if (!message) return
    this.report(false, message)
    const { participantStore, callStore } = this.link
    if (message.type === CallChannelMessageType.Hold) participantStore.setIsHeld(true)
    else if (message.type === CallChannelMessageType.Streams) this.takeStreams(message.payload)
    else if (message.type === CallChannelMessageType.StreamsSizes) this.takeRequirements(message.payload)
    else await callStore.proposeNewParticipants(message.payload)
  }

  private takeRequirements({ type, sizes }: StreamRequirements) {
    this.link.participantStore.streamsControllers[type].setLocal(sizes)
    // The timer is not restarted: with sizes at 0, 200 and 400 ms, each is applied at once, and a
    // single answer goes out 500 ms after the first, with the state of that moment.
    if (this.answers.has(type)) return // one answer tells all that is new
    const answer = () => {
      // Removed before sending, so that the next requirement can start a timer of its own.
      this.answers.delete(type)
      this.sendLocalStream(type)
    }
    this.answers.set(type, setTimeout(answer, ANSWER_DELAY_MS))
  }

  private takeStreams(streams: StreamsAnnouncement) {
    const { transceivers, participantStore } = this.link
    // Without transceivers there are no receivers to take tracks from, so the announcement is
    // dropped.
    if (!transceivers) return
    const { remoteStreams, streamsControllers } = participantStore
    for (const { type, audio, video } of streams) {
      const { oAudio, oVideo, updateTracks } = remoteStreams[type]
      const tracks = transceivers[type]
      if (audio !== Boolean(oAudio)) updateTracks(audio ? tracks.audio.receiver.track : null)
      // A change of active alone is enough for an update, but it counts only while a picture is
      // there. undefined is passed for the audio, which this step leaves to the line above, and
      // null for a picture that is gone.
      if (video.exist !== Boolean(oVideo) || (oVideo && oVideo.active !== video.active))
        updateTracks(undefined, video.exist ? tracks.video.receiver.track : null, video.active)
      const { oRemoteOriginal, setRemoteOriginal } = streamsControllers[type]
      const { size } = video
      // Two missing sizes count as equal, so null after null sets nothing, while a turn from 640
      // by 360 to 360 by 640 does.
      if (size?.width !== oRemoteOriginal?.width || size?.height !== oRemoteOriginal?.height) setRemoteOriginal(size)
    }
    for (const { setRemoteLoader } of Object.values(streamsControllers)) setRemoteLoader(false)
  }

  @actionBound setIsOpened(value: boolean) {
    this.oIsOpened = value
  }
}
