import {
  actionBound,
  compareShallow,
  compareStructural,
  computed,
  computedStruct,
  observable,
  observableRef,
  reaction,
} from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { ParticipantStatus, StreamQuality, StreamType, VideoMode } from 'src/core/records/call-enums'
import { bind, log, logAs } from 'src/core/base/decorators'
import type { CallParticipantStore } from './call-participant-store'
import type { CallStore } from './call-store'
import type { CallStreamStore } from './call-stream-store'
import type { Size, StreamSizes } from './channel-messages'
import type { CpuLevel } from './cpu-levels'
import {
  getQualityFromScaleResolutionDown,
  getSmallestQuality,
  getVideoLimit,
  STREAM_QUALITY_ENCODINGS,
  stepQuality,
  type VideoLimit,
} from './video-limits'

const WARMUP_STEP_MS = 3000
/** A window that is drawn larger changes many times a second. */
const UPDATE_DELAY_MS = 300

type StreamPicture = { quality: StreamQuality } & Size
/** The pictures that go out and come in; null while there are none. */
export type StreamStatus = { out: StreamPicture | null; in: StreamPicture | null }

/** The tile that shows the participant's picture here. */
type ShownSizes = Omit<StreamSizes, 'cover'>

const { Stop, Medium, High } = StreamQuality

/** Settles with one participant how large and how good the pictures of one stream are, in both directions. */
export class StreamsController extends BaseStore {
  static readonly getSmallestQuality = getSmallestQuality
  static readonly getQualityFromScaleResolutionDown = getQualityFromScaleResolutionDown

  readonly type: StreamType
  localCpuLimit: StreamQuality = High
  remoteCpuLimit: StreamQuality = High
  warmupInterval: ReturnType<typeof setInterval> | null = null
  /** The link whose picture is being changed. One that closes meanwhile may never say that it is done. */
  private updatingLink: string | null = null
  localUpdateRequested = false

  @observable accessor oLocalCpu: StreamQuality
  @observable accessor oRemoteCpu: StreamQuality
  /** What the participant asks of the own picture. */
  @observableRef accessor oLocal: StreamSizes = {
    width: null,
    height: null,
    visible: false,
    cover: false,
    quality: Medium,
  }
  @observableRef accessor oRemote: ShownSizes = { width: null, height: null, visible: false, quality: Medium }
  @observable accessor oRemoteLoader = false
  @observableRef accessor oRemoteOriginal: Size | null = null
  /** Whether the participant has said what it needs of the picture that is there now. */
  @observable private accessor oHasAnswer = false

  constructor(
    private readonly localStream: CallStreamStore,
    readonly participantStore: CallParticipantStore,
    readonly callStore: CallStore,
  ) {
    super(`StreamsController-${participantStore.userId.slice(0, 3)}-${localStream.type}`)
    this.type = localStream.type
    this.oLocalCpu = this.oRemoteCpu = callStore.cpuMonitor.oNoOverload ? High : Stop
    this.setupReactions(
      reaction(
        () => localStream.oVideo?.track,
        () => this.setHasAnswer(false),
      ),
      reaction(
        // Another camera may have to be sent just as the last one was.
        () => [this.link, this.cLocalVideoTrackLimit, localStream.oVideo?.track.id],
        () => void this.updateLocalVideoTrackOnSender(),
        { delay: UPDATE_DELAY_MS, equals: compareStructural },
      ),
      reaction(
        () => [participantStore.cStatus, localStream.oAudio],
        () => void this.updateLocalAudioTrackOnSender(),
        { equals: compareShallow },
      ),
      reaction(
        () => ({ sizes: this.cRemoteVideoTrackLimit, link: this.link }),
        (now, before) => this.sendRemoteTrackRequirements(now.sizes, before.sizes),
        { delay: UPDATE_DELAY_MS, equals: compareStructural },
      ),
      reaction(
        () => Boolean(participantStore.remoteStreams[this.type].oVideo),
        hasVideo => (hasVideo ? this.startWarmUpInterval() : this.coolDown()),
      ),
    )
  }

  private get isSpeaking() {
    return this.participantStore.cStatus === ParticipantStatus.Speaking
  }

  /** A link that is replaced within the delay has to be told everything anew, too. */
  private get link() {
    const { cStatus, connection } = this.participantStore
    return [cStatus, connection.pcId]
  }

  /** An own picture that nobody sees is not sent. Until the participant has spoken, it counts as seen. */
  @computedStruct get cLocalVideoTrackLimit(): VideoLimit {
    const { oVideo } = this.localStream
    if (!oVideo || (this.oHasAnswer && !this.oLocal.visible)) return STREAM_QUALITY_ENCODINGS[Stop]
    const { width, height } = oVideo.track.getSettings()
    return getVideoLimit(width && height ? { width, height } : null, this.oLocal, this.oLocalCpu)
  }

  @computedStruct get cRemoteVideoTrackLimit(): StreamSizes {
    const { oVideoMode } = this.participantStore.remoteStreams[this.type]
    const quality = getSmallestQuality(this.oRemoteCpu, this.oRemote.quality)
    return { ...this.oRemote, quality, cover: oVideoMode === VideoMode.Cover }
  }

  private readPicture(direction: 'O' | 'I', originalWidth: number | undefined): StreamPicture | null {
    const code = `${this.type === StreamType.Main ? 'MV' : 'SV'}${direction}`
    const { width, height, fps } = this.participantStore.connection.cTraffic[code] ?? {}
    if (!width || !height || !fps || !originalWidth) return null
    return { quality: getQualityFromScaleResolutionDown(originalWidth / width), width, height }
  }

  @computed get cLocalVideoTrackQuality(): StreamPicture | null {
    const { oVideo } = this.localStream
    return oVideo && this.readPicture('O', oVideo.track.getSettings().width)
  }

  @computed get cRemoteVideoTrackQuality(): StreamPicture | null {
    const { oVideo } = this.participantStore.remoteStreams[this.type]
    return oVideo && this.readPicture('I', this.oRemoteOriginal?.width)
  }

  @computed get cStreamStatus(): StreamStatus {
    return { out: this.cLocalVideoTrackQuality, in: this.cRemoteVideoTrackQuality }
  }

  /** Never two at once: of what is wanted meanwhile, the last holds. */
  @bind @log() async updateLocalVideoTrackOnSender(): Promise<void> {
    if (!this.isSpeaking) return
    const { pcId, updateVideoSenderLimit, replaceTrack, sendLocalStream } = this.participantStore.connection
    this.localUpdateRequested = true
    if (this.updatingLink === pcId) return
    this.updatingLink = pcId
    try {
      while (this.localUpdateRequested && this.updatingLink === pcId) {
        this.localUpdateRequested = false
        const limit = this.cLocalVideoTrackLimit
        await Promise.all([
          // A picture of another size than asked for is better than none.
          updateVideoSenderLimit(this.type, limit).catch(error => console.warn('The size of an own picture:', error)),
          replaceTrack(this.type, 'video', limit.active),
        ])
      }
    } catch (error) {
      console.warn('An own picture could not be changed:', error)
    } finally {
      if (this.updatingLink === pcId) this.updatingLink = null
    }
    sendLocalStream(this.type)
  }

  @bind @log() async updateLocalAudioTrackOnSender(): Promise<void> {
    if (!this.isSpeaking) return
    const { replaceTrack, sendLocalStream } = this.participantStore.connection
    await replaceTrack(this.type, 'audio', true).catch(error => console.warn('The own sound:', error))
    sendLocalStream(this.type)
  }

  @bind @log('now', 'before') sendRemoteTrackRequirements(now: StreamSizes, before: StreamSizes) {
    // As long as the tile is not drawn, nobody can tell whether it is in sight: a picture would be taken off for nothing.
    const isDrawn = now.visible || now.width !== null
    if (!this.isSpeaking || !isDrawn) return
    const isKnown = now.width && now.height && before.width && before.height
    const hasGrown = isKnown && (before.width! < now.width! || before.height! < now.height!)
    this.setRemoteLoader(Boolean(hasGrown || (!before.visible && now.visible)))
    this.participantStore.connection.sendRemoteStreamsSizes(this.type, this.cRemoteVideoTrackLimit)
  }

  /** A new picture comes at medium quality, so that it is there soon, and gets better then. */
  @bind @log() startWarmUpInterval() {
    this.stopWarmupInterval()
    this.warmupInterval = setInterval(() => {
      this.setRemote({ ...this.oRemote, quality: stepQuality(this.oRemote.quality, 1) })
      if (this.oRemote.quality === High) this.stopWarmupInterval()
    }, WARMUP_STEP_MS)
  }

  @bind @logAs('clearWarmupInterval') stopWarmupInterval() {
    if (this.warmupInterval) clearInterval(this.warmupInterval)
    this.warmupInterval = null
  }

  private coolDown() {
    this.stopWarmupInterval()
    this.setRemote({ ...this.oRemote, quality: Medium })
  }

  @bind override destroy() {
    super.destroy()
    this.stopWarmupInterval()
  }

  @actionBound @log('value') setLocal(value: StreamSizes) {
    this.oLocal = value
    this.oHasAnswer = true
  }
  @actionBound @log('value') setRemote(value: ShownSizes) {
    this.oRemote = value
  }
  @actionBound @log('value') setLocalCpu(value: StreamQuality) {
    this.oLocalCpu = value
  }
  @actionBound @log('value') setRemoteCpu(value: StreamQuality) {
    this.oRemoteCpu = value
  }
  @actionBound @log('value') setRemoteLoader(value: boolean) {
    this.oRemoteLoader = value
  }
  @actionBound @log('value') setRemoteOriginal(value: Size | null) {
    this.oRemoteOriginal = value
  }
  @actionBound applyCpuLevels(sent: CpuLevel, received: CpuLevel) {
    this.localCpuLimit = sent.limit
    this.remoteCpuLimit = received.limit
    this.setLocalCpu(sent.level)
    this.setRemoteCpu(received.level)
  }
  resetCpuLimits() {
    this.localCpuLimit = this.remoteCpuLimit = High
  }
  @actionBound private setHasAnswer(value: boolean) {
    this.oHasAnswer = value
  }
}
