import { actionBound, observableRef } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import type { RootStore } from '../root-store'
import type { MediaDevices } from './input-devices-store'

/** Where sounds can be played. */
export class SoundsStore extends BaseStore {
  @observableRef accessor oSpeakers: MediaDevices = {}

  constructor(readonly _root: RootStore) {
    super('Sounds')
  }

  /** No sound is played before there are messages and calls; nothing to prepare yet. */
  async initialize() {}

  @actionBound setSpeakers(value: MediaDevices) {
    this.oSpeakers = value
  }
}
