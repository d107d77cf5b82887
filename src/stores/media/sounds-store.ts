import { App } from '@capacitor/app'
import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { Environment } from 'src/core/environment'
import {
  DEFAULT_MEDIA_DEVICE_ID,
  DEFAULT_RINGTONE_VOLUME,
  type SoundConfig,
  SoundOutputType,
} from 'src/core/media/sound-config'
import { NativeAudio } from 'src/core/plugins/native-audio'
import type { RootStore } from '../root-store'
import type { MediaDevices } from './input-devices-store'
import { SoundPlayer, setupPlayerAudioOutput } from './sound-player'
import { SoundName, SOUNDS } from './sounds'

/** The outputs that a sound goes to; the default one stands for itself only when there is no other. */
function getOutputs(config: SoundConfig, speakers: readonly string[]): string[] {
  if (!Environment.isAudioSinkSupported || config.type === SoundOutputType.Default) return [DEFAULT_MEDIA_DEVICE_ID]
  if (config.type === SoundOutputType.Device) {
    return [speakers.includes(config.deviceId) ? config.deviceId : DEFAULT_MEDIA_DEVICE_ID]
  }
  const others = speakers.filter(id => id !== DEFAULT_MEDIA_DEVICE_ID)
  return others.length ? others : [DEFAULT_MEDIA_DEVICE_ID]
}

const hushed = (error: unknown) => console.warn('A sound failed:', error)

/** Where sounds can be played, and what plays them. */
export class SoundsStore extends BaseStore {
  static readonly setupPlayerAudioOutput = setupPlayerAudioOutput

  @observableRef accessor oSpeakers: MediaDevices = {}
  /** A phone that is put away keeps quiet. */
  @observable accessor oMuted = false
  /** By output, then by sound: a sound is fetched when it is first played. */
  private readonly players = new Map<string, Map<SoundName, SoundPlayer>>()

  constructor(readonly _root: RootStore) {
    super('Sounds')
  }

  @computed get cRingtoneVolume(): number {
    const { cActiveSession } = this._root.sessionsStore
    return cActiveSession?.userSettingsStore.oRingToneVolume ?? DEFAULT_RINGTONE_VOLUME
  }

  @bind @log() async initialize() {
    this.setupReactions(reaction(() => [this.cRingtoneVolume, this.oMuted], this.applyVolumes))
    if (Environment.isMobileApp) {
      App.addListener('appStateChange', ({ isActive }) => this.setMuted(!isActive)).catch(() => undefined)
    }
    if (Environment.isIosApp) await this.preloadNatively()
  }

  private async preloadNatively() {
    await NativeAudio.configure({ focus: false, background: false, ignoreSilent: true, showNotification: false })
    const preload = (assetId: SoundName) =>
      NativeAudio.preload({
        assetId,
        assetPath: `public${SOUNDS[assetId].file}`,
        volume: this.getVolume(assetId),
        isUrl: false,
      }).catch(hushed)
    await Promise.all(Object.values(SoundName).map(preload))
  }

  private getVolume(sound: SoundName) {
    if (this.oMuted) return 0
    return sound === SoundName.Ring ? this.cRingtoneVolume : 1
  }

  @bind private applyVolumes() {
    if (Environment.isIosApp) {
      for (const assetId of Object.values(SoundName)) {
        NativeAudio.setVolume({ assetId, volume: this.getVolume(assetId) }).catch(hushed)
      }
    }
    for (const players of this.players.values()) {
      for (const [sound, player] of players) player.volume = this.getVolume(sound)
    }
  }

  /** `loop`: over and over, in place of what the sound does by itself. */
  @bind @log('sound', 'config', 'loop') playSound(sound: SoundName, config: SoundConfig, loop = SOUNDS[sound].loop) {
    if (Environment.isIosApp) {
      const played = loop ? NativeAudio.loop({ assetId: sound }) : NativeAudio.play({ assetId: sound, time: 0 })
      return void played.catch(hushed)
    }
    for (const output of getOutputs(config, Object.keys(this.oSpeakers))) void this.getPlayer(sound, output).play(loop)
  }

  @bind @log('sound') stopSound(sound: SoundName) {
    if (Environment.isIosApp) return void NativeAudio.stop({ assetId: sound }).catch(hushed)
    for (const players of this.players.values()) players.get(sound)?.stop()
  }

  private getPlayer(sound: SoundName, output: string): SoundPlayer {
    const players = this.players.get(output) ?? new Map<SoundName, SoundPlayer>()
    this.players.set(output, players)
    const player = players.get(sound) ?? new SoundPlayer(sound, output)
    players.set(sound, player)
    player.volume = this.getVolume(sound)
    return player
  }

  @actionBound @log('value') updateDevices(value: MediaDevices) {
    this.oSpeakers = value
    for (const [output, players] of this.players) {
      if (output === DEFAULT_MEDIA_DEVICE_ID || value[output]) continue
      for (const player of players.values()) player.stop()
      this.players.delete(output)
    }
  }

  @actionBound @log('value') setMuted(value: boolean) {
    this.oMuted = value
  }
}
