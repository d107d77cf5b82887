import { isOpenableUrl } from 'src/core/external-url'

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

/** What a link text opens: a mail address becomes a mail link, and only harmless kinds of address pass. */
export function addressToOpen(text: string): { href: string; isMail: boolean } | null {
  const isMail = text.toLowerCase().startsWith('mailto:') || EMAIL.test(text)
  const href = isMail && !text.startsWith('mailto:') ? `mailto:${text.replace(/^mailto:/i, '')}` : text
  return isOpenableUrl(href) ? { href, isMail } : null
}
