import { actionBound, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { Environment } from 'src/core/environment'
import { DEFAULT_MEDIA_DEVICE_ID, type SoundConfig, SoundOutputType } from 'src/core/media/sound-config'
import type { RootStore } from '../root-store'
import type { MediaDevices } from './input-devices-store'
import { SOUNDS, type SoundName } from './sounds'

/** The outputs that a sound goes to; the default one stands for itself only when there is no other. */
function getOutputs(config: SoundConfig, speakers: readonly string[]): string[] {
  if (config.type === SoundOutputType.Default) return [DEFAULT_MEDIA_DEVICE_ID]
  if (config.type === SoundOutputType.Device) {
    return [speakers.includes(config.deviceId) ? config.deviceId : DEFAULT_MEDIA_DEVICE_ID]
  }
  const others = speakers.filter(id => id !== DEFAULT_MEDIA_DEVICE_ID)
  return others.length ? others : [DEFAULT_MEDIA_DEVICE_ID]
}

/** Where sounds can be played, and what plays them. */
export class SoundsStore extends BaseStore {
  @observableRef accessor oSpeakers: MediaDevices = {}
  private readonly players = new Map<string, HTMLAudioElement>()

  constructor(readonly _root: RootStore) {
    super('Sounds')
  }

  /** A sound is fetched when it is first played. */
  async initialize() {}

  /** A browser that hasn't been touched yet refuses to play: then there is silence. */
  @bind @log('sound', 'config') playSound(sound: SoundName, config: SoundConfig) {
    const outputs = Environment.isAudioSinkSupported
      ? getOutputs(config, Object.keys(this.oSpeakers))
      : [DEFAULT_MEDIA_DEVICE_ID]
    for (const output of outputs) this.play(sound, output).catch(() => undefined)
  }

  private async play(sound: SoundName, output: string) {
    const key = `${sound} ${output}`
    const player = this.players.get(key) ?? new Audio(SOUNDS[sound])
    if (!this.players.has(key)) {
      this.players.set(key, player)
      if (output !== DEFAULT_MEDIA_DEVICE_ID) await player.setSinkId(output)
    }
    player.currentTime = 0
    await player.play()
  }

  @actionBound setSpeakers(value: MediaDevices) {
    this.oSpeakers = value
  }
}
