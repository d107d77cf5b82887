/** The tag that a typed text makes; empty when nothing is left of it or the tag is there already. */
export function cleanTag(text: string, tags: readonly string[]): string {
  const tag = text.trim().replace(/,+/g, ',').replace(/^,|,$/g, '').trim()
  const known = tags.some(other => other.toLowerCase() === tag.toLowerCase())
  return known ? '' : tag
}

/** How many characters the next tag may have. The comma before it isn't counted. */
export const getTagRoom = (tags: readonly string[], limit: number): number =>
  limit ? Math.max(0, limit - tags.join(',').length) : Infinity
