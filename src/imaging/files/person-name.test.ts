/*
 * Checks the spoken form of a raw name and its form for lists side by side.
 */
import { expect, test } from 'vitest'
import { formatDicomPersonName, listDicomPersonName } from './person-name'

// Parts go family, given, middle, prefix, suffix. "=" parts the scripts, and the first that says
// anything wins: "=山田^太郎" falls through to the second.
test.each([
  ['Doe^John^Q^Dr^Jr', 'Dr John Q Doe, Jr', 'Doe, John'],
  ['Doe^John', 'John Doe', 'Doe, John'],
  ['Doe^^^^Jr', 'Doe, Jr', 'Doe'],
  ['^John', 'John', 'John'],
  ['ANONYMOUS', 'ANONYMOUS', 'ANONYMOUS'],
  ['DOE ^JOHN ^', 'JOHN DOE', 'DOE, JOHN'],
  ['Yamada^Tarou=山田^太郎=やまだ^たろう', 'Tarou Yamada', 'Yamada, Tarou'],
  ['=山田^太郎', '太郎 山田', '山田, 太郎'],
  ['^^=^', '', ''],
  ['', '', ''],
])('%s', (value, name, entry) => {
  expect([formatDicomPersonName(value), listDicomPersonName(value)]).toEqual([name, entry])
})
