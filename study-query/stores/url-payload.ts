/*
 * Takes display settings from a query string, keeping a value only if the check under its key
 * accepts it.
 */
import { Language } from 'src/core/language/languages'

const ACCEPTED = {
  locale: (text: string): text is Language => Object.values<string>(Language).includes(text),
  theme: (text: string): text is 'Dark' | 'Light' => text === 'Dark' || text === 'Light',
  // In an address the # must be encoded: "%231a2b3c" passes, "#fff" is too short.
  primaryColor: (text: string): text is string => /^#[\da-f]{6}$/i.test(text),
}

export type UrlPayload = { locale?: Language; theme?: 'Dark' | 'Light'; primaryColor?: string }

/** What the page's address asks for; anything else in it is left out. */
export function parseUrlPayload(query = location.search): UrlPayload {
  const parameters = new URLSearchParams(query)
  const entries = Object.entries(ACCEPTED).map(([key, isAccepted]) => {
    const text = parameters.get(key)
    // A refused value leaves its key out altogether, rather than undefined.
    return text !== null && isAccepted(text) ? { [key]: text } : {}
  })
  return Object.assign({}, ...entries)
}
