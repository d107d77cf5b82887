import { BaseStore } from 'src/core/base/base-store'

/** A browser may refuse the clipboard, and who pastes then would paste something else. */
export function copyText(text: string) {
  const copy = async () => navigator.clipboard.writeText(text)
  copy().catch(() => BaseStore.emitError({ message: 'flash.errors.not_copied' }))
}
