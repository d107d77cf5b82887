/*
 * Writes a row into a real table and reads it back, to show that insertRow goes by column names
 * and not by position.
 */
import { expect, it } from 'vitest'
import { Connections } from '../connections'
import { TEST_ENGINES } from '../engine/test-engines'
import { insertRow } from './columns'

it('a row finds its columns in whatever order they are', async () => {
  const engine = await TEST_ENGINES[0].start()
  // The table has height first, the row below has width first; without names the two numbers would
  // change places.
  const upgrade = [{ toVersion: 1, statements: ['CREATE TABLE Box (height INTEGER, width INTEGER)'] }]
  const db = await new Connections(engine.sqlite).open({ database: 'boxes', upgrade })
  await db.runSet([insertRow('Box', { width: 1, height: 2 })], true)
  const { values } = await db.query({ statement: 'SELECT height, width FROM Box', values: [] })
  expect(values).toEqual([{ height: 2, width: 1 }])
  await db.delete()
  await engine.end()
})
