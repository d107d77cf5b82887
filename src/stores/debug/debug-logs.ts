/*
 * Keeps what parts of the app report in lists in memory, for the debug views. Starting a section
 * puts its hook into `appDebug`; a report then reaches the hook, which cleans the record, gives it
 * an id and a time and appends it. Stopping takes the hook away and leaves the entries. The debug
 * store holds the same arrays and the same map, so they have to be emptied in place and never
 * replaced.
 */
import { appDebug, DebugSection, debugTraces, MASK, SECRET_NAME } from 'src/core/base/debug'
import { CallSocketMessage, CommonSocketMessage, ConnectionSocketMessage } from 'src/api/socket-messages'
import { cleanRecord, cleanRows } from './clean-record'

export const DEBUG_LOG_LIMIT = 1000

type Entry<Members> = Members & { id: string; time: string }
export type ApiRequestEntry = Entry<{
  config: { url?: string } & Record<string, unknown>
  success: boolean
  code: unknown
  data: unknown
  errors: unknown
}>
export type SocketMessageEntry = Entry<{ isOut: boolean; name: string; value: unknown }>
export type DebugMessageEntry = Entry<{ ctx?: string; method: string; data: unknown }>
export type SQLStatementEntry = Entry<{ isQuery: boolean; name: string; data: unknown }>
export type MediaStreamEntry = Entry<{
  constraints: unknown
  success: boolean
  stream: MediaStream | null
  error: { message?: string } | null
}>
export type ObjectUrlEntry = { time: string; desc: string; size: number }

const MESSAGE_TYPES = [CommonSocketMessage, ConnectionSocketMessage, CallSocketMessage]
const NOT_SERIALIZABLE = { error: 'NOT SERIALIZABLE DATA' }

/** "c:rsi" is no name to read. */
function nameMessage(type: string): string {
  // The enums are searched in the order of the list, and the first member with this value gives
  // the name.
  const members = MESSAGE_TYPES.flatMap(types => Object.entries(types))
  return members.find(([, value]) => value === type)?.[0] ?? type
}

/** Local time to the millisecond. */
export function stampTime(date = new Date()): string {
  const pad = (value: number, length = 2) => String(value).padStart(length, '0')
  const parts = [date.getHours(), date.getMinutes(), date.getSeconds()].map(value => pad(value))
  return [...parts, pad(date.getMilliseconds(), 3)].join(':')
}

/**
 * Takes away one entry at most, which is enough if it is called after each push: 1001 become 1000.
 * A log that grows by several at once would stay too long.
 */
export function shiftToLimit(log: unknown[]) {
  if (log.length > DEBUG_LOG_LIMIT) log.shift()
}

/** What can't be copied or written down says so. */
function cleanData(data: unknown): unknown {
  try {
    const cleaned = cleanRecord(data)
    // The text is thrown away: this is a trial, which throws on a bigint or a circle here rather
    // than later, when somebody looks at the entry.
    JSON.stringify(cleaned)
    return cleaned
  } catch {
    return NOT_SERIALIZABLE
  }
}

/**
 * What the parts of the app report while somebody collects it. Plain lists: an entry draws nothing. There is one for the
 * whole page, so that it can begin before the first store.
 */
class DebugLogs {
  readonly apiRequests: ApiRequestEntry[] = []
  readonly socketMessages: SocketMessageEntry[] = []
  readonly debugMessages: DebugMessageEntry[] = []
  readonly SQLStatements: SQLStatementEntry[] = []
  readonly mediaStreams: MediaStreamEntry[] = []
  readonly objectUrls = new Map<string, ObjectUrlEntry>()

  /**
   * The id and the time come after the members, so they win over members of the same name.
   */
  private keep<E>(log: Entry<E>[], members: E, id: string = crypto.randomUUID()) {
    log.push({ ...members, id, time: stampTime() })
    shiftToLimit(log)
  }

  /**
   * `Required` makes the compiler ask for a hook for each section that `appDebug` knows.
   */
  private readonly hooks: Required<typeof appDebug> = {
    [DebugSection.ApiRequests]: record => this.keep(this.apiRequests, cleanData(record) as ApiRequestEntry),
    [DebugSection.SocketMessages]: ({ isOut, name, value }) =>
      this.keep(this.socketMessages, { isOut, name: nameMessage(name), value: cleanData(value) }),
    // A method whose name speaks of a secret has its data masked whole, since the cleaning goes by
    // what is inside the data and may not recognise a bare argument.
    [DebugSection.DebugMessages]: ({ ctx, method, data = {} }) =>
      this.keep(this.debugMessages, { ctx, method, data: SECRET_NAME.test(method) ? MASK : cleanData(data) }),
    [DebugSection.SQLStatements]: ({ id, isQuery, name, data = {} }) =>
      this.keep(this.SQLStatements, { isQuery, name, data: cleanRows(data) }, id),
    [DebugSection.MediaStreams]: record => this.keep(this.mediaStreams, record as MediaStreamEntry),
    [DebugSection.ObjectUrls]: ({ url, info }) => {
      // Info is laid over what is already known of the address; a report without info means that
      // the address was given back, and its entry goes.
      if (info) this.objectUrls.set(url, { ...this.objectUrls.get(url), ...info })
      else this.objectUrls.delete(url)
    },
  }

  start(section: DebugSection) {
    // A section without a hook, such as Metrics, is passed over, so any section may be given.
    if (section in this.hooks) Object.assign(appDebug, { [section]: this.hooks[section as keyof typeof appDebug] })
  }

  stop(section: DebugSection) {
    delete appDebug[section as keyof typeof appDebug]
  }

  clear() {
    const logs = [this.apiRequests, this.socketMessages, this.debugMessages, this.SQLStatements, this.mediaStreams]
    for (const entries of logs) entries.length = 0
    this.objectUrls.clear()
  }
}

export const debugLogs = new DebugLogs()
debugTraces.add(() => debugLogs.clear())
