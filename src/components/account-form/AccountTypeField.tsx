/*
 * Lets a user pick the account type, either in the select within the form or in the list that a
 * registration begins with. Both take their options from `getAccountTypeOptions`, with the same
 * information from the link, so they offer the same types. A change in the select is written to
 * the store, has the form begin anew and brings up a dialog on the type's purpose. The list merely
 * reports the choice to its parent.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { AccountType } from 'src/core/accounts/account-types'
import { findAccountOption, getAccountTypeOptions } from 'src/stores/user-data/account-options'
import { useRoot } from '../contexts'
import { useFieldAccess } from '../forms/field-access'
import { getAccountTypeIcon } from '../UI/Avatar/account-type-icon'
import { Checkbox } from '../UI/Checkbox/Checkbox'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { Icon } from '../UI/Icon/Icon'
import { LockableSelect } from '../UI/lockable-fields/lockable-fields'
import { useTranslation } from '../UI/use-translation'
import styles from './AccountForm.module.css'
import { useAccountForm } from './account-form'

/** Another type has other fields: `onChosen` begins the form anew. */
export const AccountTypeField = observer(function AccountTypeField({ onChosen }: { onChosen: () => void }) {
  const t = useTranslation()
  const { store } = useAccountForm()
  const { required } = useFieldAccess('accountType')
  // Read through the observed root, so a link that arrives later changes the options. Without a
  // link, `cHaveEntityInfo` counts as false.
  const link = useRoot().oUrlParserManagerStore.oUrlAuthParserStore
  const choose = (type: string) => {
    // Choosing the current type again must not reach `onChosen`, which would reset the form and
    // lose what was typed.
    if (type === store.accountType) return
    // The type has to be in the store before `onChosen` runs, because the form creates its new
    // start values from the store.
    store.setAccountType(type as AccountType)
    // Set even if the user has asked not to see the dialog again; that wish is checked where the
    // dialog is drawn.
    store.setAccountTypeModalIsVisible(true)
    onChosen()
  }
  return (
    <>
      <div>
        <LockableSelect
          name="accountType"
          label={t('forms.labels.account_type')}
          required={required}
          locked={store.accountTypeFields?.accountType?.private}
          value={store.accountType ?? ''}
          options={getAccountTypeOptions(link?.cHaveEntityInfo ?? false)}
          disabled={store.isExistingData}
          onChange={choose}
        />
      </div>
      {store.accountTypeModalIsVisible && !store.preventShowingMeAgainProp && store.accountType && (
        <AccountTypeModal
          accountType={store.accountType}
          onClose={doNotAskAgain => {
            // Closing also stores the tick, whichever way it stands. With it set, later changes of
            // type go through without the dialog.
            store.setAccountTypeModalIsVisible(false)
            store.setPreventShowingMeAgainProp(doNotAskAgain)
          }}
        />
      )}
    </>
  )
})

type ModalProps = { accountType: AccountType; onClose: (doNotAskAgain: boolean) => void }

/**
 * Explains the chosen type by its icon and purpose, and hands the state of the checkbox over when
 * it is confirmed.
 */
const AccountTypeModal = observer(function AccountTypeModal({ accountType, onClose }: ModalProps) {
  const t = useTranslation()
  // Kept here until the dialog is confirmed. As the dialog is unmounted on closing, the box is
  // unticked whenever it comes up again.
  const [doNotAskAgain, setDoNotAskAgain] = useState(false)
  // If no option is found for the type, the dialog shows the icon without a text.
  const purpose = findAccountOption(accountType)?.purpose
  return (
    <ConfirmModal
      transparentOverlay
      description={
        <>
          <Icon name={getAccountTypeIcon(accountType)} size={40} className={styles.typeGlyph} />
          {purpose && t(purpose)}
        </>
      }
      onConfirm={() => onClose(doNotAskAgain)}
    >
      <Checkbox
        name="doNotAskAgain"
        label={t('forms.labels.do_not_ask_again')}
        value={doNotAskAgain}
        onChange={setDoNotAskAgain}
      />
    </ConfirmModal>
  )
})

/** The first question of a registration: each type says what it is for. */
export const AccountTypeList = observer(function AccountTypeList({
  onChoose,
}: {
  /**
   * Gets the type that was clicked. Nothing is written to the store here, so the parent has to do
   * that.
   */
  onChoose: (type: AccountType) => void
}) {
  const t = useTranslation()
  const link = useRoot().oUrlParserManagerStore.oUrlAuthParserStore
  return (
    <ul className={styles.types} aria-label={t('forms.labels.account_type')}>
      {getAccountTypeOptions(link?.cHaveEntityInfo ?? false).map(({ value, label, purpose }) => (
        <li key={value}>
          <button type="button" className={styles.type} onClick={() => onChoose(value)}>
            <Icon name={getAccountTypeIcon(value)} size={24} />
            <span>{t(label)}</span>
            <span className={styles.purpose}>{t(purpose)}</span>
          </button>
        </li>
      ))}
    </ul>
  )
})
