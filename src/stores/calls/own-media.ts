import { actionBound, compareStructural, observable, observableRef, reaction } from 'mobx'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { StreamType } from 'src/core/records/call-enums'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { orNothing } from 'src/core/failures/failures'
import type { TextKey } from 'src/core/language/i18n'
import { DEVICE_ADVICE, DeviceProblem, openMediaStream, type StreamAnswer } from 'src/storage/media/open-stream'
import { getOptimizedSharedStream, hasBackground, stopMediaStream } from 'src/storage/media/streams'
import { getCameraConstraints } from '../media/devices-choice'
import type { CallStore } from './call-store'

type Kind = 'audio' | 'video'

const MISSING: Readonly<Record<Kind, TextKey>> = {
  audio: 'content.labels.microphone_is_not_available',
  video: 'content.labels.camera_is_not_available',
}
type DesktopSource = { sourceId: string; shareAudio: boolean }

const CALL_MESSAGE_TIMEOUT_MS = 5000
const MEDIA_SETTINGS_REAPPLY_DELAY_MS = 300
const DENIED_ACCESS = ['denied', 'restricted']

/** Whoever has left the chosen headset at home still wants to be heard. */
async function openMicrophone(audio: MediaTrackConstraints | true, isWanted: () => boolean): Promise<StreamAnswer> {
  const answer = await openMediaStream({ audio }, null, isWanted)
  const canTakeAnother = answer.problem === DeviceProblem.Missing && audio !== true && isWanted()
  return canTakeAnother ? openMediaStream({ audio: true }, null, isWanted) : answer
}

type Needs = '_root' | '_session' | 'localStreams' | 'cStreamsAreActual' | 'setShowDesktopSources'

/** The user's own microphone, camera and shared screen in one call. Whatever opens late finds out whether it is still wanted. */
export class OwnMedia {
  readonly _id = makeTraceId('OwnMedia')
  /** What is being opened, if anything. Another request, or none, takes its place. */
  @observableRef private accessor opening: Readonly<Record<Kind, symbol | null>> = { audio: null, video: null }
  private sharing: symbol | null = null
  private rest: symbol | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  private messageTimer: ReturnType<typeof setTimeout> | undefined

  /** What the user's own tile says for a moment. */
  @observable accessor oMessage: TextKey | null = null
  /** What that is about, where it doesn't say so itself. */
  @observable accessor oMessageTitle: TextKey | null = null

  constructor(private readonly call: Pick<CallStore, Needs>) {}

  get processingAudio() {
    return this.opening.audio !== null
  }
  get processingVideo() {
    return this.opening.video !== null
  }

  @bind @log('key') showMessage(key: TextKey, title: TextKey | null = null) {
    clearTimeout(this.messageTimer)
    this.setMessage(key, title)
    this.messageTimer = setTimeout(() => this.setMessage(null), CALL_MESSAGE_TIMEOUT_MS)
  }

  /** Another device, quality or background was chosen: what is on is opened anew. */
  followSettings() {
    const { userSettingsStore } = this.call._session
    return reaction(
      () => {
        const { cActiveAudioConstraints, cActiveVideoConstraints, oVideoModificator } = userSettingsStore
        return { cActiveAudioConstraints, cActiveVideoConstraints, oVideoModificator }
      },
      ({ oVideoModificator }) => {
        if (oVideoModificator) this.hideRoom()
        clearTimeout(this.timer)
        this.timer = setTimeout(this.handleApplyMediaSettings, MEDIA_SETTINGS_REAPPLY_DELAY_MS)
      },
      { equals: compareStructural },
    )
  }

  /** Whoever chooses a background is not seen without it for another moment. */
  private hideRoom() {
    const track = this.call.localStreams[StreamType.Main].oVideo?.track
    const isSeen = track && !hasBackground(track)
    if (isSeen) this.setTrack('video', null)
    // A camera that is just being opened was asked for without it. The next one opens with the new settings.
    if (isSeen || this.opening.video) this.setOpening('video', Symbol('video'))
  }

  /** For as long as the camera is tried out elsewhere; then it goes on again, unless somebody has decided otherwise. */
  @bind @log() restCamera(): () => void {
    if (!this.call.localStreams[StreamType.Main].oVideo && !this.opening.video) return () => undefined
    this.drop('video')
    const rest = Symbol('rest')
    this.rest = rest
    return () => {
      if (this.rest === rest) void this.toggleMainLocalTrack('video', true)
    }
  }

  @bind @log() private handleApplyMediaSettings() {
    const { oAudio, oVideo } = this.call.localStreams[StreamType.Main]
    if (oAudio ?? this.opening.audio) void this.replaceMicrophone()
    if (oVideo ?? this.opening.video) void this.open('video')
  }

  /** Off always wins, at once, also over a device that is just being opened. */
  @bind @log('type', 'forceState') async toggleMainLocalTrack(type: Kind, forceState?: boolean): Promise<void> {
    const { oAudio, oVideo } = this.call.localStreams[StreamType.Main]
    const isOn = Boolean((type === 'audio' ? oAudio : oVideo) ?? this.opening[type])
    if (!(forceState ?? !isOn)) return this.drop(type)
    if (type === 'video') this.rest = null
    if (this.opening[type]) return
    if (type === 'video' && !this.isCameraThere()) this.showMessage('content.descriptions.camera_not_available')
    await this.open(type)
  }

  private drop(type: Kind) {
    if (type === 'video') this.rest = null
    this.setOpening(type, null)
    this.setTrack(type, null)
  }

  private setTrack(type: Kind, track: MediaStreamTrack | null) {
    const { updateTracks } = this.call.localStreams[StreamType.Main]
    if (type === 'audio') updateTracks(track)
    else updateTracks(undefined, track)
  }

  private isCameraThere() {
    const { oSelectedCamera } = this.call._session.userSettingsStore
    const { oCameras } = this.call._root.inputDevicesStore
    // Some browsers name none before they have asked the user.
    return !Object.keys(oCameras).length || Boolean(oSelectedCamera && oCameras[oSelectedCamera])
  }

  /** Whether it is wanted, and can't be had. */
  private async open(type: Kind): Promise<boolean> {
    const request = Symbol(type)
    this.setOpening(type, request)
    const track = await this.getMainLocalTrack(type, () => this.opening[type] === request)
    if (this.opening[type] !== request) return false
    this.setOpening(type, null)
    this.setTrack(type, track)
    if (track && this.oMessageTitle === MISSING[type]) this.setMessage(null) // it is there now
    return !track
  }

  @actionBound private setOpening(type: Kind, request: symbol | null) {
    this.opening = { ...this.opening, [type]: request }
  }

  @bind private async getMainLocalTrack(type: Kind, isWanted: () => boolean): Promise<MediaStreamTrack | null> {
    const { userSettingsStore } = this.call._session
    const { stream, problem } = await (type === 'audio'
      ? openMicrophone(userSettingsStore.cActiveAudioConstraints, isWanted)
      : openMediaStream(
          { video: getCameraConstraints(userSettingsStore) },
          userSettingsStore.oVideoModificator,
          isWanted,
        ))
    if (!stream) {
      if (isWanted()) this.showMessage(DEVICE_ADVICE[problem], MISSING[type])
      return null
    }
    if (!isWanted() || !this.call.cStreamsAreActual) {
      stopMediaStream(stream)
      return null
    }
    const [track] = stream.getTracks()
    if (type === 'video') track.contentHint = 'motion'
    track.addEventListener('ended', () => this.handleLostTrack(type, track))
    return track
  }

  /** Only for a device that was pulled out, that sleeps, or that somebody has forbidden meanwhile. */
  private handleLostTrack(type: Kind, track: MediaStreamTrack) {
    const { oAudio, oVideo } = this.call.localStreams[StreamType.Main]
    if ((type === 'audio' ? oAudio : oVideo)?.track !== track) return
    this.setTrack(type, null)
    if (type === 'audio') void this.replaceMicrophone()
    else this.showMessage(DEVICE_ADVICE[DeviceProblem.Lost], MISSING[type])
  }

  /** The others are still heard: nobody would notice that they talk to themselves. */
  private async replaceMicrophone() {
    const isMissing = await this.open('audio')
    if (isMissing) BaseStore.emitWarning({ message: MISSING.audio, flash: true })
  }

  /** Lets go of everything, also of what is still being opened or chosen. */
  @bind removeLocalStreams() {
    this.call.setShowDesktopSources(false)
    this.drop('audio')
    this.drop('video')
    this.stopScreensharing()
  }

  @bind @log() async showSharingSources(): Promise<void> {
    this.stopScreensharing()
    // Who can't be asked may still allow it.
    const access = await orNothing(async () => this.call._root.desktopApi?.getScreenSharingAccessStatus())
    if (!this.call.cStreamsAreActual) return
    if (Environment.platform !== 'Mac' && access && DENIED_ACCESS.includes(access))
      BaseStore.emitError({ message: 'flash.errors.screen_sharing_denied' })
    else this.call.setShowDesktopSources(true)
  }

  @bind @log('desktopSource') async startScreensharing(desktopSource?: DesktopSource): Promise<void> {
    this.stopScreensharing()
    this.call.setShowDesktopSources(false)
    const request = Symbol('sharing')
    this.sharing = request
    const isWanted = () => this.sharing === request && this.call.cStreamsAreActual
    const { oSharingQuality, oSharingFramerate, oShareAudioDesktop } = this.call._session.userSettingsStore
    const getStream = async () => {
      if (desktopSource) await this.call._root.desktopApi?.setSharingSource(desktopSource.sourceId)
      return isWanted() ? getOptimizedSharedStream(oSharingQuality, oSharingFramerate, oShareAudioDesktop) : null
    }
    const stream = await getStream().catch(() => undefined)
    if (!stream) {
      // Whoever has said no to the browser knows it; whoever has chosen a screen before waits for it.
      if ((desktopSource || stream === undefined) && isWanted())
        BaseStore.emitError({ message: 'flash.errors.screen_sharing_denied' })
      return
    }
    // The question of the browser can stand open longer than the call lasts.
    if (!isWanted()) return stopMediaStream(stream)
    const [video = null] = stream.getVideoTracks()
    const [audio = null] = stream.getAudioTracks()
    if (video) {
      video.contentHint = 'detail'
      video.addEventListener('ended', () => {
        if (this.call.localStreams[StreamType.Sharing].oVideo?.track === video) this.stopScreensharing()
      })
    }
    this.call.localStreams[StreamType.Sharing].updateTracks(audio, video)
  }

  @bind @log() stopScreensharing() {
    this.sharing = null
    this.call.localStreams[StreamType.Sharing].updateTracks(null, null)
  }

  close() {
    clearTimeout(this.timer)
    clearTimeout(this.messageTimer)
    this.removeLocalStreams()
  }

  @actionBound private setMessage(value: TextKey | null, title: TextKey | null = null) {
    this.oMessage = value
    this.oMessageTitle = title
  }
}
