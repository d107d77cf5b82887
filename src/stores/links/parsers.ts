/** Fetched for a link that says something. */
export { UrlAuthParserStore } from './url-auth-parser-store'
export { UrlComParserStore } from './url-com-parser-store'
