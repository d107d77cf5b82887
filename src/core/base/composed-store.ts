import { BaseStore } from './base-store'

/**
 * A store that is made of parts. What it is given is there before its fields are made, so that each part can be a field
 * and get what it needs:
 *
 *     private readonly outbox = new Outbox(this.given.session.db)
 *     readonly send = this.outbox.send
 */
export abstract class ComposedStore<Given> extends BaseStore {
  constructor(
    debugName: string,
    protected readonly given: Given,
  ) {
    super(debugName)
  }
}
