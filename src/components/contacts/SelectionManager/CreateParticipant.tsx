/*
 * Shows a small form inside a list's area: one address field, a button to cancel and one to
 * submit. The address reaches the parent only if it passes the rules for a required e-mail
 * address; otherwise the message appears at the field. The form never closes itself, so the parent
 * has to take it away.
 */
import { type KeyboardEvent, useRef } from 'react'
import { useController, useForm } from 'react-hook-form'
import { FORM_RULES } from '../../forms/form-rules'
import { Form } from '../../UI/Form/Form'
import { IconButton } from '../../UI/IconButton/IconButton'
import { Input } from '../../UI/Input/Input'
import { useBorrowedFocus } from '../../UI/use-borrowed-focus'
import { useTranslation } from '../../UI/use-translation'
import styles from './SelectionManager.module.css'

type Props = { onSubmit: (address: string) => void; onCancel: () => void }

/** Takes an e-mail address for one list. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function CreateParticipant({ onSubmit, onCancel }: Props) {
  const t = useTranslation()
  // With no mode given, the address is first checked on submitting and not while it is being
  // typed; after a failed submit, each change checks it again.
  const { control, handleSubmit } = useForm({ defaultValues: { participant: '' } })
  const { field, fieldState } = useController({ name: 'participant', control, rules: FORM_RULES.requiredEmail })
  const box = useRef<HTMLDivElement>(null)
  useBorrowedFocus(box)
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    // Keeps the press from elements further up, which might close something of their own on
    // Escape.
    event.stopPropagation()
    onCancel()
  }
  return (
    <div ref={box} tabIndex={-1} className={styles.create}>
      <Form
        className={styles.fields}
        onKeyDown={handleKeyDown}
        onSubmit={handleSubmit(({ participant }) => onSubmit(participant))}
      >
        <Input
          {...field}
          className={styles.address}
          label={t('content.labels.add_to_email')}
          inputMode="email"
          autoFocus
          error={fieldState.error?.message}
        />
        <IconButton icon="times" label={t('buttons.cancel')} onClick={onCancel} />
        <IconButton icon="swift" label={t('buttons.ok')} type="submit" />
      </Form>
    </div>
  )
}
