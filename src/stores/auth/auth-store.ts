import { BaseStore } from 'src/core/base-store'
import type { RootStore } from '../root-store'

/** The state of the sign-in panel. */
export class AuthStore extends BaseStore {
  constructor(readonly _root: RootStore) {
    super('Auth')
  }
}
