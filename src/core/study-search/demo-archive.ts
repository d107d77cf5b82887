const env: Record<string, string | undefined> = import.meta.env ?? {}

/**
 * An archive that a deployment offers to whoever has set up none, with the whole value of the `Authorization` header that
 * it wants. Whoever opens the page can read that value; it goes to this archive's own address only.
 */
export const DEMO_ARCHIVE = {
  title: env.VITE_PACS_TITLE || '',
  url: env.VITE_PACS_URL || '',
  authorization: env.VITE_PACS_AUTHORIZATION || null,
}

/** What an archive's address has configured for it; null for every other one. */
export function getFallbackAuthorization(url: string): string | null {
  const isOwn = URL.canParse(url) && URL.canParse(DEMO_ARCHIVE.url) && isSameOrigin(url, DEMO_ARCHIVE.url)
  return isOwn ? DEMO_ARCHIVE.authorization : null
}

const isSameOrigin = (one: string, other: string) => new URL(one).origin === new URL(other).origin
