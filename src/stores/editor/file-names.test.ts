/*
 * Checks that `getOwnNames` numbers a taken name before its first dot, skips numbers in use, tells
 * `scan` from `Scan`, and drops U+202E but keeps U+200F.
 */
import { expect, test } from 'vitest'
import { getOwnNames } from './file-names'

test.each([
  [['a.txt'], ['a.txt', 'a.txt'], ['a (1).txt', 'a (2).txt']],
  [['report.final.pdf'], ['report.final.pdf'], ['report (1).final.pdf']],
  [
    ['scan', 'scan (1)'],
    ['scan', 'Scan'],
    ['scan (2)', 'Scan'],
  ],
  [[], ['photo\u202Egpj.exe', '\u200Fתמונה.png'], ['photogpj.exe', '\u200Fתמונה.png']],
])('beside %j, %j are called %j', (taken, names, expected) => {
  expect(getOwnNames(taken, names)).toEqual(expected)
})
