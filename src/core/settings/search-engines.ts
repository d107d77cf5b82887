/**
 * Lists the search engines on offer and gives each its picture and start address. The record is
 * keyed by the enum, so a new engine doesn't compile until it has an entry, and a lookup by a
 * SearchEngine value always finds one.
 */
export enum SearchEngine {
  DuckDuckGo = 'DuckDuckGo',
  Qwant = 'Qwant',
  Brave = 'Brave',
  Google = 'Google',
  Bing = 'Bing',
  Yandex = 'Yandex',
  MetaGer = 'MetaGer',
}

/** `icon`: the address of a picture that the app ships. */
export const SEARCH_ENGINES: Readonly<Record<SearchEngine, { icon: string; url: string }>> = {
  [SearchEngine.DuckDuckGo]: { icon: '/search-engines/duckduckgo.svg', url: 'https://duckduckgo.com/' },
  [SearchEngine.Qwant]: { icon: '/search-engines/qwant.svg', url: 'https://www.qwant.com/' },
  [SearchEngine.Brave]: { icon: '/search-engines/brave.svg', url: 'https://search.brave.com/' },
  [SearchEngine.Google]: { icon: '/search-engines/google.svg', url: 'https://www.google.com/' },
  [SearchEngine.Bing]: { icon: '/search-engines/bing.svg', url: 'https://www.bing.com/' },
  [SearchEngine.Yandex]: { icon: '/search-engines/yandex.svg', url: 'https://yandex.com/' },
  [SearchEngine.MetaGer]: { icon: '/search-engines/metager.svg', url: 'https://metager.org/' },
}
