/*
 * Checks that opening the failure counter on rows with plain names turns them into hashed ones
 * without losing or doubling a count.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { openDatabase } from './database'
import { LoginFailures } from './login-failures'

it('who was locked while names were still kept as they are stays locked; their names go', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorl-failures-'))
  const db = openDatabase(folder)
  onTestFinished(() => {
    db.close()
    rmSync(folder, { recursive: true })
  })
  // The rows must be there before the first LoginFailures is made, since its constructor converts
  // them. Six is the limit, five is one short of it.
  db.exec(`INSERT INTO failures VALUES ('anna', 6), ('ben', 5)`)
  const isLocked = () => {
    const failures = new LoginFailures(db)
    return ['Anna', 'ben', 'clara'].map(name => failures.isLocked(name))
  }
  expect(isLocked()).toEqual([true, false, false])
  // Each pass makes a new LoginFailures, so this one meets rows that are already converted.
  expect(isLocked()).toEqual([true, false, false])
  // Five and one make six: the old count was carried over.
  new LoginFailures(db).add('ben')
  expect(isLocked()).toEqual([true, true, false])
  expect(JSON.stringify(db.prepare('SELECT * FROM failures').all())).not.toMatch(/anna|ben/)
})
