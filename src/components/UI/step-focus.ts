import type { KeyboardEvent } from 'react'
import { getReadingDirection } from 'src/core/language/reading-direction'

/** Where a key leads among so many things in a row; null when it is none of theirs. */
function findStep(key: string, index: number, count: number): number | null {
  const onward = getReadingDirection()
  const steps: Record<string, number> = { Home: -index, End: count - 1 - index, ArrowRight: onward, ArrowLeft: -onward }
  return Object.hasOwn(steps, key) ? (index + steps[key] + count) % count : null
}

/** Arrow keys lead along a row, and from its end to its beginning; Tab then leaves the row as a whole. */
export function stepFocus(event: KeyboardEvent<HTMLElement>, selector: string, row: Element = event.currentTarget) {
  const things = [...row.querySelectorAll<HTMLElement>(selector)]
  const index = things.findIndex(thing => thing.contains(event.target as Node))
  const next = index < 0 ? null : findStep(event.key, index, things.length)
  if (next === null) return
  event.preventDefault()
  things[next].focus()
}
