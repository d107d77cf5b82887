/*
 * Shows a start message whose texts are picked by the browser's language, with one button that
 * reloads the page to try the start again.
 */
import { Button } from '../UI/Button/Button'
import { StartMessage } from './StartMessage'
import { textInBrowserLanguage } from './text-in-browser-language'
import { DUPLICATED_INSTANCE } from './texts'

export function BrowserDuplicatedInstance() {
  const { title, text, button } = textInBrowserLanguage(DUPLICATED_INSTANCE)
  return (
    <StartMessage title={title} text={text}>
      <Button icon="refresh" label={button} onClick={() => location.reload()} />
    </StartMessage>
  )
}
