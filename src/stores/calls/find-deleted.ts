import type { SessionStore } from '../session/session-store'

const PATIENCE_MS = 3000

/** Nobody waits long for a call: of whom isn't known in time, the back end tells that they are not reached. */
export const findDeleted = ({ contactsStore }: SessionStore, ids: readonly string[]): Promise<string[]> =>
  Promise.race([
    contactsStore.getRemoteDeletedContactsIds(ids),
    new Promise<string[]>(resolve => setTimeout(() => resolve([]), PATIENCE_MS)),
  ])
