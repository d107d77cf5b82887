import { useEffect, useState } from 'react'
import { Button } from '../UI/Button/Button'
import { Loader } from '../UI/Loader/Loader'
import { StartMessage } from './StartMessage'
import { textInBrowserLanguage } from './text-in-browser-language'
import { UNSUPPORTED_BROWSER } from './texts'

/** A browser without something that the start needs may wait for it for ever. */
const PATIENCE_MS = 30_000

enum Start {
  Offered,
  Running,
  Failed,
}

/** Gives way to the app once `onContinue` has started it. */
export function BrowserNotSupported({ onContinue }: { onContinue: () => Promise<unknown> }) {
  const [start, setStart] = useState(Start.Offered)
  const { text, button, failure } = textInBrowserLanguage(UNSUPPORTED_BROWSER)

  useEffect(() => {
    if (start !== Start.Running) return
    const timer = setTimeout(setStart, PATIENCE_MS, Start.Failed)
    return () => clearTimeout(timer)
  }, [start])

  const run = () => {
    setStart(Start.Running)
    onContinue().catch(error => {
      console.error('Start failed:', error)
      setStart(Start.Failed)
    })
  }

  if (start === Start.Failed) return <StartMessage icon="exclamationMark" text={failure} />
  return (
    <StartMessage icon="exclamationMark" text={text}>
      <Button disabled={start === Start.Running} onClick={run}>
        <span dir="auto">{button}</span>
      </Button>
      {/* Its name is not translated yet. */}
      <span aria-hidden>{start === Start.Running && <Loader transparent />}</span>
    </StartMessage>
  )
}
