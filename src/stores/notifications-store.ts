import { BaseStore } from 'src/core/base/base-store'
import { bind } from 'src/core/base/decorators'
import { type LocalEvent, LocalEventType } from 'src/core/base/local-events'

/** What any store reports to the user, queued for display. */
export class NotificationsStore extends BaseStore {
  constructor() {
    super('Notifications')
    this.setupLocalEvents(
      undefined,
      { type: LocalEventType.Error, callback: this.handleEventError },
      { type: LocalEventType.Warning, callback: this.handleEventError },
      { type: LocalEventType.Info, callback: this.handleEventError },
      { type: LocalEventType.RemoveNotification, callback: this.handleRemoveNotification },
    )
  }

  /**
   * The event's type is dropped here; `payload.error` alone goes on.
   */
  @bind handleEventError({ payload }: LocalEvent<LocalEventType.Error | LocalEventType.Warning | LocalEventType.Info>) {
    this.addError(payload.error)
  }

  @bind handleRemoveNotification({ payload }: LocalEvent<LocalEventType.RemoveNotification>) {
    this.removeErrorById(payload.id)
  }
}
