import type { ShortContact } from 'src/storage/records'

/** Takes a user into the pick or out of it. The last one gives way where the pick is full; no user empties it. */
export function pickUser(
  picked: readonly ShortContact[],
  user: ShortContact | undefined,
  maxAmount: number,
): readonly ShortContact[] {
  if (!user) return []
  if (user.deleted) return picked
  if (picked.some(({ id }) => id === user.id)) return picked.filter(({ id }) => id !== user.id)
  return [...picked.slice(0, maxAmount - 1), user]
}
