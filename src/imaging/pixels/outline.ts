type Corner = readonly [x: number, y: number]

/** Of a closed line through these corners, in their units. */
export function measureOutline(corners: readonly Corner[]): { area: number; perimeter: number } {
  let [area, perimeter] = [0, 0]
  for (const [i, [x, y]] of corners.entries()) {
    const [nextX, nextY] = corners[(i + 1) % corners.length]
    area += (x * nextY - nextX * y) / 2
    perimeter += Math.hypot(nextX - x, nextY - y)
  }
  return { area: Math.abs(area), perimeter }
}
