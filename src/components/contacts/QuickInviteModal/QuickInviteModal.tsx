/*
 * Collects a name, a private address and personal notes, and hands them to the invite store as one
 * invitation. The dialog's confirm button runs the validation of the form and, if it passes, the
 * sending, during which the dialog is disabled. Enter is stopped at the form, so it doesn't reach
 * the dialog around it.
 */
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useState } from 'react'
import { useForm } from 'react-hook-form'
import type { QuickInvite } from 'src/stores/invitations/invite-store'
import { useSession } from '../../contexts'
import { ConnectedController } from '../../forms/ConnectedController'
import { UserDataStoreContext } from '../../forms/field-access'
import { FORM_RULES } from '../../forms/form-rules'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { Form } from '../../UI/Form/Form'
import { Input } from '../../UI/Input/Input'
import { TextArea } from '../../UI/TextArea/TextArea'
import { useTranslation } from '../../UI/use-translation'

/**
 * Both the initial values and what the form returns to after a successful sending.
 */
const EMPTY: QuickInvite = { firstName: '', lastName: '', email: '', personalNotes: '' }

/** The message and the contact name the person. */
const REQUIRED = { required: true }
/**
 * The notes have no entry here and no rules below, so an invitation may go without them.
 */
const FIELDS = { accountTypeFields: { firstName: REQUIRED, lastName: REQUIRED, email: REQUIRED } }

/** The mail can't be taken back: a half-typed address may be valid already. */
const keepEnter = (event: KeyboardEvent) => {
  // Stops only the bubbling. The default action stays, so Enter still starts a new line in the
  // notes.
  if (event.key === 'Enter') event.stopPropagation()
}

/** Invites somebody who has no account. */
export const QuickInviteModal = observer(function QuickInviteModal() {
  const t = useTranslation()
  const { inviteStore } = useSession()
  // A field is first checked when it loses the focus; confirming checks them all.
  const { control, handleSubmit, reset } = useForm<QuickInvite>({ defaultValues: EMPTY, mode: 'onBlur' })
  const [isSending, setIsSending] = useState(false)
  const send = handleSubmit(async invite => {
    setIsSending(true)
    try {
      // After false the typed values stay for another try. Neither result closes the dialog here.
      if (await inviteStore.sendQuickInvite(invite)) reset(EMPTY)
    } finally {
      // In the finally block, so that a failed sending doesn't leave the dialog disabled.
      setIsSending(false)
    }
  })
  return (
    <ConfirmModal
      title={t('modal.invitations_one_click')}
      disabled={isSending}
      onCancel={inviteStore.closeQuickInvite}
      onConfirm={() => void send()}
    >
      <UserDataStoreContext value={FIELDS}>
        <Form onKeyDown={keepEnter}>
          <ConnectedController
            as={Input}
            control={control}
            rules={FORM_RULES.firstName}
            componentProps={{ name: 'firstName', label: t('forms.labels.first_name_label') }}
          />
          <ConnectedController
            as={Input}
            control={control}
            rules={FORM_RULES.lastName}
            componentProps={{ name: 'lastName', label: t('forms.labels.last_name_label') }}
          />
          <ConnectedController
            as={Input}
            control={control}
            rules={FORM_RULES.requiredEmail}
            componentProps={{ name: 'email', type: 'email', label: t('forms.labels.private_email') }}
          />
          <ConnectedController
            as={TextArea}
            control={control}
            componentProps={{ name: 'personalNotes', label: t('forms.labels.personal_notes') }}
          />
        </Form>
      </UserDataStoreContext>
    </ConfirmModal>
  )
})
