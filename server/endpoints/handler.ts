import type { Account } from '../accounts'
import type { Services } from '../services'
import type { Session } from '../tokens'
import type { Body, EndpointKey, Query, REQUESTS } from './requests'

export type SignedIn = { account: Account; session: Session }
type MaybeSignedIn = SignedIn | { account: null; session: null }

/** A checked request. */
export type Call<K extends EndpointKey> = {
  params: Record<string, string>
  query: Query<K>
  body: Body<K>
  locale: string
  /** Where the app reaches this server: addresses in answers begin with it. */
  origin: string
} & ((typeof REQUESTS)[K]['access'] extends 'session' | 'rateLimitedSession' ? SignedIn : MaybeSignedIn)

/** Answers with the body of a success, or throws a refusal. */
export type Handler<K extends EndpointKey> = (call: Call<K>, services: Services) => object | Promise<object>

/** Keeps the types of each handler's request without naming them. */
export const defineHandlers = <K extends EndpointKey>(handlers: { [P in K]: Handler<P> }) => handlers

export const SUCCESS = { success: true }
