import type { SessionStore } from '../session/session-store'

const PATIENCE_MS = 3000

/** Nobody waits long for a call or a message: of whom isn't known in time, it is told later that they are not reached. */
export const findDeleted = (
  { contactsStore }: Pick<SessionStore, 'contactsStore'>,
  ids: readonly string[],
): Promise<string[]> =>
  Promise.race([
    contactsStore.getRemoteDeletedContactsIds(ids),
    new Promise<string[]>(resolve => setTimeout(() => resolve([]), PATIENCE_MS)),
  ])
