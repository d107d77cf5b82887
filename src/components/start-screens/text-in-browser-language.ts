/** The entry in the browser's language; English when there is none. */
export function textInBrowserLanguage<T>(texts: { en: T } & Record<string, T>): T {
  const [code] = navigator.language.toLowerCase().split('-')
  return Object.hasOwn(texts, code) ? texts[code] : texts.en
}
