/*
 * Edits the search filters in a dialog on a draft of its own, which reaches the search manager on
 * confirmation and is dropped on cancelling. The fields come from FILTER_FIELDS, cut down to what
 * the active scope supports and split into favourites and the rest. Stars change the favourites in
 * the user's settings at once, whatever happens to the draft.
 */
import { observer } from 'mobx-react-lite'
import { useContext, useState } from 'react'
import type { UserFilters } from 'src/stores/search/filter-contacts'
import { SessionContext, useSearch } from '../../../contexts'
import { ConfirmModal } from '../../../UI/ConfirmModal/ConfirmModal'
import { Form } from '../../../UI/Form/Form'
import { IconInput } from '../../../UI/IconInput/IconInput'
import { LinkButton } from '../../../UI/LinkButton/LinkButton'
import { useTranslation } from '../../../UI/use-translation'
import { FILTER_FIELDS, type FilterField } from './filter-fields'
import styles from './FiltersModal.module.css'

/** Everything besides the phrase that somebody can be found by; each user's own favourites come first. */
export const FiltersModal = observer(function FiltersModal() {
  const t = useTranslation()
  const { oUserFilters, cActiveScope, closeFiltersModal } = useSearch()
  const settings = useContext(SessionContext)?.userSettingsStore
  // The filters in force are only the starting value: a later change to them does not reach an
  // open form.
  const [values, setValues] = useState<UserFilters>(oUserFilters)
  const [showsAll, setShowsAll] = useState(false)

  const supported = FILTER_FIELDS.filter(({ name }) => cActiveScope.supportedUserFilters.includes(name))
  // Without a session's settings each field counts as a favourite, so the whole form shows and no
  // button for more appears.
  const isFavorite = ({ name }: { name: string }) => !settings || settings.oFavoriteContactsFilters.includes(name)
  const favorites = supported.filter(isFavorite)
  const others = supported.filter(field => !isFavorite(field))

  // A region belongs to its country, so a change of country empties it in the same update;
  // otherwise the old region would be sent with the new country.
  const change = (name: string, value: string | string[]) =>
    setValues(current => ({ ...current, [name]: value, ...(name === 'country' && { region: '' }) }))

  const renderField = ({ name, label, component: Field, getProps }: FilterField) => {
    // getProps is spread last, so it wins over the props above it. It receives the draft, which
    // lets the regions follow a country that is not confirmed yet.
    const props = {
      name: `filter-${name}`,
      label: t(label),
      value: values[name],
      onChange: (value: string | string[]) => change(name, value),
      ...getProps?.(values),
    }
    if (!settings) return <Field key={name} {...props} />
    // The star of the last supported favourite is disabled: with two, either can be dropped; with
    // one left, it stays.
    const isChosen = isFavorite({ name })
    return (
      <IconInput
        key={name}
        component={Field}
        {...props}
        iconName="star"
        tooltip={t('tooltips.favorite_filter')}
        iconClicked={isChosen}
        iconDisabled={isChosen && favorites.length === 1}
        buttonClassName={isChosen ? styles.chosen : undefined}
        onIconClick={() => settings.toggleFavoriteContactsFilter(name)}
      />
    )
  }
  return (
    <ConfirmModal
      title={t('headers.content.additional_search_filters')}
      onCancel={() => closeFiltersModal()}
      onConfirm={() => closeFiltersModal(values)}
    >
      <Form className={styles.form}>
        {favorites.map(renderField)}
        {others.length > 0 && favorites.length > 0 && (
          <LinkButton className={styles.more} onClick={() => setShowsAll(!showsAll)}>
            {t(showsAll ? 'buttons.show_less' : 'buttons.show_all')}
          </LinkButton>
        )}
        {(showsAll || !favorites.length) && others.map(renderField)}
      </Form>
    </ConfirmModal>
  )
})
