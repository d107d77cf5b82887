import { observer } from 'mobx-react-lite'
import { type ComponentProps, type ElementType, type ReactNode, useContext, useEffect } from 'react'
import { type Control, type FieldPath, type FieldValues, useController } from 'react-hook-form'
import { checkValue } from './check-value'
import { FieldPrefixContext, useFieldAccess } from './field-access'
import type { FieldRules } from './form-rules'

type Supplied = 'value' | 'onChange' | 'onBlur' | 'name' | 'required' | 'editable' | 'ref'

type ConnectedControllerProps<As extends ElementType, Values extends FieldValues> = {
  /** The field component. */
  as: As
  control: Control<Values>
  componentProps: Omit<ComponentProps<As>, Supplied> & {
    name: FieldPath<Values>
    /** The value is taken over from the user's company. */
    isCompanyInfoUsed?: boolean
  }
  rules?: FieldRules
}

type State = { disabled?: boolean; isCompanyInfoUsed?: boolean; required: boolean }

/** The rules that bind a field: "required" only where the server's configuration asks for it. */
export function getAppliedRules(rules: FieldRules, { disabled, isCompanyInfoUsed, required }: State): FieldRules {
  if (disabled || isCompanyInfoUsed) return {}
  const { required: requiredRule, ...others } = rules
  return required && requiredRule ? rules : others
}

const KEEP_VALUE = { keepValue: true, keepDefaultValue: true, keepDirty: true, keepTouched: true }

type BoundProps = ConnectedControllerProps<ElementType, FieldValues>

const Bound = observer(function Bound(props: BoundProps) {
  const { as: Component, control, componentProps, rules = {} } = props
  const {
    name,
    disabled,
    isCompanyInfoUsed,
    error: givenError,
  } = componentProps as typeof componentProps & {
    disabled?: boolean
    error?: string
  }
  const { required, editable } = useFieldAccess(name)
  const prefix = useContext(FieldPrefixContext)
  const applied = getAppliedRules(rules, { disabled, isCompanyInfoUsed, required })
  const { field, fieldState } = useController({
    name,
    control,
    rules: { validate: value => checkValue(applied, value) },
  })

  useEffect(() => {
    // React Hook Form keeps a message while a field is bound anew; the next drawing registers the field again.
    if (control.getFieldState(name).error) control.unregister(name, KEEP_VALUE)
  }, [control, name])

  /** Blanks around a text are nobody's intention. */
  const leave = () => {
    const { value } = field as { value: unknown }
    if (typeof value === 'string' && !rules.isLiteral && value !== value.trim()) field.onChange(value.trim())
    field.onBlur()
  }

  return (
    <Component
      {...componentProps}
      ref={field.ref}
      name={prefix + name}
      value={field.value}
      onChange={field.onChange}
      onBlur={leave}
      error={givenError ?? fieldState.error?.message}
      required={Boolean(applied.required)}
      editable={editable && !isCompanyInfoUsed}
    />
  )
})

/** Binds a field of the kit to a form's state. Each redraws alone: typing in one leaves the others as they are. */
export const ConnectedController = observer(function ConnectedController(props: BoundProps) {
  const { name, disabled } = props.componentProps as { name: string; disabled?: boolean }
  // Another key binds the field anew, without what was found wrong before.
  return <Bound key={disabled ? `${name}__disabled` : name} {...props} />
}) as <As extends ElementType, Values extends FieldValues>(props: ConnectedControllerProps<As, Values>) => ReactNode
