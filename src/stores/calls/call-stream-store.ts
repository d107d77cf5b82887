import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { StreamType, VideoMode } from 'src/core/records/call-enums'
import { bind } from 'src/core/base/decorators'
import { DEFAULT_MEDIA_DEVICE_ID } from 'src/core/media/sound-config'
import { setupPlayerAudioOutput } from '../media/sound-player'
import type { SessionStore } from '../session/session-store'
import type { CallParticipantStore } from './call-participant-store'
import type { CallStore } from './call-store'

export type TrackState = {
  track: MediaStreamTrack
  /** Holds just this track. */
  stream: MediaStream
  /**
   * What plays it; nothing plays the user's own voice. The element of a picture belongs into the page. That of a sound
   * does not: taken out again, it would fall silent.
   */
  node: HTMLVideoElement | HTMLAudioElement
  /** Whether the participant sends the picture now. */
  active: boolean
}

/** One see-through pixel, so that no poster shows before the first picture. */
const NO_POSTER =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNgAAIAAAUAAen63NgAAAAASUVORK5CYII='

/** A browser that nobody has touched yet may refuse to play; the next touch makes good for it. */
function play(node: HTMLMediaElement) {
  node.play()?.catch((error: Error) => {
    if (error.name !== 'NotAllowedError') return
    const retry = () => void node.play()?.catch(() => undefined)
    for (const event of ['pointerdown', 'keydown']) addEventListener(event, retry, { once: true })
  })
}

/** The sound and the picture of one stream: the user's own (without participant), or a participant's. */
export class CallStreamStore extends BaseStore {
  readonly streamKey: string

  @observable accessor oVideoMode: VideoMode
  @observableRef accessor oAudio: TrackState | null = null
  @observableRef accessor oVideo: TrackState | null = null

  constructor(
    readonly type: StreamType,
    readonly _session: SessionStore,
    readonly callStore: CallStore,
    readonly participantStore: CallParticipantStore | null = null,
  ) {
    super(`CallStream-${participantStore?.userId.slice(0, 3) ?? 'own'}-${type}`)
    const { userSettingsStore } = _session
    this.streamKey = `${participantStore?.userId ?? 'local'}-${type}`
    const isCropped = type === StreamType.Main && userSettingsStore.oAllowCropCallVideo
    this.oVideoMode = isCropped ? VideoMode.Cover : VideoMode.Contain
    this.setupReactions(
      reaction(
        () => this.oVideoMode,
        mode => this.oVideo && (this.oVideo.node.style.objectFit = mode),
      ),
      reaction(
        () => Boolean(this.oVideo),
        hasVideo => hasVideo || this.clearTraffic(),
      ),
    )
    if (!participantStore) return
    this.setupReactions(
      reaction(
        () => this.cSpeaker,
        speaker => this.oAudio && void setupPlayerAudioOutput(this.oAudio.node, speaker),
      ),
    )
    if (type === StreamType.Sharing) {
      this.setupReactions(reaction(() => Boolean(this.oVideo), this.followSharedScreen))
    }
  }

  /** A screen that somebody shares is what everybody wants to see. */
  @bind private followSharedScreen(isShared: boolean) {
    const { oSelectedStream, setSelectedStream, autoSelectStream } = this.callStore
    const participantId = this.participantStore!.userId
    if (isShared) setSelectedStream({ participantId, streamType: StreamType.Sharing })
    else if (oSelectedStream?.participantId === participantId && oSelectedStream.streamType === StreamType.Sharing)
      autoSelectStream()
  }

  /** Where others are heard. A headset that is pulled out must not leave the user without a word. */
  @computed private get cSpeaker(): string {
    const { oSelectedSpeaker } = this._session.userSettingsStore
    const isThere = oSelectedSpeaker && oSelectedSpeaker in this._session._root.soundsStore.oSpeakers
    return isThere ? oSelectedSpeaker : DEFAULT_MEDIA_DEVICE_ID
  }

  private clearTraffic() {
    if (this.participantStore) this.participantStore.connection.clearTrafficData(false, this.type)
    else for (const { connection } of this.callStore.oParticipants) connection.clearTrafficData(true, this.type)
  }

  @computed get cIsActive(): boolean {
    return Boolean(this.oAudio ?? this.oVideo)
  }

  /** A track that is left out stays as it is; null takes it away. What is the user's own is switched off then. */
  @actionBound updateTracks(audio?: MediaStreamTrack | null, video?: MediaStreamTrack | null, active?: boolean) {
    const [oldAudio, oldVideo] = [this.oAudio?.track ?? null, this.oVideo?.track ?? null]
    if (audio === oldAudio && video === oldVideo && active !== undefined && active === this.oVideo?.active) return
    if (!this.participantStore) {
      if (audio !== undefined && audio !== oldAudio) oldAudio?.stop()
      if (video !== undefined && video !== oldVideo) oldVideo?.stop()
    }
    if (audio !== undefined) this.setAudio(audio && this.createTrackState(audio, false))
    if (video !== undefined || active !== undefined)
      this.setVideo(video ? this.createTrackState(video, true, active) : null)
  }

  @bind createTrackState(track: MediaStreamTrack, isVideo: boolean, active = true): TrackState {
    const stream = new MediaStream([track])
    const node = document.createElement(isVideo ? 'video' : 'audio')
    const isOwn = !this.participantStore
    // Played without a sound, the own voice would cost as much as somebody else's.
    if (isOwn && !isVideo) return { track, stream, node, active: true }
    node.autoplay = true
    node.setAttribute('playsinline', '')
    node.srcObject = stream
    if (node instanceof HTMLVideoElement) {
      node.disablePictureInPicture = true
      node.muted = true // its sound has an element of its own
      node.poster = NO_POSTER
      node.style.objectFit = this.oVideoMode
    } else void setupPlayerAudioOutput(node, this.cSpeaker)
    play(node)
    return { track, stream, node, active: isOwn || active }
  }

  @bind toggleVideoMode() {
    this.setVideoMode(this.oVideoMode === VideoMode.Cover ? VideoMode.Contain : VideoMode.Cover)
  }

  @bind override destroy() {
    super.destroy()
    for (const state of [this.oAudio, this.oVideo]) {
      state?.track.stop()
      silence(state, null)
    }
  }

  @actionBound setVideoMode(value: VideoMode) {
    this.oVideoMode = value
  }
  @actionBound setAudio(value: TrackState | null) {
    silence(this.oAudio, value)
    this.oAudio = value
  }
  @actionBound setVideo(value: TrackState | null) {
    silence(this.oVideo, value)
    this.oVideo = value
  }
}

/** An element that nobody holds any more would go on playing. */
function silence(old: TrackState | null, next: TrackState | null) {
  if (old && old !== next) old.node.srcObject = null
}
