/*
 * Emits notifications through the static methods of `BaseStore` and checks that a separate store
 * collects them, which comes first, and what a removal by id takes away.
 */
import { expect, it } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { NotificationType } from 'src/core/failures/error-queues'
import { PanelId } from 'src/core/base/panel-id'
import { NotificationsStore } from './notifications-store'

it('queues what any store reports and takes back what a session reported', () => {
  const store = new NotificationsStore()
  BaseStore.emitInfo({ message: 'flash', flash: true })
  BaseStore.emitWarning({ message: 'of the session', id: '42' })
  BaseStore.emitError({ message: 'in a panel', id: '42', panel: PanelId.Home })
  // The warning comes first although the flash was emitted before it.
  expect([store.firstError?.message, store.firstErrorNotificationType]).toEqual([
    'of the session',
    NotificationType.Warning,
  ])
  // The panel error has the same id, yet stays.
  BaseStore.removeNotification('42')
  expect([store.firstError?.message, store.firstErrorNotificationType]).toEqual(['flash', NotificationType.Info])
  expect(store.firstPanelErrors.get(PanelId.Home)?.message).toBe('in a panel')
  store.destroy()
})
