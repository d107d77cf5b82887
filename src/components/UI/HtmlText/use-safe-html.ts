import { createPartHook } from '../part'

export const useHtmlCleaner = createPartHook(async () => (await import('dompurify')).default)

const TAGS = [
  'a',
  'b',
  'br',
  'code',
  'div',
  'em',
  'h2',
  'h3',
  'hr',
  'i',
  'img',
  'li',
  'ol',
  'p',
  'span',
  'strong',
  'u',
  'ul',
]
const ATTRIBUTES = ['alt', 'class', 'dir', 'href', 'lang', 'src', 'title']

/** The harmless part of a markup; empty until DOMPurify is there, of which the notice tells. */
export function useSafeHtml(markup: string) {
  const { part: cleaner, notice } = useHtmlCleaner(markup !== '')
  const rules = { ALLOWED_TAGS: TAGS, ALLOWED_ATTR: ATTRIBUTES }
  return { markup: cleaner && markup ? cleaner.sanitize(markup, rules) : '', notice }
}
