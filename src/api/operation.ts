import { orNull, type Read } from 'src/core/validation/readers'
import {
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

/** A call as a table row: its request made from the arguments, and what its answer must hold to be a success. */
export function op<A extends unknown[], T = unknown>(
  method: HttpMethod,
  access: keyof typeof ACCESS,
  build: (...args: A) => Request | ((restData: RestData) => Request),
  reads: Read<T> = data => data as T,
) {
  let hasDropped = false
  return async (...all: [...args: A, restData: RestData]): Promise<ApiResult<T>> => {
    const restData = all[all.length - 1] as RestData
    const request = build(...(all.slice(0, -1) as A))
    const config = { method, ...(typeof request === 'function' ? request(restData) : request) }
    const result = await ACCESS[access](restData.type)<T>(restData, config)
    if (!result.success) return result
    const drop = () => {
      if (!hasDropped) console.error(`${method} ${config.url}: some items can't be read and are left out`)
      hasDropped = true
    }
    const data = orNull(() => [reads(result.data, drop)])
    return data ? { ...result, data: data[0] } : { success: false, code: result.code, data: result.data, errors: [] }
  }
}
