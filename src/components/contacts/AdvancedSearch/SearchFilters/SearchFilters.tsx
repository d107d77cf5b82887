import { observer } from 'mobx-react-lite'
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
    await loadRegions()
    return (await import('../FiltersModal/FiltersModal')).FiltersModal
  },
  ({ notice }) => {
    const t = useTranslation()
    const { closeFiltersModal } = useSearch()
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
}

/** What is searched for, and the way to the other filters. */
export const SearchFilters = observer(function SearchFilters({ noVerticalMargin, inputLike }: Props) {
  const t = useTranslation()
  const { oPhrase, oUserFilters, oShowFiltersModal, setPhrase, openFiltersModal } = useSearch()
  const isFiltered = Object.values(oUserFilters).some(value => value?.length)
  const look = [inputLike && styles.inputLike, noVerticalMargin && styles.noVerticalMargin, oPhrase && styles.active]
  return (
    <div className={classNames(styles.box, ...look)}>
      <input
        type="text"
        value={oPhrase}
        placeholder={t('content.descriptions.search_placeholder')}
        aria-label={t('content.descriptions.search_placeholder')}
        autoComplete="off"
        spellCheck={false}
        enterKeyHint="search"
        className={styles.phrase}
        onChange={event => setPhrase(event.target.value)}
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
