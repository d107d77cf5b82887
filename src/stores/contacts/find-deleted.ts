import type { SessionStore } from '../session/session-store'

const PATIENCE_MS = 3000

/**
 * The user is told of them. Nobody waits long for a call or a message: whoever isn't known in time to be gone counts as
 * there, and is told of later.
 */
export function findDeleted(
  { contactsStore, chatStore }: Pick<SessionStore, 'contactsStore' | 'chatStore'>,
  ids: readonly string[],
): Promise<string[]> {
  const asking = contactsStore.getRemoteDeletedContactsIds(ids)
  asking.then(chatStore.openDeletedUsersModal).catch(() => undefined)
  return Promise.race([asking, new Promise<string[]>(resolve => setTimeout(() => resolve([]), PATIENCE_MS))])
}
