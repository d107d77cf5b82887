/*
 * Holds the form parts that mostly concern companies: administrators, economic sectors and
 * certification documents. Each takes the shared form from `useAccountForm` and binds its inputs
 * to it. The sectors form a chain of three levels in which each choice depends on the one before,
 * and the store supplies the options for the levels that have been chosen.
 */
import { observer } from 'mobx-react-lite'
import { type ComponentProps, useEffect } from 'react'
import { useWatch } from 'react-hook-form'
import { AccountType } from 'src/core/accounts/account-types'
import { SearchModeType } from 'src/stores/search/search-mode'
import { AssignUserInput } from '../contacts/AssignUser/AssignUserInput'
import { useRoot } from '../contexts'
import { ConnectedController } from '../forms/ConnectedController'
import { MAX_CERTIFICATES_SIZE } from '../forms/form-rules'
import { CertificatesUploadInput } from '../UI/file-upload/CertificatesUploadInput'
import { useTranslation } from '../UI/use-translation'
import styles from './AccountForm.module.css'
import { getLock, useAccountForm } from './account-form'
import { DataField } from './DataField'
import { createRow, getLabel, getRules } from './field-rows'
import { CompanySectorsSwitch } from './TakeOverSwitch'

/**
 * The order matters: the index is the level less one, and clearing, disabling and locking all rely
 * on it.
 */
const SECTORS = ['economySector1', 'economySector2', 'economySector3'] as const
/**
 * Built once with the company's account type, so a department sees the same rows.
 */
const SECTOR_ROWS = SECTORS.map(name => createRow(name, AccountType.Company))
const ADMIN_SEARCH = { type: SearchModeType.AssignAdmin }

export const AdminsField = observer(function AdminsField() {
  const t = useTranslation()
  const { oGeneralSettings } = useRoot().settingsStore
  const { store, form, editing } = useAccountForm()
  return (
    <ConnectedController
      as={AssignUserInput}
      control={form.control}
      rules={getRules('admins')}
      componentProps={{
        name: 'admins',
        disabled: editing?.adminMode?.disableFieldState,
        title: t(getLabel('admins', store.accountType)),
        buttonText: t('headers.sections.assign_admin'),
        modalTitle: t('headers.sections.assign_admin'),
        removeText: t('forms.labels.remove_action'),
        viewText: t('forms.labels.view_profile_action'),
        maxUsersAmount: oGeneralSettings.maxCompanyAdminsAmount,
        searchMode: ADMIN_SEARCH,
        onProfileClick: ({ id }) => void store.userProfileStore.openProfile(id),
      }}
    />
  )
})

/** What the company does, more closely with each level. */
export const EconomySectorsField = observer(function EconomySectorsField() {
  // A level counts as locked when it or any level above it is: with only the second locked, the
  // third is too, but the first is not. The lock button switches all three fields together, and
  // appears only where the field's own lock can be changed.
  const parts = useAccountForm()
  const { store, form, switchPrivacy } = parts
  const { optionsLevel1, optionsLevel2, optionsLevel3, setIdForLevel } = store.economicSectorsStore
  const values = useWatch({ control: form.control, name: SECTORS })
  const [first, second] = values
  // An empty choice is passed as null. Since clearing a level changes the watched value, the store
  // also learns of levels that were emptied by a choice further up.
  useEffect(() => setIdForLevel(1, first || null), [first, setIdForLevel])
  useEffect(() => setIdForLevel(2, second || null), [second, setIdForLevel])

  // In the order of `SECTORS`, so that `options[level]` fits the row at that index.
  const options = [optionsLevel1, optionsLevel2, optionsLevel3]
  return (
    <div className={styles.apart}>
      {store.accountType === AccountType.Department && <CompanySectorsSwitch />}
      <div className={styles.levels}>
        {SECTOR_ROWS.map((row, level) => (
          <DataField
            key={row.name}
            row={row}
            more={{
              options: options[level],
              disabled: level > 0 && !values[level - 1],
              // What lies below the changed level is emptied: a new first level clears the second
              // and third, a new second only the third, and a new third nothing.
              onChosen: () => SECTORS.slice(level + 1).forEach(field => form.setValue(field, '')),
            }}
            lock={{
              locked: SECTORS.slice(0, level + 1).some(field => getLock(parts, field).locked),
              ...(getLock(parts, row.name).onLockButtonClick && { onLockButtonClick: () => switchPrivacy(...SECTORS) }),
            }}
          />
        ))}
      </div>
    </div>
  )
})

/** Documents that the server has can be looked at as soon as they are here. */
const StoredCertificates = observer(function StoredCertificates(props: ComponentProps<typeof CertificatesUploadInput>) {
  const documents = useAccountForm().editing?.store.documents
  const isCalled = useRoot().sessionsCallsStore?.cHasIncomingCall
  // Swaps in the stored document with the same id where there is one; other files, such as those
  // of a new account, pass unchanged. The form's own value isn't touched.
  const value = props.value?.map(file => documents?.get(file.id) ?? file)
  return <CertificatesUploadInput {...props} value={value} isInterrupted={isCalled} />
})

export const CertificationDocumentsField = observer(function CertificationDocumentsField() {
  // The same limit goes to the validation rule and to the input, so both agree on how many
  // documents are allowed.
  const { maxCertificationDocuments } = useRoot().settingsStore.oGeneralSettings
  const parts = useAccountForm()
  return (
    <div className={styles.documents}>
      <ConnectedController
        as={StoredCertificates}
        control={parts.form.control}
        rules={getRules('certificationDocuments')(maxCertificationDocuments)}
        componentProps={{
          name: 'certificationDocuments',
          maxCertificationDocuments,
          maxSize: MAX_CERTIFICATES_SIZE,
          hideMetadata: Boolean(parts.editing),
          ...getLock(parts, 'certificationDocuments'),
        }}
      />
    </div>
  )
})
