/**
 * The stored segments of a file in their order. Only the whole run 0…n−1 makes a file: peers send out of order, and a
 * gap closed silently would give a damaged one.
 */
export function orderSegments(names: string[]): string[] {
  const stored = new Set(names)
  if (!stored.size) throw new Error('No segments')
  return names.map((_, number) => {
    const name = String(number)
    if (!stored.has(name)) throw new Error(`Segment ${name} is missing`)
    return name
  })
}
