/*
 * Checks that `chooseFolders` gets round to all folders within a few starts.
 */
import { expect, it } from 'vitest'
import { chooseFolders } from './stray-files'

it('each start looks at the newest folders and at the next few of the others, in turn', () => {
  const names = Array.from({ length: 50 }, (_, day) => `2030-${String(day + 100)}`)
  const seen = new Set<string>()
  let last = ''
  for (let start = 0; start < 3; start++) {
    const chosen = chooseFolders(names.toReversed(), last)
    // The 2 newest and 20 of the 48 others; three turns of 20 cover those 48.
    expect(chosen).toHaveLength(22)
    expect(chosen.slice(0, 2)).toEqual(names.slice(-2))
    for (const name of chosen) seen.add(name)
    last = chosen.at(-1)!
  }
  expect(seen.size).toBe(50)
})
