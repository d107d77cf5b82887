/*
 * Asks a test server for accounts, with the clinic's token throughout, and compares names, order
 * and totals. The server is started once and shared, as the tests only read from it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { SearchedUser } from 'src/core/records/remote-records'
import { startTestServer, type TestServer } from './test-client'

let server: TestServer
let token: string
beforeAll(async () => {
  server = await startTestServer({ directoryAccounts: true })
  token = await server.getToken('clinic')
})
afterAll(() => server.stop())

const ask = async (path: string, query: Record<string, string>) => {
  // The query is spread last, so a test can replace the limit and offset given here.
  const { data, total } = (await server.call(`GET ${path}`, { token, query: { limit: '30', offset: '0', ...query } }))
    .body
  return { names: (data as SearchedUser[]).map(({ name }) => name), total: total as number }
}
const search = (query: Record<string, string>) => ask('search', { place: 'dashboard_user', query: '', ...query })

// Words may come in any order and case, but must begin a word: "allweg" doesn't find Hallweg.
// Single fields such as name must match whole, so "Ebn" finds nobody.
it.each<[Record<string, string>, string[]]>([
  [{ query: 'HALL ines' }, ['Hallweg']],
  [{ query: 'mari cardio' }, ['Cardiology', 'Hallweg', 'Rehm']],
  [{ query: 'allweg' }, []],
  [{ query: 'mari', account_type: 'company' }, ['Marienau Hospital']],
  [{ query: 'mari', account_type: 'department' }, ['Cardiology', 'Emergency Unit', 'Orthopaedics']],
  [{ query: 'mari', place: 'assign_company' }, ['Marienau Hospital']],
  [{ query: 'mari cardio', place: 'assign_admin', sort_order: 'desc' }, ['Rehm', 'Hallweg']],
  [{ country: 'AT', region: '9', city: ' wien' }, ['Adler', 'Donauufer Dental Practice', 'Ebner', 'Frey']],
  [{ first_name: 'ulrike', postal_code: '1020', street: 'Brückengasse 7' }, ['Ebner']],
  [{ name: 'Ebner', spoken_languages: 'DE,EN' }, ['Ebner']],
  [{ name: 'Ebner', spoken_languages: 'FR' }, []],
  [{ name: 'Ebn' }, []],
])('%j finds %j', async (query, names) => {
  expect(await search(query)).toEqual({ names, total: names.length })
})

it('pages hold everybody once, in order', async () => {
  // The four pages below reach 80 accounts, so the comparison holds only while the directory has
  // no more than that.
  const all = await search({ limit: '100' })
  const pages = await Promise.all([0, 20, 40, 60].map(offset => search({ limit: '20', offset: String(offset) })))
  expect(pages.flatMap(({ names }) => names)).toEqual(all.names)
  expect(new Set(pages.map(({ total }) => total))).toEqual(new Set([all.names.length]))
})

it('a company finds its own people, by department too', async () => {
  const id = server.idOf('clinic')
  const people = (query: object) =>
    ask('companies/company_users', { id, query: '', account_type: 'business', ...query })
  // Departments count as "business" too, hence Radiology among the people.
  expect((await people({})).names).toEqual(['Brandt', 'Radiology', 'Winter'])
  // Radiology itself drops out here: the filter asks for the department an account belongs to.
  expect((await people({ departments: server.idOf('radiology') })).names).toEqual(['Winter'])
})
