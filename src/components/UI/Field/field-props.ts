import type { Ref } from 'react'

/** What every control of a form takes; form controllers supply the name, the value, the two callbacks and the reference. */
export type FieldProps<Value> = {
  /** The id of the native element. */
  name?: string
  value?: Value
  /** Already translated. */
  label?: string
  /** Marks the label; the control checks nothing. */
  required?: boolean
  /** A message text: a translation key with its values. */
  error?: string
  disabled?: boolean
  onChange?: (value: Value) => void
  onBlur?: () => void
  /** Lets a form put the focus on its first wrong field. */
  ref?: Ref<HTMLElement>
}

export const labelText = (label?: string, required?: boolean) => (label && required ? `${label} *` : label)

/** The id of the error text below a field. */
export const errorId = (id: string | undefined) => id && `${id}-error`

/** What a screen reader says about the native element, beside its label. */
export const fieldAria = (
  id: string | undefined,
  { error, invalid, required }: { error?: string; invalid?: boolean; required?: boolean },
) => ({
  'aria-invalid': error || invalid ? true : undefined,
  'aria-required': required || undefined,
  'aria-describedby': error ? errorId(id) : undefined,
})
