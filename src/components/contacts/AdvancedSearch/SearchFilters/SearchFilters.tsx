/*
 * Draws the field for the phrase with its buttons to clear it and to open the other filters.
 * Typing goes straight to the search manager, and keys pressed in the field ask for the first
 * result to be opened or focused. The filter dialog is loaded when it is first shown, together
 * with the regions it needs.
 */
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { loadRegions } from 'src/core/places/places'
import { useSearch } from '../../../contexts'
import { classNames } from '../../../UI/class-names'
import { fetched } from '../../../UI/fetched'
import { IconButton } from '../../../UI/IconButton/IconButton'
import { Modal } from '../../../UI/Modal/Modal'
import { useTranslation } from '../../../UI/use-translation'
import styles from './SearchFilters.module.css'

/** The list of regions is large, and few people look for it. */
const FiltersModal = fetched(
  async () => {
    // Awaited before the dialog is imported, so the form does not open without its regions.
    await loadRegions()
    return (await import('../FiltersModal/FiltersModal')).FiltersModal
  },
  ({ notice }) => {
    const t = useTranslation()
    const { closeFiltersModal } = useSearch()
    // The notice stands in a dialog that can be closed, so the user can leave before the form is
    // there.
    return (
      notice && (
        <Modal label={t('content.labels.search_filters')} onClose={() => closeFiltersModal()}>
          {notice}
        </Modal>
      )
    )
  },
)

type Props = {
  /** Fills the height of a panel's head. */
  noVerticalMargin?: boolean
  /** On a line, as the fields of a form. */
  inputLike?: boolean
  /** Has the caret from the start. */
  autoFocus?: boolean
}

/** What is searched for, and the way to the other filters. */
export const SearchFilters = observer(function SearchFilters({ noVerticalMargin, inputLike, autoFocus }: Props) {
  const t = useTranslation()
  const search = useSearch()
  const { oPhrase, oUserFilters, oShowFiltersModal, setPhrase, openFiltersModal } = search
  const { oPhraseRequests, takeFirst } = search
  const input = useRef<HTMLInputElement>(null)
  // Remembers the last request for focus that was seen. A field mounted at 2 finds 2 and leaves
  // the focus alone; when the number becomes 3, it takes the focus and stores 3.
  const requests = useRef(oPhraseRequests)
  useEffect(() => {
    if (requests.current !== oPhraseRequests) input.current?.focus()
    requests.current = oPhraseRequests
  }, [oPhraseRequests])
  const handleKeyDown = (event: KeyboardEvent) => {
    // Enter needs a phrase that is not blank, whereas the arrow down works without one.
    const isOpening = event.key === 'Enter' && oPhrase.trim() !== ''
    // While an input method composes text, these keys belong to it: Enter confirms a word there
    // and must not open a contact.
    if ((!isOpening && event.key !== 'ArrowDown') || event.nativeEvent.isComposing) return
    event.preventDefault()
    // Leaving the field calls takeFirst with null, which takes back a wish not yet served.
    takeFirst(isOpening ? 'open' : 'focus')
  }
  // Strings and lists both have a length, so an empty text and an empty list alike count as no
  // filter. The button is highlighted for this only while the phrase is empty.
  const isFiltered = Object.values(oUserFilters).some(value => value?.length)
  const look = [inputLike && styles.inputLike, noVerticalMargin && styles.noVerticalMargin, oPhrase && styles.active]
  return (
    <div className={classNames(styles.box, ...look)}>
      <input
        ref={input}
        type="text"
        autoFocus={autoFocus}
        value={oPhrase}
        placeholder={t('content.descriptions.search_placeholder')}
        aria-label={t('content.descriptions.search_placeholder')}
        autoComplete="off"
        spellCheck={false}
        enterKeyHint="search"
        className={styles.phrase}
        onChange={event => setPhrase(event.target.value)}
        onKeyDown={handleKeyDown}
        onBlur={() => takeFirst(null)}
      />
      {oPhrase && (
        <IconButton icon="times" faint tooltipText={t('content.labels.reset_input')} onClick={() => setPhrase('')} />
      )}
      <IconButton
        icon="filter"
        tooltipText={t('content.labels.search_filters')}
        active={!oPhrase && isFiltered}
        onClick={openFiltersModal}
      />
      {oShowFiltersModal && <FiltersModal />}
    </div>
  )
})
