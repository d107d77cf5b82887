type Slots = { kept: readonly string[]; waiting: ReadonlyMap<number, string> }

/** Puts typed ids into their slots. One that another slot holds waits until that slot holds something else. */
export function settleForwardIds(kept: readonly string[], typed: ReadonlyMap<number, string>): Slots {
  for (const [slot, id] of typed) {
    if (id && kept.some((other, index) => other === id && index !== slot)) continue
    const rest = new Map(typed)
    rest.delete(slot)
    return settleForwardIds(kept.with(slot, id), rest) // what this slot held before may be what another one waits for
  }
  return { kept, waiting: typed }
}
