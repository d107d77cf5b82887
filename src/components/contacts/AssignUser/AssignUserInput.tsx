/*
 * Shows the chosen users as a form field and opens a picker for choosing others. The field is
 * controlled: it keeps no choice itself, draws `value` and reports each change through onChange.
 * Pressing the link asks the auth store to open a search in the field's mode. Once the open search
 * has the same mode type, the field draws the picker and gives it that search through
 * SearchContext. Closing the picker reports the blur and closes the search.
 */
import { observer } from 'mobx-react-lite'
import type { ShortContact } from 'src/storage/records'
import type { SearchMode } from 'src/stores/search/search-mode'
import { ContactItem } from '../ContactItem/ContactItem'
import { attempt } from '../../attempt'
import { SearchContext, useAuth } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { ErrorMessage } from '../../UI/ErrorMessage/ErrorMessage'
import { errorId, type FieldProps, labelText } from '../../UI/Field/field-props'
import { Icon } from '../../UI/Icon/Icon'
import { LinkButton } from '../../UI/LinkButton/LinkButton'
import { Modal } from '../../UI/Modal/Modal'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { fetched } from '../../UI/fetched'
import { useTranslation } from '../../UI/use-translation'
import styles from './AssignUser.module.css'

/** The search comes with the first press. */
const AssignUserModal = fetched(
  async () => (await import('./AssignUserModal')).AssignUserModal,
  ({ notice, title, onClose }) =>
    notice && (
      <Modal label={title} onClose={onClose}>
        {notice}
      </Modal>
    ),
)

/**
 * The `title` takes the place of `label`: it names the group for assistive technology and is also
 * the visible label.
 */
type Props = Omit<FieldProps<readonly ShortContact[]>, 'label' | 'ref'> & {
  title: string
  /** The link that opens the picker. */
  buttonText: string
  /**
   * Heads the picker, whereas `title` heads the field.
   */
  modalTitle: string
  removeText: string
  viewText: string
  /**
   * At this many users the link for adding is no longer drawn. With 2 allowed and two chosen, one
   * has to be removed before the picker can be opened from here.
   */
  maxUsersAmount: number
  /**
   * Its type alone decides whether this field shows the open search, so fields on screen together
   * need different types.
   */
  searchMode: SearchMode
  /**
   * Serves both the menu of a chosen user and the results in the picker.
   */
  onProfileClick: (user: ShortContact) => void
  /** Asks the form to check the field again. */
  handleTriggerValidate?: () => void
}

/** A form field that holds users: administrators, a company, a department. */
export const AssignUserInput = observer(function AssignUserInput(props: Props) {
  // A form that has no value yet counts as having no users, so the code below can rely on a list.
  const { name, value = [], required, disabled, error, maxUsersAmount, searchMode, onChange, onProfileClick } = props
  const t = useTranslation()
  // The methods are taken off the store and called on their own, so they must not depend on being
  // called as its members.
  const { oSearch, openSearch, closeSearch } = useAuth()
  // Reports the list without this user. A required field that loses its last one is checked again,
  // after onChange so that the form has already been told of the empty list. With Ines alone, that
  // is onChange([]) and then the check; with Ines and Ben, removing Ines gives only
  // onChange([Ben]).
  const remove = (user: ShortContact) => {
    const rest = value.filter(({ id }) => id !== user.id)
    onChange?.(rest)
    if (required && !rest.length) props.handleTriggerValidate?.()
  }
  // The picker's onConfirm passes on only a list with someone in it. Confirming an empty pick
  // therefore leaves the value as it was, and the field is emptied only through the menus of its
  // users. Cancelling with users already chosen calls onChange with an equal list.
  return (
    <div role="group" aria-label={props.title}>
      <div className={styles.label}>{labelText(props.title, required)}</div>
      {value.length < maxUsersAmount && (
        <>
          <div className={styles.add}>
            <Icon name="plus" size={20} />
            <LinkButton disabled={disabled} onClick={attempt(() => openSearch(searchMode))}>
              {props.buttonText}
            </LinkButton>
          </div>
          {error && <ErrorMessage id={errorId(name)} message={error} />}
        </>
      )}
      {value.map(user => (
        <ContactItem
          key={user.id}
          contactData={user}
          className={styles.user}
          rightContent={
            <PopupActions openerTooltipText={t('buttons.more_options')}>
              {() => (
                <>
                  <ActionButton icon="contactAccount" onClick={() => onProfileClick(user)}>
                    {props.viewText}
                  </ActionButton>
                  {!disabled && (
                    <ActionButton icon="trashcan" onClick={() => remove(user)}>
                      {props.removeText}
                    </ActionButton>
                  )}
                </>
              )}
            </PopupActions>
          }
        />
      ))}
      {oSearch?.mode.type === searchMode.type && (
        <SearchContext value={oSearch}>
          <AssignUserModal
            maxUsersAmount={maxUsersAmount}
            title={props.modalTitle}
            alreadySelected={value}
            onProfileClick={onProfileClick}
            onClose={() => {
              // Reached after a confirmed choice as well as on leaving, so both count as a blur of
              // the field.
              props.onBlur?.()
              closeSearch()
            }}
            onConfirm={users => users.length && onChange?.(users)}
          />
        </SearchContext>
      )}
    </div>
  )
})
