import { type ApiResult, describeFailure } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base/base-store'

/** Tells the user why a request failed; nothing when it didn't. */
export function reportFailure(result: ApiResult) {
  for (const error of describeFailure(result)) BaseStore.emitError(error)
}
