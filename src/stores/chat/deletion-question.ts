import { actionBound, observable } from 'mobx'
import { bind } from 'src/core/base/decorators'
import type { MessageViewModel } from './message-view-model'

/** Asks before a message is deleted, and deletes it. */
export class DeletionQuestion {
  @observable accessor oIsAsked = false

  constructor(private readonly message: MessageViewModel) {}

  @bind request() {
    this.setIsAsked(true)
  }
  @bind cancel() {
    this.setIsAsked(false)
  }

  @bind async confirm(includeLinked: boolean): Promise<void> {
    if (!this.message.cIsReady) return
    this.setIsAsked(false)
    const { communicationStore, jobsManagerStore } = this.message._session
    await jobsManagerStore.registry.whileBusy(() =>
      Promise.all(this.findIds().map(id => communicationStore.deleteMessage(id, includeLinked))),
    )
  }

  /** Of one call there can be several records, and the user's own chat shows only one of them. */
  private findIds(): string[] {
    const { chatStore, userId } = this.message._session
    const { id, cCallId } = this.message.data
    const sameCall = cCallId && chatStore.cActiveChat === userId ? chatStore.index.callMessages.get(cCallId) : null
    return sameCall ? [...new Set(Array.from(sameCall, ({ data }) => data.id))] : [id]
  }

  @actionBound private setIsAsked(value: boolean) {
    this.oIsAsked = value
  }
}
