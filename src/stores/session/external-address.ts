import { isOpenableUrl } from 'src/core/addresses/external-url'

const EMAIL = /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/

/**
 * What a link text opens: a mail address becomes a mail link, and only harmless kinds of address pass. A complete
 * address is none of a mailbox, though one of a map may look like it: "https://maps.example/@48.1,11.5".
 */
export function addressToOpen(text: string): string | null {
  const isMail = /^mailto:/i.test(text) || (EMAIL.test(text) && !URL.canParse(text))
  const href = isMail && !text.startsWith('mailto:') ? `mailto:${text.replace(/^mailto:/i, '')}` : text
  return isOpenableUrl(href) ? href : null
}
