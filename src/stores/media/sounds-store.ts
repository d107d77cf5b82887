/*
 * Takes requests to play or stop a sound and passes them to players that are imported on first
 * use. Playing and stopping trigger that import; changes of devices or volume only reach players
 * that are already loaded, since later ones ask for the current values themselves. Volume flows
 * the other way: players call `getVolume`, and a reaction tells them when to ask again.
 */
import { App } from '@capacitor/app'
import { actionBound, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { FetchedPart } from 'src/core/loading/fetched-part'
import { DEFAULT_RINGTONE_VOLUME, type SoundConfig } from 'src/core/media/sound-config'
import type { RootStore } from '../root-store'
import type { MediaDevices } from './input-devices-store'
import type { NativeSoundPlayers, SoundPlayers } from './sound-players'
import type { SoundName } from './sounds'

/** Where sounds can be played, and how loud. What plays them comes with the first one. */
export class SoundsStore extends BaseStore {
  /**
   * Keyed by device id. Only replacing the whole object is observed, not a change inside it.
   */
  @observableRef accessor oSpeakers: MediaDevices = {}
  /** A phone that is put away keeps quiet. */
  @observable accessor oMuted = false
  private readonly players = new FetchedPart<SoundPlayers | NativeSoundPlayers>(async () => {
    const { NativeSoundPlayers, SoundPlayers } = await import('./sound-players')
    return new (Environment.isIosApp ? NativeSoundPlayers : SoundPlayers)(this.getVolume)
  })

  constructor(readonly _root: RootStore) {
    super('Sounds')
  }

  @bind @log() async initialize() {
    this.setupReactions(
      reaction(
        () => [this.getVolume(true), this.getVolume(false)],
        () => this.players.oPart?.applyVolumes(),
      ),
    )
    if (!Environment.isMobileApp) return
    // Muting sets the volume to 0 and stops nothing, so a loop still running can be heard again on
    // return.
    App.addListener('appStateChange', ({ isActive }) => this.setMuted(!isActive)).catch(() => undefined)
  }

  @bind private getVolume(isRing: boolean): number {
    if (this.oMuted) return 0
    const { cActiveSession } = this._root.sessionsStore
    // `??` keeps a chosen volume of 0; the default applies only when there is no value.
    return isRing ? (cActiveSession?.userSettingsStore.oRingToneVolume ?? DEFAULT_RINGTONE_VOLUME) : 1
  }

  /** `loop`: over and over, in place of what the sound does by itself. */
  @bind @log('sound', 'config', 'loop') playSound(sound: SoundName, config: SoundConfig, loop?: boolean) {
    // The speakers are read once the players are loaded, so devices reported in the meantime
    // count.
    this.withPlayers(players => players.play(sound, config, Object.keys(this.oSpeakers), loop))
  }

  @bind @log('sound') stopSound(sound: SoundName) {
    this.withPlayers(players => players.stop(sound))
  }

  /** In the order in which it was asked for. */
  private withPlayers(act: (players: SoundPlayers | NativeSoundPlayers) => void) {
    // The second handler covers a failed import only, not an error thrown by `act`.
    this.players.use().then(act, error => console.warn('Sounds are missing:', error))
  }

  @actionBound @log('value') updateDevices(value: MediaDevices) {
    this.oSpeakers = value
    this.players.oPart?.keepOutputs(Object.keys(value))
  }

  @actionBound @log('value') setMuted(value: boolean) {
    this.oMuted = value
  }
}
