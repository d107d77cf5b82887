import { parseHtml } from './draft-html'
import type { LinkPreviewData } from './tiles/link-tile'

const MAX_TITLE = 300
const MAX_DESCRIPTION = 600

/** The charset that the server or the page names; what neither knows is today's usual one. */
function decode(bytes: ArrayBuffer, type: string): string {
  const head = new TextDecoder('latin1').decode(bytes.slice(0, 1024))
  const charset = /charset=["']?([\w-]+)/i.exec(type)?.[1] ?? /<meta[^>]+charset=["']?([\w-]+)/i.exec(head)?.[1]
  try {
    return new TextDecoder(charset).decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}

const tidy = (text: string | null | undefined, limit: number) =>
  text?.replace(/\s+/g, ' ').trim().slice(0, limit) || undefined

/** Whatever else a page is made of could take long to parse, and tells nothing. */
const OTHER_TAGS = /<\/?(?!(html|head|meta|link|title|script|style)\b)[a-z][^\s/>]*>?/gi

/** What a page says of itself; null for one without a title. Its pictures are still addresses. */
export function readPageFacts(bytes: ArrayBuffer, type: string, url: string): Omit<LinkPreviewData, 'url'> | null {
  const page = parseHtml(decode(bytes, type).replace(OTHER_TAGS, '')).ownerDocument
  const read = (...names: string[]) =>
    names
      .map(name => page.querySelector(`meta[property="${name}"], meta[name="${name}"]`)?.getAttribute('content'))
      .find(content => content?.trim())
  const locate = (address: string | null | undefined) => {
    if (!address || !URL.canParse(address, url)) return undefined
    const { href, protocol } = new URL(address, url)
    return /^https?:$/.test(protocol) ? href : undefined
  }
  const title = tidy(read('og:title', 'twitter:title') ?? page.title, MAX_TITLE)
  if (!title) return null
  return {
    title,
    siteName: tidy(read('og:site_name'), MAX_TITLE),
    description: tidy(read('og:description', 'description', 'twitter:description'), MAX_DESCRIPTION),
    favicon: locate(page.querySelector('link[rel~="icon" i]')?.getAttribute('href')),
    image: locate(read('og:image', 'twitter:image')),
  }
}
