/*
 * Checks the search of the directory on a test server, and that a deleted account does not return
 * with a restart.
 */
import { expect, it, onTestFinished } from 'vitest'
import { validateUserId } from 'src/core/accounts/user-id'
import { startTestServer } from './test-client'

it('the directory can be searched; whoever was deleted stays away', async () => {
  const server = await startTestServer({ directoryAccounts: true })
  // Registered before the first expectation, so the server stops even if one fails.
  onTestFinished(() => server.stop())
  const search = async (query: string, token: string) => {
    const page = { limit: '100', offset: '0', place: 'dashboard_user', query }
    const { data, total } = (await server.call('GET search', { token, query: page })).body
    // `ids` holds one page of at most 100 rows, `total` the count that the server reports.
    return { ids: data.map((row: { quorl_id: string }) => row.quorl_id), total }
  }
  const token = await server.getToken('anna')
  const everybody = await search('', token)
  expect(everybody.total).toBeGreaterThan(30)
  expect(everybody.ids.every(validateUserId)).toBe(true)
  const { ids } = await search('cardiologist marienau', token)
  expect(ids).toHaveLength(2)

  await server.control('POST delete-account', { account: ids[0] })
  await server.restart()
  // Exactly one fewer: the restart neither brought the account back nor lost another.
  expect((await search('', await server.getToken('anna'))).total).toBe(everybody.total - 1)
})
