import {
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
import { isRecord } from 'src/core/is-record'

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

const UNFIT = Symbol('unfit')

/** Gives what the app reads from an answer, unless that is missing. `drop` hears of list items that were left out. */
export type Reads<T> = (data: unknown, drop: () => void) => T | typeof UNFIT

export const when = <T>(fits: (data: unknown) => boolean) => (data => (fits(data) ? data : UNFIT)) as Reads<T>
export const anything = <T>() => when<T>(() => true)

const KINDS = {
  text: when<string>(isText),
  number: when<number>(Number.isFinite),
  flag: when<boolean>(value => typeof value === 'boolean'),
  record: when<object>(isRecord),
}
type Shape<T> = { [K in keyof T]?: Part<T[K]> }
type Part<T> = keyof typeof KINDS | Reads<any> | Shape<T>

function toReader<T>(part: Part<T>): Reads<T> {
  if (typeof part === 'function') return part as Reads<T>
  return (typeof part === 'string' ? KINDS[part as keyof typeof KINDS] : record(part)) as Reads<T>
}

/** An answer with these members; others may be missing. */
export function record<T extends object>(shape: Shape<T> = {}): Reads<T> {
  const readers = Object.entries(shape).map(([name, part]) => [name, toReader(part as Part<unknown>)] as const)
  return (data, drop) => {
    if (!isRecord(data)) return UNFIT
    const read = readers.map(([name, reads]) => [name, reads(data[name], drop)] as const)
    return read.some(([, value]) => value === UNFIT) ? UNFIT : ({ ...data, ...Object.fromEntries(read) } as T)
  }
}

/** One item that the app can't read must not hide the others. */
export function list<T>(item: Part<T>): Reads<T[]> {
  const reads = toReader(item)
  return (data, drop) => {
    if (!Array.isArray(data)) return UNFIT
    const items = data.map(value => reads(value, drop)).filter(value => value !== UNFIT) as T[]
    if (items.length < data.length) drop()
    return items
  }
}

/** A member without which the rest is still of use. */
export function optional<T>(part: Part<T>): Reads<T | null | undefined> {
  const reads = toReader(part)
  return (data, drop) => {
    if (data === null || data === undefined) return data
    const value = reads(data, drop)
    return value === UNFIT ? null : value
  }
}

/** A call as a table row: its request made from the arguments, and what its answer must hold to be a success. */
export function op<A extends unknown[], T = unknown>(
  method: HttpMethod,
  access: keyof typeof ACCESS,
  build: (...args: A) => Request | ((restData: RestData) => Request),
  reads: Reads<T> = anything<T>(),
) {
  let hasDropped = false
  return async (...all: [...args: A, restData: RestData]): Promise<ApiResult<T>> => {
    const restData = all[all.length - 1] as RestData
    const request = build(...(all.slice(0, -1) as A))
    const config = { method, ...(typeof request === 'function' ? request(restData) : request) }
    const result = await ACCESS[access](restData.type)<T>(restData, config)
    if (!result.success) return result
    const data = reads(result.data, () => {
      if (!hasDropped) console.error(`${method} ${config.url}: some items can't be read and are left out`)
      hasDropped = true
    })
    return data === UNFIT
      ? { success: false, code: result.code, data: result.data, errors: [] }
      : { ...result, data: data as T }
  }
}
