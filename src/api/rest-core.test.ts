/*
 * Drives the request functions of rest-core with a stubbed global fetch, so each test decides what
 * the server answers and then looks at the result, at the requests that went out, or at both. One
 * mock serves the whole run; it is put in place before each test and emptied after it, together
 * with fake timers and the debug hook. Tables hold the cases for reading an answer and for
 * repeating a request. The module under test keeps its memory of renewed tokens from test to test,
 * which is why the tests of a session must mind which token they use.
 */
import { appDebug, DebugSection } from 'src/core/base/debug'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  type ApiResult,
  describeFailure,
  HttpMethod,
  type RequestConfig,
  type RestAccess,
  type RestData,
  sendAnonRlRequest,
  sendPrivateRequest,
  sendRequest,
  sendRequestWithRetry,
} from './rest-core'

const open: RestData = { type: 'Public', locale: 'de' }
/**
 * The umlaut and the space in the query show in the expected address how parameters are encoded.
 */
const config: RequestConfig = { method: HttpMethod.GET, url: 'http://localhost/api/search', params: { query: 'ä b' } }

type Answer = { status?: number; body?: unknown }
const fetchMock = vi.fn<(url: string, init: RequestInit) => Promise<Response>>()

/**
 * The Response constructor throws when a 204 is given a body, hence the null. A text goes out as
 * it stands, so '<html>' doesn't turn into a JSON string, and an answer without a body stays
 * empty.
 */
const respond = ({ status = 200, body }: Answer) =>
  new Response(status === 204 ? null : typeof body === 'string' ? body : JSON.stringify(body), { status })
/**
 * Builds a new Response for each call, because a body can be read only once and repeated requests
 * would otherwise fail on the second reading.
 */
const answerAll = (answer: Answer) => fetchMock.mockImplementation(async () => respond(answer))
/**
 * Going through Headers makes the lookup independent of the case of the name and of the form in
 * which the headers were passed; a missing header gives null.
 */
const header = (call: number, name: string) => new Headers(fetchMock.mock.calls[call][1].headers).get(name)

beforeEach(() => {
  vi.stubGlobal('fetch', fetchMock)
})
afterEach(() => {
  // Drops the recorded calls as well as the answers, since the tests count calls and read them by
  // index from 0.
  fetchMock.mockReset()
  vi.unstubAllGlobals()
  vi.useRealTimers()
  delete appDebug[DebugSection.ApiRequests]
})

const ok = (data: unknown): ApiResult => ({ success: true, code: 200, data, errors: [] })
/**
 * In "a record and more" both parts have a `y`, and the one beside `data` wins: 3, not 2. `errors:
 * null` is no failure but still counts as a further field, and as 1 is neither list nor record,
 * the body stays whole. An empty list of errors does make a failure, only one without messages.
 * Failures keep the body as received in `data`.
 */
const bodies: [what: string, answer: Answer, expected: ApiResult][] = [
  ['only data', { body: { data: [1] } }, ok([1])],
  ['data null', { body: { data: null } }, ok(null)],
  ['a list and more', { body: { data: ['a', 'b'], total: 5 } }, ok({ total: 5, items: ['a', 'b'] })],
  ['a record and more', { body: { data: { x: 1, y: 2 }, y: 3 } }, ok({ x: 1, y: 3 })],
  ['no data', { body: { success: false } }, ok({ success: false })],
  ['errors without content', { body: { data: 1, errors: null } }, ok({ data: 1, errors: null })],
  ['nothing', { status: 204 }, { success: true, code: 204, data: null, errors: [] }],
  [
    'a message with status 200',
    { body: { errors: { message: 'm' } } },
    { success: false, code: 200, data: { errors: { message: 'm' } }, errors: [{ message: 'm', details: null }] },
  ],
  [
    'a message with details',
    { status: 422, body: { errors: { message: 'm', details: 'locked' } } },
    {
      success: false,
      code: 422,
      data: { errors: { message: 'm', details: 'locked' } },
      errors: [{ message: 'm', details: 'locked' }],
    },
  ],
  [
    'details alone',
    { status: 401, body: { errors: { details: 'token_expired' } } },
    { success: false, code: 401, data: { errors: { details: 'token_expired' } }, errors: [] },
  ],
  [
    'a list of errors, one of them unusable',
    { status: 422, body: { errors: [{ message: 'm', count: 3 }, null, { message: 7 }] } },
    {
      success: false,
      code: 422,
      data: { errors: [{ message: 'm', count: 3 }, null, { message: 7 }] },
      errors: [{ message: 'm', options: { count: 3 } }],
    },
  ],
  [
    'errors of fields',
    { status: 422, body: { errors: { email: [{ error: 'taken' }, { error: '' }, {}, null], name: 'short' } } },
    {
      success: false,
      code: 422,
      data: { errors: { email: [{ error: 'taken' }, { error: '' }, {}, null], name: 'short' } },
      errors: [{ message: 'taken' }],
    },
  ],
  [
    'an empty list of errors',
    { body: { errors: [] } },
    { success: false, code: 200, data: { errors: [] }, errors: [] },
  ],
  ['a page of a proxy', { body: '<html>' }, { success: false, code: 200, data: '<html>', errors: [] }],
  ['a failing server', { status: 500, body: 'Oops' }, { success: false, code: 500, data: 'Oops', errors: [] }],
]

it.each(bodies)('answer: %s', async (_, answer, expected) => {
  answerAll(answer)
  expect(await sendRequest(open, config)).toEqual(expected)
})

it('sends the language and the content type with every request', async () => {
  answerAll({ body: {} })
  // The captcha token travels as a header only; the language is added to the address after the
  // parameters of the call.
  await sendAnonRlRequest({ ...open, token: 'rate' }, config)
  expect(fetchMock.mock.calls[0][0]).toBe('http://localhost/api/search?query=%C3%A4+b&locale=de')
  expect(header(0, 'Content-Type')).toBe('application/json')
  expect(header(0, 'Anon-Rl-Token')).toBe('rate')
})

it('tells a missing connection from an unusable answer, and repeats the words of the server', async () => {
  // A rejected fetch leaves the result without a code, and describeFailure goes by just that: no
  // code means no connection, a code without messages means a server error.
  fetchMock.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const cut = await sendRequest(open, config)
  expect(cut).toEqual({ success: false, errors: [] })
  expect(describeFailure(cut)).toEqual([{ message: 'flash.errors.no_connection' }])

  answerAll({ body: '<html>' })
  expect(describeFailure(await sendRequest(open, config))).toEqual([{ message: 'flash.errors.server_error' }])

  // Errors that came with words are handed on unchanged, details included.
  const errors = [{ message: 'm', details: 'locked' }]
  expect(describeFailure({ success: false, code: 422, errors })).toEqual(errors)
  expect(describeFailure(ok(1))).toEqual([])
})

it('gives up a server that never answers', async () => {
  vi.useFakeTimers()
  // This promise never settles, so the result can come only from the time limit, which has to
  // strike within 30 seconds.
  fetchMock.mockReturnValue(new Promise(() => undefined))
  const result = sendRequest(open, config)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await result).toEqual({ success: false, errors: [] })
  // Giving up must also abort the request itself, or it would go on in the background.
  expect(fetchMock.mock.calls[0][1].signal?.aborted).toBe(true)
})

/**
 * The last column counts all requests, the first one included: 3 retries make 4. A null answer
 * stands for a rejected fetch. `shouldContinue` is asked twice in each round, before the wait and
 * after it, so true followed by false ends the loop during the first wait with a single request
 * sent.
 */
const retries: [what: string, answer: Answer | null, retry: Partial<RestData['retry']>, requests: number][] = [
  ['503 until the retries are used up', { status: 503 }, {}, 4],
  ['no answer', null, {}, 4],
  ["a proxy's page in place of the answer", { body: '<html>' }, {}, 4],
  ['404', { status: 404 }, {}, 1],
  ['429 unlisted', { status: 429 }, {}, 1],
  ['429 listed', { status: 429 }, { statuses: [429] }, 4],
  ['success', { body: {} }, {}, 1],
  ['told to stop before waiting', { status: 503 }, { shouldContinue: () => false }, 1],
  [
    'told to stop while waiting',
    { status: 503 },
    { shouldContinue: vi.fn<() => boolean>().mockReturnValueOnce(true).mockReturnValue(false) },
    1,
  ],
]

it.each(retries)('repeats: %s', async (_, answer, retry, requests) => {
  // Starting the clock at 0 makes each recorded time the distance from the first request.
  vi.useFakeTimers({ now: 0 })
  const sentAt: number[] = []
  fetchMock.mockImplementation(async () => {
    sentAt.push(Date.now())
    if (!answer) throw new TypeError('Failed to fetch')
    return respond(answer)
  })
  const result = sendRequestWithRetry({ ...open, retry: { retries: 3, delayMs: 1000, ...retry } }, config)
  await vi.runAllTimersAsync()
  expect((await result).code).toBe(answer ? (answer.status ?? 200) : undefined)
  // With no jitter given, the attempts must lie exactly `delayMs` apart; a row with one request
  // keeps only the 0.
  expect(sentAt).toEqual([0, 1000, 2000, 3000].slice(0, requests))
})

it('an app that has been without a connection for days goes on at its pace', async () => {
  vi.useFakeTimers({ now: 0 })
  let count = 0
  fetchMock.mockImplementation(async () => {
    count++
    throw new TypeError('Failed to fetch')
  })
  // A bound that doubles with each failure overflows to Infinity at 2 ** 1024, and Infinity times
  // a jitter of 0 is NaN. 1500 failures go past that point, and the wait must still be 30 seconds.
  const retry = { retries: Number.POSITIVE_INFINITY, delayMs: 30_000, shouldContinue: () => count < 1500 }
  const result = sendRequestWithRetry({ ...open, retry }, config)
  await vi.runAllTimersAsync()
  expect((await result).success).toBe(false)
  // The first of the 1500 requests goes out at once, so there are 1499 waits between them.
  expect(Date.now()).toBe(1499 * 30_000)
})

const expired = { status: 401, body: { errors: { details: 'token_expired' } } }
const session = (access: Partial<RestAccess>): RestData => ({
  ...open,
  type: 'Private',
  access: { token: 'old', ...access },
})

it('renews an expired token once for all requests that met it, also for one answered late', async () => {
  // Answers by the token in the header: whatever is sent with the old one meets the expired
  // answer, at any time.
  fetchMock.mockImplementation(async (_, init) =>
    respond(new Headers(init.headers).get('Authentication-Token') === 'new' ? { body: { data: 'in' } } : expired),
  )
  const getNewToken = vi.fn<() => Promise<string>>(async () => 'new')
  const send = () => sendPrivateRequest(session({ getNewToken }), config)
  const results = await Promise.all([send(), send(), send(), send(), send()])
  // Sent after the renewal is done, but still with the old token. The remembered renewal must
  // supply the new one without asking for another.
  results.push(await send())
  expect(results.map(({ data }) => data)).toEqual(Array(6).fill('in'))
  expect(getNewToken).toHaveBeenCalledTimes(1)
})

it('tries the renewal again after one that failed', async () => {
  answerAll(expired)
  // A renewal that throws and one that returns the same token both count as failed and are
  // forgotten at once, so the next call may try again. The token differs from "old" because the
  // module still remembers the renewal of that one from the test before.
  const getNewToken = vi.fn<() => Promise<string>>().mockRejectedValueOnce(new Error('no')).mockResolvedValue('failing')
  const handleNoAccess = vi.fn<() => void>()
  const access = { token: 'failing', getNewToken, handleNoAccess }
  expect((await sendPrivateRequest(session(access), config)).code).toBe(401)
  await sendPrivateRequest(session(access), config)
  expect(getNewToken).toHaveBeenCalledTimes(2)
  // Each call sends twice, before the renewal and after it, even when the token stayed the same.
  expect(fetchMock).toHaveBeenCalledTimes(4)
  expect(handleNoAccess).not.toHaveBeenCalled() // the repeated request isn't judged again
})

it('reports lost access once for requests refused together', async () => {
  // A 401 without the detail "token_expired" starts no renewal and is taken as lost access.
  answerAll({ status: 401, body: {} })
  // While the handler runs, its token is marked as reported. The 20 ms keep the mark in place
  // until all three refusals are in; the results themselves don't wait for it.
  const handleNoAccess = vi.fn<() => Promise<void>>(() => new Promise(resolve => setTimeout(resolve, 20)))
  const send = () => sendPrivateRequest(session({ handleNoAccess }), config)
  expect((await Promise.all([send(), send(), send()])).map(({ code }) => code)).toEqual([401, 401, 401])
  expect(handleNoAccess).toHaveBeenCalledTimes(1)
})

it('shows the debug views each request without its secrets', async () => {
  const records: unknown[] = []
  appDebug[DebugSection.ApiRequests] = record => records.push(record)
  // Every secret in this test begins with the same word, so one search at the end covers session,
  // captcha, password, code and answer.
  answerAll({ body: { data: { token: 'SECRET-answer', id: '1' } } })
  const restData: RestData = {
    ...open,
    type: 'PrivateAnonRl',
    access: { token: 'SECRET-session', anonRlToken: 'SECRET-rate' },
  }
  const data = { username: 'anna', password: 'SECRET-password', code: 'SECRET-code' }
  await sendPrivateRequest(restData, { ...config, method: HttpMethod.POST, data })
  // Hiding secrets from the record must not alter the request, which still has to carry the real
  // tokens.
  expect(header(0, 'Authentication-Token')).toBe('SECRET-session')
  expect(header(0, 'Anon-Rl-Token')).toBe('SECRET-rate')
  expect(records).toMatchObject([
    { success: true, code: 200, data: { id: '1' }, config: { params: { locale: 'de' }, data: { username: 'anna' } } },
  ])
  // Searches the whole record, headers included, which the comparison above leaves out.
  expect(JSON.stringify(records)).not.toContain('SECRET')
})
