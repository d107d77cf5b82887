/*
 * Lets several options be chosen, shown as removable tags in front of the input. The value splits
 * the options in two: the chosen ones become tags and the rest fill the list, so a choice can't be
 * made twice. Choosing, removing and Backspace all build a new list and send it through `report`.
 */
import { memo, type ReactNode, useMemo } from 'react'
import type { FieldProps } from '../Field/field-props'
import { type FieldIconProps, IconInput } from '../IconInput/IconInput'
import { Tag } from '../Tag/Tag'
import { Dropdown } from './Dropdown'
import { createOptionSearch, type SelectOption } from './search-options'

const MAX_HEIGHT = 168
/**
 * One shared array, so that a missing value keeps its identity between renders and the memos below
 * hold.
 */
const NONE: string[] = []

type MultipleSelectProps = FieldProps<string[]> & {
  /** Labels are shown as they are. */
  options: readonly SelectOption[]
  isSearchable?: boolean
  renderAction?: () => ReactNode
}

export const MultipleSelect = memo(function MultipleSelect(props: MultipleSelectProps) {
  const { options, value = NONE, isSearchable, onChange, onBlur, ...rest } = props
  const [chosen, left] = useMemo(() => {
    // Filtering the options gives the tags the order of the options, not of the value: ['it',
    // 'en'] shows English first if it is listed first.
    const values = new Set(value)
    return [options.filter(option => values.has(option.value)), options.filter(option => !values.has(option.value))]
  }, [options, value])
  const search = useMemo(() => createOptionSearch(left, true), [left])

  const report = (next: readonly SelectOption[]) => {
    onChange?.(next.map(option => option.value))
    onBlur?.()
  }
  const remove = (option: SelectOption) => report(chosen.filter(other => other !== option))

  return (
    <Dropdown
      {...rest}
      options={left}
      search={search}
      searchable={isSearchable}
      isChosen={() => false}
      filled={chosen.length > 0}
      maxHeight={MAX_HEIGHT}
      onChoose={option => report([...chosen, option])}
      onBackspace={chosen.length ? () => report(chosen.slice(0, -1)) : undefined}
      onLeave={onBlur}
    >
      {chosen.map(option => (
        <Tag key={option.value} text={option.label} disabled={rest.disabled} onRemove={() => remove(option)} />
      ))}
    </Dropdown>
  )
})

type IconMultipleSelectProps = Omit<MultipleSelectProps, 'renderAction'> & FieldIconProps

export const IconMultipleSelect = memo(function IconMultipleSelect(props: IconMultipleSelectProps) {
  return <IconInput component={MultipleSelect} {...props} />
})
