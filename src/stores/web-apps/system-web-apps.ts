import { SITES } from 'src/core/environment/build-config'
import { TABRIX_PAGE, TABRIX_TAB_ID } from 'src/core/study-search/messages'
import { completeWebAddress } from 'src/core/addresses/web-address'
import type { Bookmark } from '../settings/user-settings'

/** What the app itself offers beside the bookmarks. */
export const SYSTEM_WEB_APPS: readonly Bookmark[] = (
  [
    { id: 'whiteboard', name: 'Whiteboard', url: SITES.whiteboard, system: true },
    { id: TABRIX_TAB_ID, name: 'Tabrix', url: TABRIX_PAGE, system: true },
  ] as const
).filter(({ url }) => url)

/** Where a stored bookmark leads now; null for one that is no longer offered or is no web page. */
export function checkBookmark(bookmark: Bookmark): Bookmark | null {
  if (bookmark.system) return SYSTEM_WEB_APPS.find(({ id }) => id === bookmark.id) ?? null
  const url = typeof bookmark.url === 'string' && completeWebAddress(bookmark.url)
  return url ? { ...bookmark, url } : null
}
