import type { Selection } from '../../stores/qido-store'

export type Choice = { selection: Selection; anchor: string | null }

type Press = {
  uid: string
  /** Adds to what is chosen, or takes away from it: a tick box, a finger, or a key held. */
  isToggle: boolean
  /** Everything from the last choice up to here. */
  isRange: boolean
}

const choose = (uids: readonly string[]): Selection => Object.fromEntries(uids.map(uid => [uid, true]))

/** The rows from one to another as they are shown; none when one of them isn't. */
export function getRange(shown: readonly string[], from: string, to: string): string[] {
  const [start, end] = [shown.indexOf(from), shown.indexOf(to)].sort((a, b) => a - b)
  return start < 0 ? [] : shown.slice(start, end + 1)
}

export function pressRow({ selection, anchor }: Choice, shown: readonly string[], press: Press): Choice {
  const { uid, isToggle, isRange } = press
  const range = isRange && anchor && anchor !== uid ? getRange(shown, anchor, uid) : []
  if (range.length) return { selection: choose(range), anchor }
  return { selection: isToggle ? { ...selection, [uid]: !selection[uid] } : choose([uid]), anchor: uid }
}

/** Drags from one row to another. */
export const dragRows = (shown: readonly string[], from: string, to: string): Choice => ({
  selection: choose(getRange(shown, from, to)),
  anchor: to,
})

export const chooseAll = (shown: readonly string[], isChosen: boolean): Choice => ({
  selection: isChosen ? choose(shown) : {},
  anchor: null,
})
