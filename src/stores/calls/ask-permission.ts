import type { SessionStore } from '../session/session-store'

const ignore = () => undefined

/** The server answers in order: whether somebody may be called has to be known when they are not reached. */
export function askPermission({ comStatusesStore }: SessionStore, ids: readonly string[], call: () => void) {
  for (const id of ids) comStatusesStore.subscribe(id, ignore)
  call()
  for (const id of ids) comStatusesStore.unsubscribe(id, ignore)
}
