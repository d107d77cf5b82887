/*
 * Joins a text field and an option list into one control and leaves it to the caller what a choice
 * means. Typed text narrows the options through `search`, the result goes to `useDropdown`, and
 * the hook hands back the open state, the key handling and the props for `OptionsList`. The input
 * shows the typed text only while a searchable list is open, with the chosen text as its
 * placeholder; otherwise it shows the chosen text itself. The focus stays on the input throughout,
 * because its blur closes the list.
 */
import { type KeyboardEvent, type ReactNode, useState } from 'react'
import { classNames } from '../class-names'
import { Field } from '../Field/Field'
import field from '../Field/Field.module.css'
import { fieldAria, type FieldProps, labelText } from '../Field/field-props'
import { useNativeElement } from '../Field/use-native-element'
import { ClearIndicator, DropdownIndicator, IndicatorsContainer } from './Indicators'
import { OptionsList } from './OptionsList'
import styles from './Select.module.css'
import type { OptionSearch, SelectOption } from './search-options'
import { useDropdown } from './use-dropdown'

type Props = Omit<FieldProps<never>, 'value' | 'onChange' | 'onBlur'> & {
  options: readonly SelectOption[]
  /**
   * Has to cover the same options as `options`, because its result replaces them while there is
   * typed text.
   */
  search: OptionSearch
  searchable?: boolean
  isChosen: (option: SelectOption) => boolean
  /** The value of the option that the open list starts at. */
  chosen?: string
  filled: boolean
  /** What the closed field says. */
  text?: string
  maxHeight?: number
  className?: string
  onChoose: (option: SelectOption) => void
  /**
   * The clear button is drawn only when this is given and the field is enabled.
   */
  onClear?: () => void
  /** Backspace where there is no typed text. */
  onBackspace?: () => void
  onLeave?: () => void
  renderAction?: () => ReactNode
  /** Before the text: a flag, the chosen tags. */
  children?: ReactNode
}

/** What single and multiple selects share: a field whose line carries a list. */
export function Dropdown(props: Props) {
  const { name, label, required, disabled, searchable, search, options, text = '', onChoose, onClear, onLeave } = props
  const input = useNativeElement<HTMLInputElement>(props.ref)

  const [typed, setTyped] = useState('')
  const found = typed ? search(typed) : options
  const dropdown = useDropdown({
    options: found,
    chosen: props.chosen,
    searchable,
    disabled,
    onChoose,
    // Runs on opening and on closing, so a search never outlives its list. `restart` doesn't call
    // it, which is why text that opens the list by itself is kept.
    onOpenChange: () => setTyped(''),
  })
  const { isOpen } = dropdown
  const isSearching = Boolean(searchable && isOpen)

  const handleType = (next: string) => {
    dropdown.restart()
    // Where the list was closed, the field still held the chosen text.
    setTyped(!isOpen && next.startsWith(text) ? next.slice(text.length) : next)
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    // Delete counts as erasing only while the list is closed; in an open list it stays an ordinary
    // key of the input.
    const erases = event.key === 'Backspace' || (event.key === 'Delete' && !isOpen)
    if (!erases || typed) return dropdown.handleKeyDown(event)
    // Without this the browser would shorten the shown text of a closed searchable field:
    // "English" would arrive in `handleType` as "Englis" and become a search.
    event.preventDefault()
    if (!disabled) props.onBackspace?.()
  }

  return (
    <Field
      id={name}
      label={label}
      required={required}
      error={props.error}
      disabled={disabled}
      filled={props.filled || isOpen}
      className={classNames(styles.select, disabled && styles.disabled, props.className)}
      onLinePress={event => {
        // A press on a button inside the line keeps its own meaning and must not open the list.
        if (disabled || (event.target as Element).closest('button')) return
        // A press into the search text places the cursor.
        if (isSearching && event.target === input.current) return
        // Beside the input, the default action would take the focus away from it, and the blur
        // would close the list.
        if (event.target !== input.current) event.preventDefault()
        input.current?.focus()
        dropdown.toggle()
      }}
      buttons={
        <IndicatorsContainer>
          {onClear && !disabled && <ClearIndicator onClick={onClear} />}
          <DropdownIndicator isOpen={isOpen} />
          {props.renderAction?.()}
        </IndicatorsContainer>
      }
      layer={
        isOpen && (
          <OptionsList
            {...dropdown.listProps}
            label={labelText(label)}
            isChosen={props.isChosen}
            maxHeight={props.maxHeight}
          />
        )
      }
    >
      <div className={styles.content}>
        {props.children}
        <input
          ref={input}
          id={name}
          type="text"
          value={isSearching ? typed : text}
          placeholder={isSearching ? text : undefined}
          readOnly={!searchable}
          inputMode={searchable ? undefined : 'none'}
          disabled={disabled}
          autoComplete="off"
          className={classNames('dropdown__input', field.text)}
          // Beside chosen tags it takes the room that its text needs.
          style={{ minWidth: typed && `${Math.min(typed.length, 20) + 2}ch` }}
          {...fieldAria(name, props)}
          {...dropdown.controlProps}
          aria-autocomplete={searchable ? 'list' : 'none'}
          onChange={event => handleType(event.target.value)}
          onKeyDown={handleKeyDown}
          onBlur={() => {
            dropdown.close()
            onLeave?.()
          }}
        />
      </div>
    </Field>
  )
}
