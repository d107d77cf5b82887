import {
  isRecord,
  isText,
  type ApiResult,
  type HttpMethod,
  type RequestConfig,
  type RestData,
  RestDataType,
  sendAnonRlRequest,
  sendPrivateRequest,
  sendRequestWithRetry,
} from './rest-core'

type Sender = <T>(restData: RestData, config: RequestConfig) => Promise<ApiResult<T>>

/** What a call carries: nothing, the token of a solved captcha, that of a session, or what the caller's data allow. */
const ACCESS = {
  open: () => sendRequestWithRetry,
  rated: () => sendAnonRlRequest,
  session: () => sendPrivateRequest,
  sessionOrOpen: type => (type === RestDataType.Private ? sendPrivateRequest : sendRequestWithRetry),
  sessionOrRated: type => (type === RestDataType.PrivateAnonRl ? sendPrivateRequest : sendAnonRlRequest),
} satisfies Record<string, (type: RestDataType) => Sender>

type Request = Omit<RequestConfig, 'method'>

/** Tells whether an answer holds what the app reads from it. */
export type Reads<T> = (data: unknown) => data is T

export const anything = <T>() => ((_data: unknown) => true) as Reads<T>
export const list = <T>() => (data => Array.isArray(data)) as Reads<T[]>

const KINDS = {
  text: isText,
  flag: (value: unknown) => typeof value === 'boolean',
  record: isRecord,
  list: Array.isArray,
}
type Shape<T> = { [K in keyof T]?: keyof typeof KINDS | Shape<T[K]> }

const fits = (data: unknown, shape: object): boolean =>
  isRecord(data) &&
  Object.entries(shape).every(([name, kind]: [string, keyof typeof KINDS | object]) =>
    typeof kind === 'object' ? fits(data[name], kind) : KINDS[kind](data[name]),
  )

/** An answer with these members; others may be missing. */
export const record = <T extends object>(shape: Shape<T> = {}) => (data => fits(data, shape)) as Reads<T>

/** A call as a table row: its request made from the arguments, and what its answer must hold to be a success. */
export function op<A extends unknown[], T = unknown>(
  method: HttpMethod,
  access: keyof typeof ACCESS,
  build: (...args: A) => Request | ((restData: RestData) => Request),
  reads: Reads<T> = anything<T>(),
) {
  return async (...all: [...args: A, restData: RestData]): Promise<ApiResult<T>> => {
    const restData = all[all.length - 1] as RestData
    const request = build(...(all.slice(0, -1) as A))
    const config = { method, ...(typeof request === 'function' ? request(restData) : request) }
    const result = await ACCESS[access](restData.type)<T>(restData, config)
    if (!result.success || reads(result.data)) return result
    return { success: false, code: result.code, data: result.data, errors: [] }
  }
}
