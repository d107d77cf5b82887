import { lazy, memo, type ReactNode, Suspense } from 'react'
import type { FieldProps } from '../Field/field-props'
import { Input } from '../Input/Input'

export type PhoneInputProps = FieldProps<string> & {
  /** Lower-case code of the country that is chosen at first. */
  defaultCountry?: string
  className?: string
  renderAction?: () => ReactNode
}

// The formats of all countries come with it.
const PhoneField = lazy(() => import('./PhoneField'))

/** The value holds the digits of the whole number, dial code first; it is empty while there is only the dial code. */
export const PhoneInput = memo(function PhoneInput(props: PhoneInputProps) {
  const { label, value, className, renderAction } = props
  const placeholder = (
    <Input
      label={label}
      required={props.required}
      value={value && `+${value}`}
      disabled
      className={className}
      renderAction={renderAction}
    />
  )
  return (
    <Suspense fallback={placeholder}>
      <PhoneField {...props} />
    </Suspense>
  )
})
