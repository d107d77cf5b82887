/** Who is chosen now, by account or mail address; oneself for a note. */
export type Choice = {
  ids: ReadonlySet<string>
  /** Added one by one to whoever was there; all others came at once, in the place of somebody. */
  added: ReadonlySet<string>
}

/**
 * Whether what was begun for some people may go to those who are chosen now. Who is added to them by hand is meant; a
 * group that comes in their place inherits nothing, even where they are in it. What was begun for nobody is for anybody.
 */
export function areMeant(begunFor: ReadonlySet<string>, { ids, added }: Choice): boolean {
  if (!begunFor.size || !ids.size) return true
  const chosen = [...ids]
  return chosen.some(id => begunFor.has(id)) && chosen.every(id => begunFor.has(id) || added.has(id))
}
