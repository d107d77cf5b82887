import { detectLanguage } from 'src/core/languages'
import { Button } from '../UI/Button/Button'
import { StartMessage } from './StartMessage'
import { UNSUPPORTED_BROWSER } from './texts'

export function BrowserNotSupported({ onContinue }: { onContinue: () => void }) {
  const { text, button } = UNSUPPORTED_BROWSER[detectLanguage(navigator.language.toLowerCase().split('-')[0])]
  return (
    <StartMessage icon="exclamationMark" text={text}>
      <Button onClick={onContinue}>{button}</Button>
    </StartMessage>
  )
}
