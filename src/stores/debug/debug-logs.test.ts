/*
 * Feeds the debug logs through `report` and the `log` decorator and checks what is kept, under
 * which name, and what is masked or shortened. The logs are one shared object, so the hooks are
 * put in place before a test, and removed again with the lists emptied after it. Entries are there
 * as soon as the reporting call returns, so nothing has to be awaited. The last tests do without
 * the hooks: they check how traced calls are nested, how sizes read and how the metrics keep in
 * step.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { appDebug, DebugSection, report } from 'src/core/base/debug'
import { log } from 'src/core/base/decorators'
import { debugLogs, stampTime } from './debug-logs'
import { MetricsHistory, formatKilobytes } from './metrics-history'
import { nestMessages } from './nest-messages'

const { SocketMessages, DebugMessages, SQLStatements, ApiRequests } = DebugSection
const ALL = [SocketMessages, DebugMessages, SQLStatements, ApiRequests]

beforeEach(() => {
  for (const section of ALL) debugLogs.start(section)
})
afterEach(() => {
  for (const section of ALL) debugLogs.stop(section)
  // Stopping a section keeps its entries, so they are removed here, or the next test would find
  // them at index 0.
  for (const entries of [
    debugLogs.socketMessages,
    debugLogs.debugMessages,
    debugLogs.SQLStatements,
    debugLogs.apiRequests,
  ])
    entries.length = 0
})

it('the time of an entry has milliseconds', () => {
  expect(stampTime(new Date(2026, 0, 2, 3, 4, 5, 6))).toBe('03:04:05:006')
})

it('a log keeps the last thousand, and what it has while it is stopped', () => {
  const say = (name: number) => report(SocketMessages, () => ({ isOut: true, name: String(name), value: null }))
  // 1001 reports push out entry 1, and entry 1002, after the pause, pushes out entry 2: 3 to 1002
  // remain. `make` is never called, because a record is not even built while its section is
  // stopped.
  for (let i = 1; i <= 1001; i++) say(i)
  debugLogs.stop(SocketMessages)
  const make = vi.fn<() => never>()
  report(SocketMessages, make)
  debugLogs.start(SocketMessages)
  say(1002)
  const names = debugLogs.socketMessages.map(({ name }) => Number(name))
  expect([names.length, names[0], names.at(-1), make.mock.calls.length]).toEqual([1000, 3, 1002, 0])
})

// A type found among the message enums is shown by its member's name; text that is found in none
// of them stays as it is.
it.each([
  ['c:rsi', 'RegisteredSessionIn'],
  ['cl:ro', 'RequestOut'],
  ['Hold', 'Hold'],
  ['--- CONNECTED ---', '--- CONNECTED ---'],
])('the message %s is called %s', (type, name) => {
  report(SocketMessages, () => ({ isOut: false, name: type, value: null }))
  expect(debugLogs.socketMessages[0]).toMatchObject({ name, value: null, isOut: false })
})

describe('a traced call', () => {
  class Traced {
    _id = 'Traced(1)'
    @log('value') set(_value: unknown) {}
    @log('value') setToken(_value: unknown) {}
  }
  const traced = new Traced()
  // A traced call leaves two entries, one as it begins and one as it ends, so the arguments are in
  // the last but one.
  const last = () => debugLogs.debugMessages.at(-2)!.data

  // Text that somebody may have written is replaced by its length: "<p>Hi</p>" has 9 characters.
  // The file is described by its type and its 3 bytes, and a bigint fails because JSON has no form
  // for it.
  it.each<[string, unknown, unknown]>([
    ['a number', 4, { value: 4 }],
    ['a password', { password: 'p', user: 'anna' }, { value: { password: '***', user: 'anna' } }],
    ['a message', { eHtml: '<p>Hi</p>', id: '1' }, { value: { eHtml: '(text, 9)', id: '1' } }],
    ['what somebody has written', '<p>Hi</p>', { value: '(text, 9)' }],
    ['a store', traced, { value: '(Traced)' }],
    ['a file', new Blob(['abc'], { type: 'text/plain' }), { value: '(text/plain, 3)' }],
    ['a large number', 1n, { error: 'NOT SERIALIZABLE DATA' }],
  ])('with %s', (_, value, data) => {
    traced.set(value)
    expect(last()).toEqual(data)
  })

  // The failure to copy or write down such a value is caught while the entry is made, so the
  // traced call itself does not throw.
  it('whose argument contains itself says so', () => {
    const value: Record<string, unknown> = {}
    for (const name of 'abcdefgh') value[name] = value
    traced.set(value)
    expect(last()).toEqual({ error: 'NOT SERIALIZABLE DATA' })
  })

  // Here the name of the method decides, not the argument: a bare string has no name of its own
  // that would give it away, so all the data is masked.
  it('of a secret shows nothing of it', () => {
    traced.setToken('secret')
    expect(last()).toBe('***')
  })
})

// The id that the report brings is kept in place of a random one. Among the bound values, the UUID
// and the number stay readable, while "Hi" becomes its length, 2.
it('a statement keeps its numbers and ids, and no text that somebody has stored', () => {
  const id = crypto.randomUUID()
  const data = [{ statement: 'INSERT INTO Note VALUES (?, ?, ?)', values: [id, 7, 'Hi'] }]
  report(SQLStatements, () => ({ id: 'db-1', isQuery: false, name: 'write', data }))
  expect(debugLogs.SQLStatements[0]).toMatchObject({
    id: 'db-1',
    data: [{ statement: data[0].statement, values: [id, 7, '(text, 2)'] }],
  })
})

it('a request shows its address without what logs in', () => {
  const config = {
    url: '/api/me?anon_token=abc&locale=en',
    headers: { 'Authentication-Token': 'abc', Authorization: 'Basic YWJj' },
  }
  report(ApiRequests, () => ({ config, success: false, code: 404, data: 'no such page', errors: [] }))
  expect(debugLogs.apiRequests[0]).toMatchObject({
    config: {
      url: '/api/me?anon_token=***&locale=en',
      headers: { 'Authentication-Token': '***', Authorization: '***' },
    },
    code: 404,
    data: 'no such page',
  })
  expect(appDebug[ApiRequests]).toBeDefined()
})

// "a >" is shown at depth 1 and "b >" inside it at 2; a "<" goes one level up and is not shown
// itself. At depth 0 there is no call to close, so that "<" stays visible and the depth never
// falls below zero.
it.each([
  ['calls within calls', ['a >', 'b >', '<', 'constructor', '<', 'c >'], ['a > 1', 'b > 2', 'constructor 1', 'c > 1']],
  ['a log that begins inside a call', ['<', 'a >', '<', '<', 'b >'], ['< 0', 'a > 1', '< 0', 'b > 1']],
])('%s', (_, methods, nested) => {
  const shown = nestMessages(methods.map(method => ({ method })))
  expect(shown.map(({ entry, depth }) => `${entry.method} ${depth}`)).toEqual(nested)
})

// 1536 / 1024 is 1.5, hence MB. Half a kilobyte would give a unit below the first, and is held at
// KB.
it.each([
  [512, '512 KB'],
  [1536, '1.5 MB'],
  [1_048_576, '1 GB'],
  [0.5, '0.5 KB'],
  [0, '0'],
  [null, '0'],
])('%s kilobytes read %s', (value, text) => {
  expect(formatKilobytes(value)).toBe(text)
})

it('each process has a figure for each second, of the last hour', () => {
  const history = new MetricsHistory()
  const process = (pid: number, memory: number) => ({
    pid,
    type: 'Tab',
    memory: { workingSetSize: memory },
    cpu: { percentCPUUsage: 1 },
  })
  // Process 2 appears in second 11 and is given 10 nulls for the time before. With the call below
  // there are 3602 times, so the oldest two are dropped from each list: the times begin at "3",
  // and 8 of the 10 nulls are left before the 11. Process 1 is missing from the last call and ends
  // in null.
  for (let i = 1; i <= 3601; i++) history.add([process(1, i), ...(i > 10 ? [process(2, i)] : [])], String(i))
  history.add([process(2, 0)], 'end')
  const [first, second] = history.series
  expect([history.times.length, history.times[0], first.label]).toEqual([3600, '3', '1-Tab'])
  expect([first.memoryHistory.length, first.memoryHistory[0], first.memoryHistory.at(-1)]).toEqual([3600, 3, null])
  expect(second.memoryHistory.slice(0, 9)).toEqual([...Array(8).fill(null), 11])
})
