import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { useWatch } from 'react-hook-form'
import { SearchModeType } from 'src/stores/search/search-mode'
import type { UserField } from 'src/stores/user-data/form-values'
import { AssignUserInput } from '../contacts/AssignUser/AssignUserInput'
import { useRoot } from '../contexts'
import { ConnectedController } from '../forms/ConnectedController'
import { FORM_RULES, MAX_CERTIFICATES_SIZE } from '../forms/form-rules'
import { LockableSelect } from '../UI/Lockable/lockable-fields'
import { CertificatesUploadInput } from '../UI/Upload/CertificatesUploadInput'
import { useTranslation } from '../UI/use-translation'
import styles from './AccountForm.module.css'
import { getLock, useAccountForm } from './account-form'

const SECTORS = ['economySector1', 'economySector2', 'economySector3'] as const
const ADMIN_SEARCH = { type: SearchModeType.AssignAdmin }

export const AdminsField = observer(function AdminsField() {
  const t = useTranslation()
  const { oGeneralSettings } = useRoot().settingsStore
  const { store, form } = useAccountForm()
  return (
    <ConnectedController
      as={AssignUserInput}
      control={form.control}
      rules={FORM_RULES.admins}
      componentProps={{
        name: 'admins',
        title: t('headers.sections.admins'),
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
  const t = useTranslation()
  const { store, form, switchPrivacy } = useAccountForm()
  const { optionsLevel1, optionsLevel2, optionsLevel3, setIdForLevel } = store.economicSectorsStore
  const values = useWatch({ control: form.control, name: SECTORS })
  const [first, second] = values
  useEffect(() => setIdForLevel(1, first || null), [first, setIdForLevel])
  useEffect(() => setIdForLevel(2, second || null), [second, setIdForLevel])

  const empty = (...fields: UserField[]) => fields.forEach(field => form.setValue(field, ''))
  const levels = [
    { options: optionsLevel1, label: t('forms.labels.economy_sector_1'), below: SECTORS.slice(1) },
    { options: optionsLevel2, label: t('forms.labels.economy_sector_2'), below: SECTORS.slice(2) },
    { options: optionsLevel3, label: t('forms.labels.economy_sector_3'), below: [] },
  ]
  return (
    <div className={styles.levels}>
      {levels.map(({ options, label, below }, level) => (
        <div key={SECTORS[level]}>
          <ConnectedController
            as={SectorSelect}
            control={form.control}
            rules={FORM_RULES.economicSector}
            componentProps={{
              name: SECTORS[level],
              label,
              options,
              isSearchable: true,
              enableSelectTooltip: true,
              disabled: level > 0 && !values[level - 1],
              locked: SECTORS.slice(0, level + 1).some(field => store.privateFields.includes(field)),
              onLockButtonClick: () => switchPrivacy(...SECTORS),
              onChosen: () => empty(...below),
            }}
          />
        </div>
      ))}
    </div>
  )
})

type SectorSelectProps = React.ComponentProps<typeof LockableSelect> & { onChosen: () => void }

/** Another choice leaves nothing below it as it was. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
const SectorSelect = ({ onChosen, onChange, ...props }: SectorSelectProps) => (
  <LockableSelect
    {...props}
    onChange={value => {
      if (value !== props.value) onChosen()
      onChange?.(value)
    }}
  />
)

export const CertificationDocumentsField = observer(function CertificationDocumentsField() {
  const { maxCertificationDocuments } = useRoot().settingsStore.oGeneralSettings
  const parts = useAccountForm()
  return (
    <div className={styles.documents}>
      <ConnectedController
        as={CertificatesUploadInput}
        control={parts.form.control}
        rules={FORM_RULES.certificates(maxCertificationDocuments)}
        componentProps={{
          name: 'certificationDocuments',
          maxCertificationDocuments,
          maxSize: MAX_CERTIFICATES_SIZE,
          ...getLock(parts, 'certificationDocuments'),
        }}
      />
    </div>
  )
})
