/*
 * Checks that a failed write is told to people and logged while the database is in use, but not
 * once it was destroyed, and that the caller gets the error either way.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { BaseSQL } from './base-sql'

const fail = () => Promise.reject(new Error('The database is closed'))
const end = async () => undefined
const told = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
const logged = vi.spyOn(console, 'error').mockReturnValue()
beforeEach(() => vi.clearAllMocks())

it.each([
  ['people read', false],
  ['nobody reads after signing out', true],
])('that something could not be written, %s', async (_, isOver) => {
  const db = new BaseSQL({ name: 'main', runSet: fail, query: fail, close: end, delete: end })
  if (isOver) await db.destroy(false)
  await expect(db.executeStatement('late', { statement: 'DELETE FROM Chat' })).rejects.toThrow('closed')
  // Both spies are reduced to whether they were called at all.
  expect([told, logged].map(({ mock }) => mock.calls.length > 0)).toEqual([!isOver, !isOver])
})
