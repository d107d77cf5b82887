/** Images so near to one that somebody looks at are worth more than any others in memory. */
const NEAR = 12

const getDistance = (watched: readonly number[], index: number) =>
  Math.min(...watched.map(place => Math.abs(place - index)))

/**
 * Which image of a stack to prefetch next: the one nearest to those that somebody looks at, the following ones first.
 * Null when there is none left within `reach`.
 */
export function findNextImage(
  count: number,
  watched: readonly number[],
  isDone: (index: number) => boolean,
  reach = count,
): number | null {
  for (let distance = 0; distance <= reach; distance++) {
    for (const place of watched) {
      for (const index of [place + distance, place - distance]) {
        if (index >= 0 && index < count && !isDone(index)) return index
      }
    }
  }
  return null
}

/** The image farthest from those that somebody looks at; null when all that are left are near ones. */
export function findFarthestImage(
  count: number,
  watched: readonly number[],
  isThere: (index: number) => boolean,
): number | null {
  let farthest: number | null = null
  let distance = NEAR
  for (let index = 0; index < count; index++) {
    const away = getDistance(watched, index)
    if (away <= distance || !isThere(index)) continue
    farthest = index
    distance = away
  }
  return farthest
}

/** How far away images are worth the room of others in a full memory: those that would be the next to go are not. */
export function findReach(count: number, watched: readonly number[], isThere: (index: number) => boolean): number {
  const farthest = findFarthestImage(count, watched, isThere)
  return farthest === null ? NEAR : getDistance(watched, farthest) - 1
}
