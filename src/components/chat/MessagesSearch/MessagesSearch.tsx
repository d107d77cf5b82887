/*
 * Keeps two values in the chat store: the text in the input, which changes with typing, and the
 * phrase to search for, which follows after a pause. The component shows no results itself; it
 * only hands the phrase over. On the web the input is disabled, and a tooltip around it carries
 * the explanation.
 */
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { Environment } from 'src/core/environment/environment'
import search from '../../contacts/AdvancedSearch/SearchFilters/SearchFilters.module.css'
import { useSession } from '../../contexts'
import { classNames } from '../../UI/class-names'
import { IconButton } from '../../UI/IconButton/IconButton'
import { Tooltip } from '../../UI/Tooltip/Tooltip'
import { useTranslation } from '../../UI/use-translation'

const SEARCH_DELAY_MS = 1000

/** Searches the open chat, once the typing has paused. A browser keeps no index of messages. */
export const MessagesSearch = observer(function MessagesSearch() {
  const t = useTranslation()
  const { oSearchInputText, oSearchPhrase, setSearchInputText, setSearchPhrase } = useSession().chatStore
  useEffect(() => {
    // Once the timer has copied the text, both are equal and the effect rests. The same holds for
    // typing back to the phrase already set.
    if (oSearchInputText === oSearchPhrase) return
    // With "a" typed at 0 ms and "ab" at 300 ms, the first timer is cleared and "ab" is handed
    // over at 1300 ms. Emptying the input takes the same way and waits as long.
    const timer = setTimeout(setSearchPhrase, SEARCH_DELAY_MS, oSearchInputText)
    return () => clearTimeout(timer)
  }, [oSearchInputText, oSearchPhrase, setSearchPhrase])

  const placeholder = t('content.descriptions.search_chat')
  const obstacle = Environment.isWeb ? t('content.descriptions.search_in_app') : undefined
  const box = (
    <div className={classNames(search.box, search.noVerticalMargin, oSearchInputText && search.active)}>
      <input
        type="text"
        value={oSearchInputText}
        disabled={Boolean(obstacle)}
        placeholder={placeholder}
        aria-label={placeholder}
        aria-description={obstacle}
        autoComplete="off"
        spellCheck={false}
        enterKeyHint="search"
        className={search.phrase}
        onChange={event => setSearchInputText(event.target.value)}
      />
      {oSearchInputText && (
        <IconButton
          icon="times"
          faint
          tooltipText={t('content.labels.reset_input')}
          onClick={() => setSearchInputText('')}
        />
      )}
    </div>
  )
  return (
    <Tooltip text={obstacle} className={search.explained}>
      {box}
    </Tooltip>
  )
})
