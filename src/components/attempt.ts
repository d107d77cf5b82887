import { BaseStore } from 'src/core/base/base-store'
import { describeException } from 'src/core/failures/describe-exception'

/** A click whose work may fail after its button has gone: the window then says so. */
export const attempt = (action: () => unknown) => () => {
  const run = async () => action()
  run().catch(error => BaseStore.emitError(describeException(error)))
}
