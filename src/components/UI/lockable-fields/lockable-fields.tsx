/*
 * Builds form fields that carry a lock. `lockable` wraps a field component: `useLock` turns the
 * state of the lock into icon props, and `IconInput` gets these along with the component and the
 * field's own props. `LockableInput` also puts an edit button around the text field.
 */
import { type ComponentProps, type ComponentType, memo, type ReactNode } from 'react'
import { DatePicker } from '../DatePicker/DatePicker'
import { WithEditButton } from '../Field/WithEditButton'
import { IconInput } from '../IconInput/IconInput'
import { Input } from '../Input/Input'
import { PhoneInput } from '../PhoneInput/PhoneInput'
import { MultipleSelect } from '../Select/MultipleSelect'
import { HostedSelect } from '../Select/Select'
import { TagsInput } from '../TagsInput/TagsInput'
import { TextArea } from '../TextArea/TextArea'
import { type LockProps, useLock } from './LockButton'

/** The field with a lock in its frame. The lock changes nothing else about it. */
function lockable<Props extends object>(component: ComponentType<Props & { renderAction?: () => ReactNode }>) {
  return memo(function LockableField({ locked, editable, onLockButtonClick, ...field }: LockProps & Props) {
    const icon = useLock({ locked, editable, onLockButtonClick })
    // The field's props come last, so they win over an icon prop of the same name. TypeScript
    // can't tell that the rest is `Props`, hence the cast.
    return <IconInput component={component} {...icon} {...(field as unknown as Props)} />
  })
}

/**
 * Called once, at module level: each call makes a new component type, which within a render would
 * remount the field and lose its state.
 */
export const LockableTextArea = lockable(TextArea)
export const LockableSelect = lockable(HostedSelect)
export const LockableMultipleSelect = lockable(MultipleSelect)
export const LockableDatePicker = lockable(DatePicker)
export const LockablePhoneNumberInput = lockable(PhoneInput)
export const LockableTagsInput = lockable(TagsInput)

const LockableText = lockable(Input)

type LockableInputProps = ComponentProps<typeof LockableText> & {
  onEditButtonClick?: () => void
  editLabel?: string
  disableEditing?: boolean
}

export const LockableInput = memo(function LockableInput(props: LockableInputProps) {
  // Taken out here, since `LockableText` would pass them on to the input.
  const { onEditButtonClick, editLabel, disableEditing, ...field } = props
  return (
    <WithEditButton onClick={onEditButtonClick} label={editLabel} disabled={disableEditing}>
      <LockableText {...field} />
    </WithEditButton>
  )
})
