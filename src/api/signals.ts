import type { CallNews, CallOrders } from './call-payloads'
import type {
  AppUpdatePayload,
  CommonSocketMessage as C,
  ConnectionSocketMessage as L,
  ServerCall,
  TurnCredentials,
} from './socket-messages'

type OfUser<Fields = unknown> = { userId: string } & Fields
type OfDevice<Fields> = OfUser<{ deviceId: string } & Fields>

type CommonOrders = {
  [C.LogoutOut]: unknown
  [C.GetBlocksOut]: unknown
  [C.UpdateBlockOut]: OfUser<{ status: boolean }>
  [C.SubscribeUserStatusOut]: OfUser
  [C.UnsubscribeUserStatusOut]: OfUser
  [C.SubscribeComStatusOut]: OfUser
  [C.UnsubscribeComStatusOut]: OfUser
  [C.SubscribeActiveDeviceStatusOut]: OfUser
  [C.UnsubscribeActiveDeviceStatusOut]: OfUser
  [C.GetTurnCredentialsOut]: unknown
  [C.RequestComOut]: OfUser<{ answer: true }>
}

type CommonNews = {
  [C.BusyDevice]: unknown
  [C.LogoutIn]: OfUser
  [C.RegisteredSessionIn]: { calls: ServerCall[]; intDevices: string[]; requests: string[]; blocksVersion: number }
  [C.BlocksIn]: { version: number; blocks: string[] }
  [C.UpdatedBlocksIn]: { version: number; blocks: Record<string, boolean> }
  [C.UserStatusIn]: OfUser<{ status: boolean }>
  [C.ComStatusIn]: OfUser<{ status: boolean }>
  /** An exchange server's id comes as "EX_" and a JSON text with the field `deviceId`. */
  [C.ActiveDeviceStatusIn]: OfUser<{ deviceId: string | null }>
  [C.TurnCredentialsUpdatedIn]: TurnCredentials
  [C.IntDeviceStatusIn]: { deviceId: string; status: boolean }
  [C.DevicesUpdatedIn]: unknown
  [C.AdministratorUpdatedIn]: { updatedCompanyId: string }
  [C.RequestComIn]: { fromUserId: string }
  [C.AppUpdateIn]: AppUpdatePayload
}

type Description = { description: RTCSessionDescriptionInit }
type Candidate = { candidate: RTCIceCandidateInit }

type ConnectionOrders = { [L.DescOut]: OfDevice<Description>; [L.IceOut]: OfDevice<Candidate> }
type ConnectionNews = { [L.DescIn]: OfDevice<Description>; [L.IceIn]: OfDevice<Candidate> }

/** `channel`: the user id of the session that speaks. */
type Sent<Fields> = { channel: string } & Fields
/** `channel`: whose session it is for; messages for the whole app have none. */
type Received<Fields> = { channel?: string; serverTime?: number } & Fields

type AllOrders = CommonOrders & ConnectionOrders & CallOrders
type AllNews = CommonNews & ConnectionNews & CallNews

/** All that the app may tell the back end. Both ends compile against these two tables. */
export type Orders = { [T in keyof AllOrders]: Sent<AllOrders[T]> }
/** All that the back end may tell the app. */
export type News = { [T in keyof AllNews]: Received<AllNews[T]> }

/** Whom news is for and when it was sent the back end adds to each. */
export type NewsContent<T extends keyof News> = Omit<News[T], 'channel' | 'serverTime'>

export type Order = { [T in keyof Orders]: { type: T; payload: Orders[T] } }[keyof Orders]

/** Of what its sender always adds, and the rest: each field is in one of them, which the compiler sees at the call only. */
export const makeOrder = <T extends keyof Orders, Known extends keyof Orders[T]>(
  type: T,
  known: Pick<Orders[T], Known>,
  rest: Omit<Orders[T], Known>,
) => ({ type, payload: { ...known, ...rest } }) as unknown as Order

export type NewsSubscription = { [T in keyof News]: { type: T; callback: (payload: News[T]) => unknown } }[keyof News]
