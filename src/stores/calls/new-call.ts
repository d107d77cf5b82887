import type { CallParticipantEntry } from 'src/api/socket-messages'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'

/** What a call begins with. */
export type NewCall = {
  root: RootStore
  session: SessionStore
  id: string
  /** Null: this user owns the call. */
  remoteOwner: string | null
  /** Without this user. */
  participants: readonly CallParticipantEntry[]
  /** Whose invitation this user has followed to make the call. */
  inviter?: string | null
  requestId?: string
}
