/** The sections of the debug views. Those that collect a log do so through a hook in `appDebug`. */
export enum DebugSection {
  VariablesState = 'VariablesState',
  Metrics = 'Metrics',
  AppState = 'AppState',
  SocketServerState = 'SocketServerState',
  PublicDatabaseState = 'PublicDatabaseState',
  PrivateDatabaseState = 'PrivateDatabaseState',
  FilesStorageState = 'FilesStorageState',
  ActiveCallState = 'ActiveCallState',
  JobsState = 'JobsState',
  ApiRequests = 'ApiRequests',
  SocketMessages = 'SocketMessages',
  DebugMessages = 'DebugMessages',
  MediaStreams = 'MediaStreams',
  ObjectUrls = 'ObjectUrls',
  SQLStatements = 'SQLStatements',
  GridGenerator = 'GridGenerator',
}

type DebugHooks = {
  [DebugSection.ApiRequests]: (record: Record<string, unknown>) => void
  [DebugSection.SocketMessages]: (record: { isOut: boolean; name: string; value: unknown }) => void
  [DebugSection.DebugMessages]: (record: { ctx?: string; method: string; data?: Record<string, unknown> }) => void
  [DebugSection.MediaStreams]: (record: Record<string, unknown>) => void
  /** Without `info`, the address was given back. */
  [DebugSection.ObjectUrls]: (record: { url: string; info?: { time: string; desc: string; size: number } }) => void
  [DebugSection.SQLStatements]: (record: { id: string; isQuery: boolean; name: string; data: unknown }) => void
}

type Registry = { appDebug?: Partial<DebugHooks>; RAM?: { STORES: Map<string, object>; OBJECT_URLS: Set<string> } }

/** Hooks of the debug views, looked up at each event: a hook is there only while its section collects. */
export const appDebug: Partial<DebugHooks> = ((globalThis as Registry).appDebug ??= {})

/** Empties what the debug views have collected: one function for each place that holds something of it. */
export const debugTraces = new Set<() => void>()

/** Live stores and object addresses, for a look from the developer console. */
export const RAM = ((globalThis as Registry).RAM ??= { STORES: new Map(), OBJECT_URLS: new Set() })

export const SECRET_NAME =
  /pass(word|phrase)|token|haystack|instance_?id|authorization|credential|secret|^(basic|code|key)$|_(key|pass|pwd)$/i
/** In the place of a secret. */
export const MASK = '***'
/** Nobody reads more, and long lists would hold up whoever reports them. */
const MAX_ITEMS = 100
/** In the place of something that contains itself. */
export const CYCLE = {}

const isEmpty = (value: unknown) => value === null || value === undefined || value === ''

/** A "code" is a secret of six digits, or the status of an answer or of a language; a "key" may be that of a text. */
const isHarmless = (name: string, value: unknown) =>
  (name === 'code' && typeof value === 'number' && value < 600) ||
  (/^(code|key)$/.test(name) && typeof value === 'string' && value.length < 3)

export const isSecret = (name: string, value: unknown) =>
  SECRET_NAME.test(name) && !isEmpty(value) && !isHarmless(name, value)

/** A copy fit for a log: the values of secret names are masked, at any depth. */
export function redact(value: unknown, ancestors: readonly unknown[] = []): unknown {
  if (value === null || typeof value !== 'object') return value
  const prototype = Object.getPrototypeOf(value)
  if (!Array.isArray(value) && prototype !== Object.prototype && prototype !== null) return value
  if (ancestors.includes(value)) return CYCLE
  if (ancestors.length > 12) return '…'
  const path = [...ancestors, value]
  if (Array.isArray(value)) {
    const items = value.slice(0, MAX_ITEMS).map(item => redact(item, path))
    return value.length > MAX_ITEMS ? [...items, `… ${value.length - MAX_ITEMS} more`] : items
  }
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, isSecret(name, item) ? MASK : redact(item, path)]),
  )
}

/** Hands a record to the hook of a section, without its secrets. Does nothing while the section doesn't collect. */
export function report<S extends keyof DebugHooks>(section: S, make: () => Parameters<DebugHooks[S]>[0]) {
  const hook = appDebug[section] as ((record: unknown) => void) | undefined
  if (hook) hook(redact(make()))
}
