/*
 * Starts and stops sounds in two interchangeable ways. On a page, a request is first resolved to
 * output ids, and each pair of output and sound gets a player that is made on first use and then
 * reused. In the iOS app, calls wait for one preload of the sounds and then go to the plugin.
 * Neither way keeps a volume setting of its own: both ask the `getVolume` they were given.
 */
import { Environment } from 'src/core/environment/environment'
import { DEFAULT_MEDIA_DEVICE_ID, type SoundConfig, SoundOutputType } from 'src/core/media/sound-config'
import { NativeAudio } from 'src/core/plugins/native-audio'
import { SoundPlayer } from './sound-player'
import { SoundName, SOUNDS } from './sounds'

/** The outputs that a sound goes to; the default one stands for itself only when there is no other. */
function getOutputs(config: SoundConfig, speakers: readonly string[]): string[] {
  if (!Environment.isAudioSinkSupported || config.type === SoundOutputType.Default) return [DEFAULT_MEDIA_DEVICE_ID]
  if (config.type === SoundOutputType.Device) {
    return [speakers.includes(config.deviceId) ? config.deviceId : DEFAULT_MEDIA_DEVICE_ID]
  }
  // The default entry can stand for a device that is listed as well, which would then sound twice:
  // `default`, `A`, `B` gives `A`, `B`.
  const others = speakers.filter(id => id !== DEFAULT_MEDIA_DEVICE_ID)
  return others.length ? others : [DEFAULT_MEDIA_DEVICE_ID]
}

const hushed = (error: unknown) => console.warn('A sound failed:', error)

/** What plays the sounds: elements of the page, one for each sound and output. */
export class SoundPlayers {
  private readonly players = new Map<string, Map<SoundName, SoundPlayer>>()

  constructor(private readonly getVolume: (isRing: boolean) => number) {}

  play(sound: SoundName, config: SoundConfig, speakers: readonly string[], loop = SOUNDS[sound].loop) {
    for (const output of getOutputs(config, speakers)) void this.getPlayer(sound, output).play(loop)
  }

  /**
   * Goes through every output, as the caller doesn't say where the sound was started.
   */
  stop(sound: SoundName) {
    for (const players of this.players.values()) players.get(sound)?.stop()
  }

  /** Forgets the outputs that are gone. What rang only there goes on at the default one. */
  keepOutputs(speakers: readonly string[]) {
    for (const [output, players] of this.players) {
      if (output === DEFAULT_MEDIA_DEVICE_ID || speakers.includes(output)) continue
      // Leaves the map before the check below, so that it doesn't count as still ringing. If `A`
      // and `B` vanish together, `A` finds `B` looping and starts nothing; `B` then finds none and
      // moves the sound to the default output.
      this.players.delete(output)
      for (const [sound, player] of players) {
        // Must be read before `stop()`, which clears the flag behind it.
        const { isLooping } = player
        player.stop()
        if (isLooping && !this.isLooping(sound)) void this.getPlayer(sound, DEFAULT_MEDIA_DEVICE_ID).play(true)
      }
    }
  }

  private isLooping(sound: SoundName) {
    return [...this.players.values()].some(players => players.get(sound)?.isLooping)
  }

  applyVolumes() {
    for (const players of this.players.values()) {
      for (const [sound, player] of players) player.volume = this.getVolume(sound === SoundName.Ring)
    }
  }

  private getPlayer(sound: SoundName, output: string): SoundPlayer {
    const players = this.players.get(output) ?? new Map<SoundName, SoundPlayer>()
    this.players.set(output, players)
    const player = players.get(sound) ?? new SoundPlayer(sound, output)
    players.set(sound, player)
    // Reused players need this too: a ring first played at 0.4 may be asked for again at 0.8.
    player.volume = this.getVolume(sound === SoundName.Ring)
    return player
  }
}

/** The iOS app plays them by itself, on the output that the phone chooses. */
export class NativeSoundPlayers implements Pick<SoundPlayers, keyof SoundPlayers> {
  /**
   * Doesn't reject, since `hushed` swallows the failure; queued calls run even after a failed
   * preload.
   */
  private readonly isReady: Promise<unknown>

  constructor(private readonly getVolume: (isRing: boolean) => number) {
    this.isReady = this.preload().catch(hushed)
  }

  private async preload() {
    await NativeAudio.configure({ focus: false, background: false, ignoreSilent: true, showNotification: false })
    const preload = (assetId: SoundName) =>
      NativeAudio.preload({
        assetId,
        assetPath: `public${SOUNDS[assetId].file}`,
        volume: this.getVolume(assetId === SoundName.Ring),
        isUrl: false,
      }).catch(hushed)
    await Promise.all(Object.values(SoundName).map(preload))
  }

  /**
   * Callbacks of one promise run in the order they were added, so a `stop` right after a `play` is
   * also sent second, though it doesn't wait for the `play` to finish.
   */
  private run(act: () => Promise<unknown>) {
    this.isReady.then(act).catch(hushed)
  }

  play(assetId: SoundName, _config: SoundConfig, _speakers: readonly string[], loop = SOUNDS[assetId].loop) {
    this.run(() => (loop ? NativeAudio.loop({ assetId }) : NativeAudio.play({ assetId, time: 0 })))
  }
  stop(assetId: SoundName) {
    this.run(() => NativeAudio.stop({ assetId }))
  }
  keepOutputs() {}
  applyVolumes() {
    for (const assetId of Object.values(SoundName)) {
      // The volume is read when the call runs, so one queued during the preload uses the value of
      // that later moment.
      this.run(() => NativeAudio.setVolume({ assetId, volume: this.getVolume(assetId === SoundName.Ring) }))
    }
  }
}
