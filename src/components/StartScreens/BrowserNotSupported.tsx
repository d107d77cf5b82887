/*
 * Tells the user that the browser is not supported, and leaves it to the caller what continuing
 * does.
 */
import { Button } from '../UI/Button/Button'
import { StartMessage } from './StartMessage'
import { textInBrowserLanguage } from './text-in-browser-language'
import { UNSUPPORTED_BROWSER } from './texts'

export function BrowserNotSupported({ onContinue }: { onContinue: () => void }) {
  // One call gives both texts, so message and button share a language.
  const { text, button } = textInBrowserLanguage(UNSUPPORTED_BROWSER)
  return (
    <StartMessage icon="exclamationMark" text={text}>
      <Button onClick={onContinue}>{button}</Button>
    </StartMessage>
  )
}
