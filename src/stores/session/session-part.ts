import { BaseStore } from 'src/core/base-store'
import type { SessionStore } from './session-store'

/** A store of one signed-in user. It knows the session from the start, so that its fields can be parts that need it. */
export abstract class SessionPart extends BaseStore {
  constructor(
    debugName: string,
    readonly _session: SessionStore,
  ) {
    super(debugName)
  }
}
