/*
 * Checks how StatusesStore shares one server request among several parties. The store gets two
 * recording functions in place of the server: sent collects requests as "+id" and cancellations as
 * "-id", while heard collects what the parties are told. The tests then subscribe, feed in
 * statuses and compare both lists, including when the connection is lost, a party leaves during
 * its own callback, or a callback throws.
 */
import { expect, it, vi } from 'vitest'
import { StatusesStore } from './statuses-store'

function createStore() {
  const sent: string[] = []
  const heard: string[] = []
  const store = new StatusesStore(
    'Statuses',
    userId => sent.push(`+${userId}`),
    userId => sent.push(`-${userId}`),
  )
  const party = (name: string) => (userId: string, status: boolean) => heard.push(`${name} ${userId} ${status}`)
  // Returns what was heard and empties the list in the same step, so each expectation sees only
  // the news since the last take.
  return { store, sent, heard, party, take: () => heard.splice(0) }
}

it('asks once for two parties and stops when the second has left', () => {
  const { store, sent, party, take } = createStore()
  const [first, second] = [party('first'), party('second')]
  store.subscribe('A', first)
  store.updateStatus('A', false)
  // The same status again is swallowed, so "first A false" is heard once. The second party,
  // joining later, gets the stored false at once without a new request.
  store.updateStatus('A', false)
  store.subscribe('A', second)
  store.updateStatus('A', true)
  store.updateStatus('B', true)
  expect(take()).toEqual(['first A false', 'second A false', 'first A true', 'second A true'])
  store.unsubscribe('A', first)
  // Parties are told apart by function identity. This new function was not subscribed, so nothing
  // is removed and no "-A" is sent.
  store.unsubscribe('A', party('never subscribed'))
  expect(sent).toEqual(['+A'])
  store.unsubscribe('A', second)
  expect(sent).toEqual(['+A', '-A'])
  store.subscribe('A', first)
  // The same callback is now listed twice, yet a single unsubscribe removes both entries and sends
  // one "-A".
  store.subscribe('A', first)
  expect(take()).toEqual([])
  store.unsubscribe('A', first)
  expect(sent).toEqual(['+A', '-A', '+A', '-A'])
})

it('tells everybody "offline" when the connection is lost, and asks again on the next registration', () => {
  const { store, sent, party, take } = createStore()
  for (const userId of ['known', 'new']) store.subscribe(userId, party('p'))
  store.updateStatus('known', true)
  take()
  store.resetAllStatuses()
  expect(take()).toEqual(['p known false', 'p new false'])
  expect(sent).toEqual(['+known', '+new'])
  store.refreshAllSubscriptions()
  expect(sent.slice(2)).toEqual(['+known', '+new'])
  // The reset stored false only for "known", which had a status before. Its false is therefore no
  // news now, while "new" still waits for a first answer and is told.
  for (const userId of ['known', 'new']) store.updateStatus(userId, false)
  expect(take()).toEqual(['p new false'])
})

it('leaves nothing behind when the last party leaves inside its callback', () => {
  const { store, party, take } = createStore()
  const leaving = (userId: string) => {
    store.unsubscribe(userId, leaving)
    store.unsubscribe(userId, late)
  }
  const late = party('late')
  store.subscribe('A', leaving)
  store.subscribe('A', late)
  store.updateStatus('A', true)
  // late was removed before its turn, so it is not called, and the status is not stored for a user
  // without parties.
  expect([store.callbacksMap.size, store.statuses.size]).toEqual([0, 0])
  // A new subscription begun meanwhile still gets its own first answer.
  const renewing = () => {
    store.unsubscribe('A', renewing)
    store.subscribe('A', late)
  }
  store.subscribe('A', renewing)
  // This status goes to renewing alone. The subscription it begins has a new list, so late hears
  // only the next update, although the value is the same.
  store.updateStatus('A', true)
  store.updateStatus('A', true)
  expect(take()).toEqual(['late A true'])
})

it('a failing party keeps nobody from the news', () => {
  const { store, party, take } = createStore()
  const failures = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  store.subscribe('A', () => {
    throw new Error('failed')
  })
  store.subscribe('A', party('other'))
  store.updateStatus('A', true)
  expect(take()).toEqual(['other A true'])
  expect(failures).toHaveBeenCalledTimes(1)
  failures.mockRestore()
})
