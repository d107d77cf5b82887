/*
 * Two groups of radio buttons, one with rows and one with icon tiles, that differ in layout but
 * work alike. The owner holds the chosen value; the groups keep no state. A choice travels from
 * the native input through `onChange` to the owner and comes back as `value`, which marks the
 * matching item.
 */
import { memo, type ReactNode } from 'react'
import { ErrorMessage } from '../ErrorMessage/ErrorMessage'
import type { FieldProps } from '../Field/field-props'
import { type Translate, useTranslation } from '../use-translation'
import { RadioButton } from './RadioButton'
import { RadioButtonIcon, type RadioFace } from './RadioButtonIcon'
import styles from './RadioButtonIcon.module.css'

/**
 * `id` serves as the React key, while `value` is compared and reported. `RadioInput` also uses
 * `value` as the element's id, so it should be unique on the page.
 */
type Item = { id: string; label?: string; value: string }
type RadioItem = Item & { middleContent?: ReactNode; rightContent?: ReactNode }
type RadioIconItem = Item & RadioFace

type GroupProps<T extends Item> = Pick<FieldProps<string>, 'name' | 'value' | 'error' | 'onChange' | 'onBlur'> & {
  items: readonly T[]
  /** The name of the group for screen readers. */
  label?: string
  className?: string
  /** Labels are shown as they are. */
  useRawLabel?: boolean
}

/**
 * Without `raw` the label goes through the translation; a missing one counts as an empty string.
 */
const itemLabel = (t: Translate, { label = '' }: Item, raw?: boolean) => (raw ? label : t.text(label))

/**
 * `memo` compares props by identity, so an `items` array built anew on each render makes the group
 * render again.
 */
export const RadioButtonGroup = memo(function RadioButtonGroup(props: GroupProps<RadioItem> & { fullWidth?: boolean }) {
  const { items, value, name, error, label, className, useRawLabel, fullWidth, onChange, onBlur } = props
  const t = useTranslation()
  return (
    <div role="radiogroup" aria-label={label} className={className}>
      {items.map(item => (
        <RadioButton
          key={item.id}
          selected={item.value === value}
          value={item.value}
          name={name}
          label={itemLabel(t, item, useRawLabel)}
          middleContent={item.middleContent}
          rightContent={item.rightContent}
          fullWidth={fullWidth}
          onChange={onChange}
          onBlur={onBlur}
        />
      ))}
      {error && <ErrorMessage message={error} />}
    </div>
  )
})

/**
 * `onBlur` is called by `RadioInput` right after `onChange`, that is, upon a choice and not when
 * the focus leaves.
 */
export const RadioButtonIconGroup = memo(function RadioButtonIconGroup(props: GroupProps<RadioIconItem>) {
  const { items, value, name, error, label, className, useRawLabel, onChange, onBlur } = props
  const t = useTranslation()
  return (
    <div role="radiogroup" aria-label={label} className={className}>
      <div className={styles.group}>
        {items.map(item => (
          <RadioButtonIcon
            key={item.id}
            selected={item.value === value}
            value={item.value}
            name={name}
            label={itemLabel(t, item, useRawLabel)}
            icon={item.icon}
            img={item.img}
            iconClass={item.iconClass}
            onChange={onChange}
            onBlur={onBlur}
          />
        ))}
      </div>
      {error && <ErrorMessage message={error} />}
    </div>
  )
})
