import type { DOMPurify } from 'dompurify'
import { useEffect, useState } from 'react'

let cleaner: DOMPurify | null = null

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

async function loadCleaner() {
  cleaner = (await import('dompurify')).default
}

/** The harmless part of a markup; empty while the cleaner loads, which happens once. */
export function useSafeHtml(markup: string): string {
  const [, setLoaded] = useState(cleaner !== null)
  const missing = markup !== '' && !cleaner
  useEffect(() => {
    if (!missing) return
    let shown = true
    loadCleaner().then(
      () => shown && setLoaded(true),
      error => console.error('The markup cleaner did not load', error),
    )
    return () => {
      shown = false
    }
  }, [missing])
  return cleaner && markup ? cleaner.sanitize(markup, { ALLOWED_TAGS: TAGS, ALLOWED_ATTR: ATTRIBUTES }) : ''
}
