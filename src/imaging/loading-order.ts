/** Images so near to one that somebody looks at are worth more than any others in memory. */
const NEAR = 12

/**
 * Which image of a stack to load next: the one nearest to those that somebody looks at, the following ones first. Null
 * when there is none left, or room only for near ones.
 */
export function findNextImage(
  count: number,
  watched: readonly number[],
  isDone: (index: number) => boolean,
  hasRoom: boolean,
): number | null {
  const farthest = hasRoom ? count : NEAR
  for (let distance = 0; distance <= farthest; distance++) {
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
    const away = Math.min(...watched.map(place => Math.abs(place - index)))
    if (away <= distance || !isThere(index)) continue
    farthest = index
    distance = away
  }
  return farthest
}
