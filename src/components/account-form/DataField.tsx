import { observer } from 'mobx-react-lite'
import type { UserDataValidatorStore } from 'src/stores/user-data/user-data-validator-store'
import { ConnectedController } from '../forms/ConnectedController'
import type { FieldRules } from '../forms/form-rules'
import { useTranslation } from '../UI/use-translation'
import { getLock, useAccountForm } from './account-form'
import type { FieldRow } from './field-rows'

/** The server's check takes the place of the rule's own: it begins with the same question. */
function addServerCheck(rules: FieldRules, check: FieldRow['check'], validator: UserDataValidatorStore): FieldRules {
  return check ? { ...rules, ...validator[check]() } : rules
}

/** A value with its lock. */
export const DataField = observer(function DataField({ row, disabled }: { row: FieldRow; disabled?: boolean }) {
  const t = useTranslation()
  const parts = useAccountForm()
  const { store, form } = parts
  const { name, label, as, props, rules, check } = row
  return (
    <ConnectedController
      as={as}
      control={form.control}
      rules={addServerCheck(rules, check, store._userDataValidatorStore)}
      componentProps={{
        ...props,
        name,
        label: t(label),
        disabled,
        ...getLock(parts, name),
      }}
    />
  )
})
