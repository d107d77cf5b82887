import { BaseStore } from 'src/core/base/base-store'
import type { TextKey } from 'src/core/language/i18n'

const NOTICE_ID = 'end-of-call'
const NOTICE_MS = 20_000

/** Why a call is over, or somebody gone from it. What was told of an earlier one must not keep this waiting. */
export function tellEndOfCall(message: TextKey, options?: { name: string }) {
  BaseStore.removeNotification(NOTICE_ID)
  BaseStore.emitWarning({ id: NOTICE_ID, message, options, flash: true, timeout: NOTICE_MS })
}
