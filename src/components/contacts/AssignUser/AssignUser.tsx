/*
 * Lets someone choose contacts through a search and hands the choice to the caller. The pick is
 * local state that starts from the earlier choice. Presses on search results and on the tags above
 * the search both go through one toggle, which leaves the decision to pickUser. The caller hears
 * of nothing until the controls at the bottom are used: confirming passes the pick and then
 * closes, cancelling closes and then passes the earlier choice back.
 */
import { observer } from 'mobx-react-lite'
import { useContext, useState } from 'react'
import { Environment } from 'src/core/environment/environment'
import type { ShortContact } from 'src/storage/records'
import { AdvancedSearch } from '../AdvancedSearch/AdvancedSearch'
import { SessionContext } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { getAccountTypeIcon } from '../../UI/Avatar/account-type-icon'
import { ConfirmControls } from '../../UI/ConfirmControls/ConfirmControls'
import { useTranslation } from '../../UI/use-translation'
import { UserTag } from '../UserTag/UserTag'
import styles from './AssignUser.module.css'
import { pickUser } from './pick-user'

export type AssignUserProps = {
  /**
   * Expected to be 1 or more, since pickUser puts the pressed user in whatever the limit. At 1,
   * pressing another user replaces the picked one.
   */
  maxUsersAmount: number
  title: string
  /** Chosen before; they come back when the picker is left without a choice. */
  alreadySelected: readonly ShortContact[]
  /**
   * Called on cancel as well, with the contacts of alreadySelected, so a call doesn't prove that
   * the choice has changed.
   */
  onConfirm: (users: readonly ShortContact[]) => void
  onClose: () => void
  /**
   * Without it the search results get no profile action.
   */
  onProfileClick?: (user: ShortContact) => void
}

/** Picks users through the search around it. */
export const AssignUser = observer(function AssignUser(props: AssignUserProps) {
  const { maxUsersAmount, alreadySelected, onConfirm, onClose, onProfileClick } = props
  const t = useTranslation()
  // The session may be absent from the context; the order of names is then undefined and the
  // picker still renders.
  const lastNameIsFirst = useContext(SessionContext)?.userSettingsStore.oLastNameIsFirst
  // Read on the first render only: a later change of alreadySelected doesn't reach the pick while
  // the picker stays mounted.
  const [picked, setPicked] = useState(alreadySelected)
  // Works on the current state, not on the rendered `picked`, so two presses before a render both
  // count. With a limit of 2 and Ines and Ben picked, pressing Eva gives Ines and Eva. Without a
  // user it empties the pick.
  const toggle = (user?: ShortContact) => setPicked(current => pickUser(current, user, maxUsersAmount))
  return (
    <div className={styles.picker}>
      <h2 className={styles.title}>{props.title}</h2>
      {picked.length > 0 && (
        <div className={styles.picked}>
          {picked.map(user => (
            <UserTag
              key={user.id}
              userData={user}
              lastNameIsFirst={lastNameIsFirst}
              onRemoveClick={() => toggle(user)}
            />
          ))}
        </div>
      )}
      <AdvancedSearch
        // The keys of a phone would cover those who can be chosen.
        autoFocus={!Environment.isMobileOs}
        selectedIds={picked.map(({ id }) => id)}
        onItemClick={toggle}
        onItemSelect={toggle}
        onUnselectAll={() => toggle()}
        renderItemActions={
          onProfileClick &&
          (user => (
            <ActionButton icon={getAccountTypeIcon(user.accountType, user.gender)} onClick={() => onProfileClick(user)}>
              {t('forms.labels.view_profile_action')}
            </ActionButton>
          ))
        }
      />
      <ConfirmControls
        className={styles.controls}
        nativeSubmit={false}
        submitKeys="Escape"
        disabled={!picked.length && !alreadySelected.length}
        onSubmit={() => {
          // The pick can be empty here if there was an earlier choice, because the controls are
          // disabled only when both are empty.
          onConfirm(picked)
          onClose()
        }}
        onCancel={() => {
          // The order is the reverse of confirming: the caller is closed first and gets a copy of
          // the earlier choice afterwards, so its onConfirm must still work after onClose.
          onClose()
          onConfirm([...alreadySelected])
        }}
      />
    </div>
  )
})
