import type { AppUpdatePayload } from 'src/api/socket-messages'
import type { News, NewsContent } from 'src/api/signals'

/** What the REST side asks of the signalling side. */
export interface Signalling {
  /**
   * After a confirmed token: ties the user to the socket of that app instance and answers "c:rsi" there. False while it
   * has no socket, or the user is at another instance with this device id: the client then has to confirm again (status
   * 425 makes it do so). Others learn device ids; the instance id is known to that app alone.
   */
  registerSession(userId: string, deviceId: string, instanceId: string): boolean
  /** Ends the user's session on one device, or on all of them, telling those devices with "c:li". */
  logOut(userId: string, deviceId?: string): void
  /** The account is gone: whom its user had blocked, accepted or kept waiting is nobody's business any more. */
  forget(userId: string): void
  /** To every registered session of a user; `exceptDeviceId` leaves one device out. */
  sendToUser<T extends keyof News>(userId: string, type: T, payload: NewsContent<T>, exceptDeviceId?: string): void
  /** To every connected app instance, without a channel. */
  broadcast(type: string, payload: object): void
  /** `fromUserId` wrote to or called `userId`: asks for communication where that user wants to be asked first. */
  requestCommunication(fromUserId: string, userId: string): void
  /** `userId` agrees to hear from `otherId`. */
  accept(userId: string, otherId: string): void
  /** False where one of them blocks the other, or an accepted request is missing. */
  mayWrite(fromUserId: string, toUserId: string): boolean
  /** The answers of `wantsToBeAsked` or `activeDevice` may have changed: tells those who watch this user. */
  accountChanged(userId: string): void
  isOnline(userId: string, deviceId?: string): boolean
  /** Drops sockets without a word, as a network would; all of them, or one device's. */
  dropSockets(deviceId?: string): void
  /** What the debug view of the server's state reads: counts only, since anyone may read it. */
  publicState(): object
  /** Ends timers and sockets, and the HTTP server with them. The database must stay open until then. */
  close(): Promise<void>
}

/** What the signalling side asks of the accounts. */
export interface Directory {
  /** "Consent first" is switched on: others must be accepted before they may communicate. */
  wantsToBeAsked(userId: string): boolean
  /** Invited, but not registered yet: nobody knows whether they will want to be asked. */
  isExpected(userId: string): boolean
  /** The versions announced with "c:aui". */
  versions(): AppUpdatePayload
  /**
   * The device that receives what others send, the user's choice before the automatic one, among those online.
   * An exchange server is given as "EX_" and a JSON text with the field `deviceId`.
   */
  activeDevice(userId: string, onlineDeviceIds: string[]): string | null
}
