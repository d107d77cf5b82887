import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import { EMAIL_PATTERN } from 'src/core/addresses/email-pattern'
import type { TextKey } from 'src/core/language/i18n'
import type { UserField } from 'src/stores/user-data/form-values'
import { GuardedField } from 'src/stores/user-data/guarded-changes'
import type { UserDataValidatorStore } from 'src/stores/user-data/user-data-validator-store'
import { ConnectedController } from '../forms/ConnectedController'
import type { FieldRules } from '../forms/form-rules'
import fieldStyles from '../UI/Field/Field.module.css'
import { LockableInput } from '../UI/lockable-fields/lockable-fields'
import { useTranslation } from '../UI/use-translation'
import { type AccountForm, getLock, useAccountForm } from './account-form'
import styles from './AccountForm.module.css'
import type { FieldRow } from './field-rows'

/** The server's check takes the place of the rule's own: it begins with the same question. */
function addServerCheck(rules: FieldRules, check: FieldRow['check'], validator: UserDataValidatorStore): FieldRules {
  return check ? { ...rules, ...validator[check]() } : rules
}

const USERNAMES: readonly UserField[] = ['userName', 'corporateUserName']

/** Of an account that exists these are changed in a dialog of their own. */
const GUARDED: Partial<Record<UserField, { field: GuardedField; label: TextKey }>> = {
  password: { field: GuardedField.Password, label: 'modal.edit_password_title' },
  privateEmail: { field: GuardedField.Email, label: 'modal.edit_email_title' },
  corporateEmail: { field: GuardedField.Email, label: 'modal.edit_email_title' },
}

/** Nobody else knows a member's password; the address is the company's business once it has approved the account. */
function mayEdit({ store, adminMode }: NonNullable<AccountForm['editing']>, field: GuardedField) {
  if (store.lock.isLocked) return false
  return !adminMode || (field === GuardedField.Email && !adminMode.disableChangeEmail)
}

/** An address that a link has brought is the one that the invitation went to; a damaged one can be corrected. */
function isGivenByLink({ store, editing }: AccountForm, name: UserField) {
  const link = !editing && name === 'privateEmail' && store._root.oUrlParserManagerStore.oUrlAuthParserStore
  return link ? link.cHaveEntityInfo && EMAIL_PATTERN.test(String(link.oValues?.em)) : false
}

type Props = {
  row: FieldRow
  /** What the field takes besides, where that changes. */
  more?: { disabled?: boolean; [name: string]: unknown }
  lock?: { locked?: boolean; onLockButtonClick?: () => void }
}

/** A value with its lock. */
export const DataField = observer(function DataField({ row, more, lock: givenLock }: Props) {
  const t = useTranslation()
  const id = useId()
  const parts = useAccountForm()
  const { store, form, editing } = parts
  const { name, label, as, props, rules, check } = row
  const isCompanyInfoUsed = store.useCompanyInfoFields.has(name)
  const lock = { ...getLock(parts, name), ...givenLock }
  if (isCompanyInfoUsed && lock.locked && !editing?.adminMode) {
    return (
      <div className={fieldStyles.fixed}>
        <LockableInput disabled name={id} label={t(label)} value={t('content.labels.private_field')} {...lock} />
      </div>
    )
  }
  const guarded = editing && GUARDED[name]
  const isFixed =
    isCompanyInfoUsed || store.awaitsCompany(name) || Boolean(guarded || (editing && USERNAMES.includes(name)))
  return (
    <div className={isFixed ? fieldStyles.fixed : undefined}>
      <ConnectedController
        as={as}
        control={form.control}
        rules={addServerCheck(rules, check, store._userDataValidatorStore)}
        componentProps={{
          ...props,
          ...more,
          name,
          label: t(label),
          isCompanyInfoUsed,
          disabled: more?.disabled || isFixed || isGivenByLink(parts, name),
          ...(guarded && {
            onEditButtonClick: () => editing.store.changes.open(guarded.field),
            editLabel: t(guarded.label),
            disableEditing: !mayEdit(editing, guarded.field),
          }),
          ...(guarded?.field === GuardedField.Password && { withMeter: false, hideVisibilityIcon: true }),
          ...lock,
        }}
      />
      {guarded?.field === GuardedField.Password && !editing?.adminMode && (
        <p className={styles.hint}>{t('content.descriptions.lost_device')}</p>
      )}
    </div>
  )
})
