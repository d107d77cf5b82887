/*
 * Builds small stores that point at one another and checks which members their debug tree shows,
 * in which order, and that opening all of it reveals no secret.
 */
import { computed, observable, observableRef } from 'mobx'
import { expect, it } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { getObservableState } from './observable-state'
import { isBranch, listNodes } from './tree-nodes'

class Call extends BaseStore {
  @observable accessor oStatus = 'Speaking'
  /**
   * The way back to the owner makes a circle, as between real stores.
   */
  constructor(readonly owner: Calls) {
    super('Call')
  }
}

class Calls extends BaseStore {
  readonly _root = {}
  readonly plain = 1
  readonly account = { token: 'secret', userName: 'anna' }
  readonly index = new Map([['a', 1]])
  /**
   * A map is normally left out, as `index` is; this one is shown because its name is among the
   * known collections of stores.
   */
  @observableRef accessor oCalls = new Map([['1', new Call(this)]])
  @observable accessor oToken = 'secret'
  @observableRef accessor oLogins: object = { srcAuth: { basic: 'secret' }, list: [{ password: 'secret', code: 'en' }] }
  @computed get cCount() {
    return this.oCalls.size
  }
  /**
   * Its name lacks the "o" or "c" before a capital, so the tree never reads it and the error isn't
   * thrown.
   */
  get part(): object {
    throw new Error('It has to be fetched first')
  }
}

/** Opens every node. */
function openAll(value: unknown, seen = new Set<unknown>()): string {
  if (!isBranch(value)) return String(value)
  // Circles end here, and the limit of 200 objects keeps the walk short.
  if (seen.has(value) || seen.size > 200) return ''
  seen.add(value)
  return listNodes(value)
    .map(({ name, value: item }) => `${name}=${openAll(item, seen)}`)
    .join('\n')
}

it('a store is shown with what it observes and computes, and its stores below', () => {
  const store = new Calls('Calls')
  const tree = getObservableState(store)
  // Plain fields come first, then observed members, then computed ones.
  expect(Object.keys(tree)).toEqual(['plain', 'account', '🔴oCalls', '🔴oToken', '🔴oLogins', '🟦cCount'])
  expect([tree.plain, tree['🟦cCount']]).toEqual([1, 1])
  expect(tree['🔴oCalls']).toMatchObject({ 1: { '🔴oStatus': 'Speaking' } })
})

it('shows no secret, however many nodes somebody opens', () => {
  const store = new Calls('Calls')
  const shown = openAll(getObservableState(store))
  expect(shown).toContain('userName=anna')
  expect(shown).toContain('code=en')
  expect(shown).not.toContain('secret')
  // The mask stands in the tree alone; the store keeps its value.
  expect(store.account.token).toBe('secret')
})
