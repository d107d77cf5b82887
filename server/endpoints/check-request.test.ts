/*
 * Feeds hand-written requests to checkRequest and compares the problems it lists, with no server
 * running. A table of cases goes through one shared test, where a row names just what differs from
 * a plain GET with JSON headers and a locale. The last test looks at which endpoint was picked and
 * what its placeholder caught. Paths are matched against the real table of requests, so a change
 * there can fail a row here.
 */
import { expect, it } from 'vitest'
import { checkRequest, type WireRequest } from './check-request'

const json = { 'Content-Type': 'application/json' }
const signedIn = { ...json, 'Authentication-Token': 'token' }
const query = { locale: 'de' }
const device = { device_id: 'd', name: 'Chrome', kind: 1, os: 3, browserName: 1 }
const login = { username: 'anna', password: 'geheim', locale: 'de', device }
const rated = { ...json, 'Anon-Rl-Token': 'rate' }
/**
 * The schema has to let a profile field it doesn't know pass, here jobTitleOfTheFuture, while an
 * unknown member next to business_user is reported.
 */
const fields = { name: { value: 'A', private: 'false' }, jobTitleOfTheFuture: { value: 1 } }
const registration = { business_user: fields, communication_with_consent: true, uuid: null }

/**
 * The patterns stand in the order in which checkRequest finds the problems: headers, locale, the
 * rest of the query, then the body. An empty list means the request must pass.
 */
const cases: [what: string, request: Partial<WireRequest> & { path: string }, problems: RegExp[]][] = [
  ['a sound login', { method: 'POST', path: '/api/login', headers: rated, body: login }, []],
  ['an absolute address', { path: 'https://x.example/api/devices', headers: signedIn }, []],
  ['no rate-limit token', { method: 'POST', path: '/api/login', body: login }, [/^header Anon-Rl-Token/]],
  [
    'a login without device',
    { method: 'POST', path: '/api/login', headers: rated, body: { ...login, device: 1 } },
    [/^body\.device/],
  ],
  ['no locale', { path: '/api/economy_sectors', query: {} }, [/^query\.locale/]],
  ['no content type', { path: '/api/economy_sectors', headers: {} }, [/^header Content-Type/]],
  [
    'a book of a feedback',
    { method: 'POST', path: '/api/feedbacks', headers: signedIn, body: { feedback: { remark: 'x'.repeat(20_000) } } },
    [/^body\.feedback: is too long/],
  ],
  ['an unknown path', { path: '/api/economy_sector' }, [/no such call/]],
  ['another method', { method: 'PUT', path: '/api/economy_sectors' }, [/no such call/]],
  ['a body where none belongs', { path: '/api/economy_sectors', body: {} }, [/^body/]],
  ['a query where none belongs', { path: '/api/economy_sectors', query: { ...query, x: '1' } }, [/^query\.x/]],
  [
    'a language nobody speaks',
    { method: 'POST', path: '/api/xx/sessions/refresh_token', body: { token: 't' } },
    [/^path\.locale/],
  ],
  ['a code without address', { method: 'POST', path: '/api/registered_accounts/confirm' }, []],
  [
    'a numeric page',
    {
      path: '/api/companies/company_users',
      headers: signedIn,
      query: { ...query, query: '', limit: 'x', offset: '0' },
    },
    [/^query\.limit/],
  ],
  ['unknown profile fields', { method: 'POST', path: '/api/business_users', headers: rated, body: registration }, []],
  [
    'an unknown member beside them',
    { method: 'POST', path: '/api/business_users', headers: rated, body: { ...registration, verified: true } },
    [/verified/],
  ],
  [
    'a device removed without naming it',
    { method: 'DELETE', path: '/api/devices', headers: signedIn },
    [/from_device_id/, /device_id/],
  ],
]

it.each(cases)('%s', (_, request, problems) => {
  // The spread replaces whole members: a row with its own query loses the default locale unless it
  // repeats it.
  const checked = checkRequest({ method: 'GET', headers: json, query, ...request })
  // Comparing the count makes a row fail on an additional problem, even when the expected ones are
  // there.
  expect(checked.problems).toHaveLength(problems.length)
  problems.forEach((pattern, i) => expect(checked.problems[i]).toMatch(pattern))
})

it('a fixed path wins over a placeholder, and placeholders are decoded', () => {
  const get = (path: string) => checkRequest({ method: 'GET', path, headers: signedIn, query })
  expect(get('/api/guest_accounts/logout').endpoint?.key).toBe('GET guest_accounts/logout')
  // The path is split before it is decoded, so "%2F" becomes a slash inside the second segment
  // instead of starting a third. Two segments fit guest_accounts/:id.
  expect(get('/api/guest_accounts/..%2Flogin')).toMatchObject({
    endpoint: { key: 'GET guest_accounts/:id' },
    params: { id: '../login' },
  })
})
