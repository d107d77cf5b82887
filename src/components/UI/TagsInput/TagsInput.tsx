/*
 * Edits a list of tags: the parent owns the list, while the text being typed is local state. Enter
 * or leaving the field turns that text into a tag through `cleanTag`, and `onChange` gets a new
 * array each time. Tags are the keys of the list items, so `value` must hold no duplicates.
 */
import { type ChangeEvent, type KeyboardEvent, memo, type ReactNode, useState } from 'react'
import { Field } from '../Field/Field'
import field from '../Field/Field.module.css'
import { fieldAria, type FieldProps } from '../Field/field-props'
import { useNativeElement } from '../Field/use-native-element'
import { type FieldIconProps, IconInput } from '../IconInput/IconInput'
import { Tag } from '../Tag/Tag'
import { cleanTag, getTagRoom } from './clean-tag'
import styles from './TagsInput.module.css'

type TagsInputProps = FieldProps<string[]> & {
  /** Characters for all tags, joined by commas. */
  limit?: number
  className?: string
  renderAction?: () => ReactNode
}

/**
 * Shared by all fields without a value, so it must never be changed in place.
 */
const NO_TAGS: string[] = []

export const TagsInput = memo(function TagsInput(props: TagsInputProps) {
  const { name, value = NO_TAGS, label, required, error, disabled, limit = 0, onChange, onBlur } = props
  const [text, setText] = useState('')
  const input = useNativeElement<HTMLInputElement>(props.ref)

  /** Answers whether there was something to add. */
  const add = () => {
    const tag = cleanTag(text, value)
    // A refused text, empty or already a tag, stays in the box.
    if (!tag) return false
    onChange?.([...value, tag])
    setText('')
    return true
  }
  // Goes by position: removing 1 from `a, b, c` leaves `a, c`.
  const remove = (position: number) => onChange?.(value.filter((_, index) => index !== position))

  // A `limit` of 0 gives endless room; once the tags use up the limit, the room is 0 and nothing
  // can be typed.
  const handleChange = ({ target }: ChangeEvent<HTMLInputElement>) =>
    setText(target.value.slice(0, getTagRoom(value, limit)))

  const handleKeyDown = (event: KeyboardEvent) => {
    // While an input method composes a character, Enter and Backspace belong to it.
    if (event.nativeEvent.isComposing) return
    // The form around the field must not be sent by the Enter that ends a tag.
    if (event.key === 'Enter' && add()) event.preventDefault()
    // Backspace in an empty box takes the last tag; with text in it, the key only edits the text.
    if (event.key === 'Backspace' && !text && value.length) remove(value.length - 1)
  }
  const handleBlur = () => {
    // The tag is added first, so that `onBlur` runs after `onChange` has passed on the new list.
    if (onChange && onBlur) add()
    onBlur?.()
  }

  return (
    <Field
      id={name}
      label={label}
      required={required}
      error={error}
      disabled={disabled}
      filled={Boolean(value.length || text)}
      className={props.className}
      buttons={props.renderAction?.()}
      onLinePress={event => {
        // Presses on the input or on a button, such as the one that removes a tag, keep their own
        // effect; others in the line focus the input.
        if (disabled || event.target instanceof HTMLInputElement || (event.target as Element).closest('button')) return
        event.preventDefault()
        input.current?.focus()
      }}
    >
      <ul className={styles.tags}>
        {value.map((tag, index) => (
          <li key={tag}>
            <Tag text={tag} disabled={disabled} onRemove={() => remove(index)} />
          </li>
        ))}
        <li className={styles.typing}>
          <input
            ref={input}
            id={name}
            type="text"
            value={text}
            disabled={disabled}
            autoComplete="off"
            className={field.text}
            {...fieldAria(name, props)}
            onChange={handleChange}
            onKeyDown={handleKeyDown}
            onBlur={handleBlur}
          />
        </li>
      </ul>
    </Field>
  )
})

export const IconTagsInput = memo(function IconTagsInput(
  props: Omit<TagsInputProps, 'className' | 'renderAction'> & FieldIconProps,
) {
  return <IconInput component={TagsInput} {...props} />
})
