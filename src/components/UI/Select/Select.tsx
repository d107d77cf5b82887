/*
 * Offers a single choice on top of `Dropdown`. The options are copied with translated labels
 * first, and both the search and the shown text work on those copies, so users find what they
 * read. A choice or a clearing goes through `report`, which sends the value and then the blur.
 * `IconSelect` puts the same select into `IconInput`, by way of `HostedSelect`.
 */
import { memo, type ReactNode, useMemo } from 'react'
import type { FieldProps } from '../Field/field-props'
import { Flag } from '../Flag/Flag'
import { type FieldIconProps, IconInput } from '../IconInput/IconInput'
import { Tooltip } from '../Tooltip/Tooltip'
import { useTranslation } from '../use-translation'
import { Dropdown } from './Dropdown'
import styles from './Select.module.css'
import { createOptionSearch, type SelectOption } from './search-options'

export type { SelectOption } from './search-options'

export type SelectProps = FieldProps<string> & {
  /** Labels may be translation keys. */
  options: readonly SelectOption[]
  searchable?: boolean
  clearable?: boolean
  /** The whole field shows the chosen text as its tooltip. */
  tooltip?: boolean
  className?: string
  renderAction?: () => ReactNode
}

export const Select = memo(function Select(props: SelectProps) {
  const { options, value, clearable, tooltip, onChange, onBlur, ...rest } = props
  const t = useTranslation()
  const translated = useMemo(() => options.map(option => ({ ...option, label: t.text(option.label) })), [options, t])
  // The search keeps its prepared keys, so it has to be made anew when the translated options
  // change, and only then.
  const search = useMemo(() => createOptionSearch(translated), [translated])
  // Undefined when no option has the value; the field then has no chosen text to show and nothing
  // to clear.
  const chosen = useMemo(() => translated.find(option => option.value === value), [translated, value])

  const report = (next: string) => {
    onChange?.(next)
    // Comes after the change, so a form that acts on blur has already been told the new value.
    // Leaving the field without a choice does not report.
    onBlur?.()
  }
  // Serves the clear button and the erasing keys alike. Undefined hides the button and leaves
  // those keys without effect.
  const clear = clearable && chosen ? () => report('') : undefined

  return (
    <Tooltip text={tooltip ? (chosen?.label ?? '') : undefined} className={styles.tooltip}>
      <Dropdown
        {...rest}
        options={translated}
        search={search}
        isChosen={option => option.value === value}
        chosen={value}
        filled={Boolean(value)}
        text={chosen?.label}
        onChoose={option => report(option.value)}
        onClear={clear}
        onBackspace={clear}
      >
        {chosen?.flagCode && <Flag name={chosen.flagCode.toUpperCase()} />}
      </Dropdown>
    </Tooltip>
  )
})

type IconSelectProps = Omit<SelectProps, 'searchable' | 'clearable' | 'tooltip' | 'className' | 'renderAction'> &
  FieldIconProps & { isSearchable?: boolean; isClearable?: boolean; enableSelectTooltip?: boolean }

export const IconSelect = memo(function IconSelect(props: IconSelectProps) {
  return <IconInput component={HostedSelect} {...props} />
})

type HostedProps = Omit<IconSelectProps, keyof FieldIconProps> & Pick<SelectProps, 'renderAction'>

/** The select as a field with a button: there, `tooltip` is the button's. */
export function HostedSelect({ isSearchable, isClearable, enableSelectTooltip, ...rest }: HostedProps) {
  // `rest` may carry a `renderAction`, which ends up beside the arrow.
  return <Select {...rest} searchable={isSearchable} clearable={isClearable} tooltip={enableSelectTooltip} />
}
