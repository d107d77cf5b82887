/*
 * Asks before cached web data is cleared, either for a single site or for all of them, depending
 * on the type of oClearingCache.
 */
import { PanelId } from 'src/core/base/panel-id'
import type { QuestionRow } from './question'

export const WEB_APPS_QUESTIONS: readonly QuestionRow[] = [
  {
    name: 'clearWebData',
    over: PanelId.WebApps,
    ask({ navigatorsStore: { oClearingCache: asked, cancelClearCache, confirmClearCache } }, t) {
      const answers = { onCancel: cancelClearCache, onConfirm: confirmClearCache }
      // Any truthy value but a string asks about all sites, a falsy one asks nothing.
      if (typeof asked !== 'string') {
        return (
          asked && {
            title: t('content.labels.clear_all_web_cache_title'),
            description: t('content.labels.clear_all_web_cache_desc'),
            ...answers,
          }
        )
      }
      // The string has to be an absolute URL, since new URL throws on anything else.
      return {
        title: t('content.labels.clear_active_web_cache_title'),
        description: t('content.labels.clear_active_web_cache_desc', { site: new URL(asked).host }),
        ...answers,
      }
    },
  },
]
