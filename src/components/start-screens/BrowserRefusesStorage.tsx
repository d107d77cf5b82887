/*
 * Tells the user that the browser blocks storage and offers a reload; STORAGE_REFUSED has no label
 * of its own, so the button borrows the one of DUPLICATED_INSTANCE.
 */
import { Button } from '../UI/Button/Button'
import { StartMessage } from './StartMessage'
import { textInBrowserLanguage } from './text-in-browser-language'
import { DUPLICATED_INSTANCE, STORAGE_REFUSED } from './texts'

export function BrowserRefusesStorage() {
  return (
    <StartMessage icon="exclamationMark" {...textInBrowserLanguage(STORAGE_REFUSED)}>
      <Button
        icon="refresh"
        label={textInBrowserLanguage(DUPLICATED_INSTANCE).button}
        onClick={() => location.reload()}
      />
    </StartMessage>
  )
}
