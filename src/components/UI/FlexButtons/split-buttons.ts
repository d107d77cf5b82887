/** Where not all have room, the last place is that of the menu. */
export function splitButtons<T>(items: readonly T[], places: number): { shown: readonly T[]; hidden: readonly T[] } {
  const count = places >= items.length ? items.length : places - 1
  return { shown: items.slice(0, count), hidden: items.slice(count) }
}
