import { memo, type ReactNode } from 'react'
import type { FieldProps } from '../Field/field-props'
import { fetched } from '../fetched'
import { Input } from '../Input/Input'
import type { Waiting } from '../part'

export type PhoneInputProps = FieldProps<string> & {
  /** Lower-case code of the country that is chosen at first. */
  defaultCountry?: string
  className?: string
  renderAction?: () => ReactNode
}

const Placeholder = ({ value, className, wait, notice, ...props }: PhoneInputProps & Waiting) => (
  <div className={className}>
    <Input
      label={props.label}
      required={props.required}
      value={value && `+${value}`}
      disabled
      rightContent={wait === 'long' && notice}
      renderAction={props.renderAction}
    />
    {wait === 'failed' && notice}
  </div>
)

/**
 * The value holds the digits of the whole number, dial code first; it is empty while there is only the dial code. The
 * formats of all countries come with the field.
 */
export const PhoneInput = memo(fetched(async () => (await import('./PhoneField')).PhoneField, Placeholder))
