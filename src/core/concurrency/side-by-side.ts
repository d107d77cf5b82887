/** Begins with so many items; each of the others waits for one before it. The results stand in the order of the items. */
export function workSideBySide<T, R>(
  items: readonly T[],
  count: number,
  work: (item: T, place: number) => Promise<R> | R,
): Promise<R>[] {
  const lanes: Promise<unknown>[] = []
  return items.map((item, place) => {
    const before = lanes[place % count] ?? Promise.resolve()
    const result = before.then(() => work(item, place))
    lanes[place % count] = result.catch(() => undefined)
    return result
  })
}
