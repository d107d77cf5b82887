import { isRecord } from 'src/core/validation/is-record'
import type { ErrorEntry } from 'src/core/failures/error-queues'
import { DebugSection, report } from 'src/core/base/debug'
import { type HttpRequest, sendHttp } from 'src/core/plugins/http'
import { pickRetryWait } from 'src/core/concurrency/retry-wait'

export enum HttpMethod {
  GET = 'GET',
  POST = 'POST',
  DELETE = 'DELETE',
  PUT = 'PUT',
}

/** Which access headers a call may carry. */
export const RestDataType = { Public: 'Public', Private: 'Private', PrivateAnonRl: 'PrivateAnonRl' } as const
export type RestDataType = keyof typeof RestDataType

export type RetryOptions = {
  /** Further attempts after the first one; may be infinite. */
  retries: number
  delayMs: number
  /** Upper bound of a random extra wait; it doubles with each failure. */
  jitterMs?: number
  /** Codes repeated besides those of a failing server. */
  statuses?: number[]
  shouldContinue?: () => boolean
}

export type RestAccess = {
  token: string
  /** The token to use from now on; the old one when the server gives none. */
  getNewToken?: () => Promise<string>
  /** The account has lost its access. */
  handleNoAccess?: () => unknown
  anonRlToken?: string
}

/** Who asks: the last argument of every operation. */
export type RestData = {
  type: RestDataType
  /** The interface's language. */
  locale: string
  /** Proves that a person without an account solved a captcha. */
  token?: string
  access?: RestAccess
  /** The running app as the signalling server knows it. Who knows it can pass for this app. */
  instanceId?: string
  retry?: RetryOptions
}

export type RequestConfig = Omit<HttpRequest, 'method'> & { method: HttpMethod }

export type ApiError = {
  /** A translation key or a text of the server. */
  message: string
  /** A word for the program, such as "locked". */
  details?: string | null
  options?: Record<string, unknown>
}

type ApiSuccess<T> = { success: true; code: number; data: T; errors: ApiError[] }
/** Without a code no answer arrived; `data` is the body as received. */
type ApiFailure = { success: false; code?: number; data?: unknown; errors: ApiError[] }
export type ApiResult<T = unknown> = ApiSuccess<T> | ApiFailure

export const SERVER_ERROR_MIN_CODE = 500

export const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

const hasErrors = (body: unknown) => isRecord(body) && Boolean(body.errors)

/** A bare text is a page of something that stands in for the back end, such as a proxy or a hotel's sign-in. */
const isFailure = (code: number, body: unknown) => code >= 400 || typeof body === 'string' || hasErrors(body)

function extractApiErrors(body: unknown): ApiError[] {
  const errors = isRecord(body) ? body.errors : undefined
  if (Array.isArray(errors)) {
    return errors.filter(isRecord).flatMap(({ message, ...options }) => (isText(message) ? [{ message, options }] : []))
  }
  if (!isRecord(errors)) return []
  const { message, details } = errors
  if (isText(message)) return [{ message, details: isText(details) ? details : null }]
  if ('details' in errors && !Array.isArray(details)) return []
  return Object.values(errors)
    .flatMap(items => (Array.isArray(items) ? items : []))
    .flatMap(item => (isRecord(item) && isText(item.error) ? [{ message: item.error }] : []))
}

function unwrap(body: unknown): unknown {
  if (!isRecord(body) || !('data' in body)) return body
  const { data, ...rest } = body
  if (!Object.keys(rest).length) return data
  if (Array.isArray(data)) return { ...rest, items: data }
  return isRecord(data) ? { ...data, ...rest } : body
}

/** One request. Never throws. */
export async function sendRequest<T = unknown>(restData: RestData, config: RequestConfig): Promise<ApiResult<T>> {
  const request: RequestConfig = {
    ...config,
    headers: { ...config.headers, 'Content-Type': 'application/json' },
    params: { ...config.params, locale: restData.locale },
  }
  let result: ApiResult<T>
  try {
    const { status: code, data: body } = await sendHttp(request)
    result = isFailure(code, body)
      ? { success: false, code, data: body, errors: extractApiErrors(body) }
      : { success: true, code, data: unwrap(body) as T, errors: [] }
  } catch {
    result = { success: false, errors: [] }
  }
  report(DebugSection.ApiRequests, () => ({ config: request, ...result }))
  return result
}

/** The back end has not answered, or not what it will answer later. */
export function isRetryable({ success, code, data }: ApiResult, statuses: number[] = []): boolean {
  if (success) return false
  if (!code || code >= SERVER_ERROR_MIN_CODE || statuses.includes(code)) return true
  return code < 400 && !hasErrors(data) // something else answered in the back end's place
}

/** Repeats a request as its `retry` says; without one it is sent once. */
export async function sendRequestWithRetry<T = unknown>(
  restData: RestData,
  config: RequestConfig,
): Promise<ApiResult<T>> {
  const { retries = 0, delayMs = 0, jitterMs = 0, statuses, shouldContinue = () => true } = restData.retry ?? {}
  let result = await sendRequest<T>(restData, config)
  for (let count = 0; count < retries && isRetryable(result, statuses) && shouldContinue(); count++) {
    await new Promise(resolve => setTimeout(resolve, pickRetryWait(count, delayMs, jitterMs)))
    if (!shouldContinue()) break
    result = await sendRequest<T>(restData, config)
  }
  return result
}

function withHeaders(config: RequestConfig, headers: Record<string, string | undefined>): RequestConfig {
  const given = Object.entries(headers).filter((entry): entry is [string, string] => isText(entry[1]))
  return { ...config, headers: { ...config.headers, ...Object.fromEntries(given) } }
}

/** A call without an account, let through by the token of a solved captcha. */
export function sendAnonRlRequest<T = unknown>(restData: RestData, config: RequestConfig): Promise<ApiResult<T>> {
  return sendRequestWithRetry<T>(restData, withHeaders(config, { 'Anon-Rl-Token': restData.token }))
}

/** A call of a session: renews an expired token once and reports the loss of access. */
export async function sendPrivateRequest<T = unknown>(
  restData: RestData,
  config: RequestConfig,
): Promise<ApiResult<T>> {
  const { access } = restData
  const send = (token?: string) =>
    sendRequestWithRetry<T>(
      restData,
      withHeaders(config, {
        'Authentication-Token': token,
        'Anon-Rl-Token': restData.type === RestDataType.PrivateAnonRl ? access?.anonRlToken : undefined,
      }),
    )
  const result = await send(access?.token)
  if (result.success || !access) return result
  if (access.getNewToken && isTokenExpired(result.data)) return send(await renewToken(access.token, access.getNewToken))
  if (result.code === 401 && access.handleNoAccess) reportNoAccess(access.token, access.handleNoAccess)
  return result
}

const isTokenExpired = (body: unknown) =>
  isRecord(body) && isRecord(body.errors) && body.errors.details === 'token_expired'

/** How long answers to requests sent with the old token may still come in after its renewal. */
const RENEWAL_MEMORY_MS = 60_000

const renewals = new Map<string, { token: Promise<string>; endsAt: number }>()

/** One renewal serves all requests that met the same expired token. */
function renewToken(expired: string, getNewToken: () => Promise<string>): Promise<string> {
  for (const [token, { endsAt }] of renewals) if (endsAt < Date.now()) renewals.delete(token)
  const running = renewals.get(expired)
  if (running) return running.token

  const renewal = { endsAt: Number.POSITIVE_INFINITY, token: Promise.resolve(expired) }
  renewal.token = (async () => {
    const token = await Promise.resolve()
      .then(getNewToken)
      .catch(() => expired)
    if (token === expired) renewals.delete(expired)
    else renewal.endsAt = Date.now() + RENEWAL_MEMORY_MS
    return token
  })()
  renewals.set(expired, renewal)
  return renewal.token
}

const lostAccess = new Set<string>()

/** Once for all requests that were refused together. Nobody waits for it. */
function reportNoAccess(token: string, handleNoAccess: () => unknown) {
  if (lostAccess.has(token)) return
  lostAccess.add(token)
  void (async () => handleNoAccess())()
    .catch(() => undefined)
    .finally(() => lostAccess.delete(token))
}

/** What to tell the person about a failure, also where the server gave no words for it. */
export function describeFailure(result: ApiResult): ErrorEntry[] {
  if (result.success) return []
  if (result.errors.length) return result.errors
  return [{ message: result.code ? 'flash.errors.server_error' : 'flash.errors.no_connection' }]
}
