import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { textInBrowserLanguage } from './text-in-browser-language'
import { DUPLICATED_INSTANCE } from './texts'

/** Another instance of the app is connected under this device's id. */
export function DeviceBusyModal({ onReload }: { onReload: () => void }) {
  const { title, text } = textInBrowserLanguage(DUPLICATED_INSTANCE)
  const reload = () => {
    onReload()
    location.reload()
  }
  return (
    <ConfirmModal warning nonClickableOverlay hideCancelButton title={title} description={text} onConfirm={reload} />
  )
}
