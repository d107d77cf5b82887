/*
 * Checks areMeant row by row: the people something was begun for, those chosen now, and whether it
 * may go to them.
 */
import { expect, it } from 'vitest'
import { areMeant } from './meant-people'

/** "BC+D": Ben and Clara came together, Dora was added by hand. */
function choose(people: string) {
  // Without a plus, added falls back to nobody. "B+C" gives the ids B and C, of which C is added;
  // "+C" gives C alone, also added.
  const [, added = ''] = people.split('+')
  return { ids: new Set(people.replace('+', '')), added: new Set(added) }
}

it.each([
  ['the same person', 'B', 'B', true],
  ['somebody else', 'B', 'C', false],
  ['somebody who is added', 'B', 'B+C', true],
  ['a group that takes their place, though they are in it', 'B', 'BC', false],
  ['one of a group', 'BC', 'C', true],
  ['somebody who was added and is left alone', 'B', '+C', false],
  ['the same people, picked one by one', 'BC', '+CB', true],
  ['others to whom they are added', 'B', 'D+B', false],
  ['whoever is chosen, if it was begun for nobody', '', 'BC', true],
  ['nobody', 'B', '', true],
])('what was begun goes to %s: %s, then %s', (_, begunFor, now, isMeant) => {
  expect(areMeant(new Set(begunFor), choose(now))).toBe(isMeant)
})
