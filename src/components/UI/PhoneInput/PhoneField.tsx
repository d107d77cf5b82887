/*
 * Edits a phone number together with its country. What is typed goes through takePhoneText, which
 * yields the text to show, the digits for the form and the country; choosing from the list sends
 * the present number the same way under the new country. The form's value leads: the written text
 * is shown only while it stands for that value, and otherwise the number is formatted afresh.
 */
import { type ChangeEvent, useId, useMemo, useRef, useState } from 'react'
import { DEFAULT_PHONE_COUNTRY } from 'src/core/accounts/account-types'
import { nameCountry } from 'src/core/places/country-names'
import { i18n, labelled } from 'src/core/language/i18n'
import { Field } from '../Field/Field'
import field from '../Field/Field.module.css'
import { fieldAria } from '../Field/field-props'
import { useNativeElement } from '../Field/use-native-element'
import { Flag } from '../Flag/Flag'
import { Icon } from '../Icon/Icon'
import { OptionsList } from '../Select/OptionsList'
import { useDropdown } from '../Select/use-dropdown'
import { useTranslation } from '../use-translation'
import { findCountry, formatPhone, PHONE_COUNTRIES, takePhoneText } from './phone-number'
import type { PhoneInputProps } from './PhoneInput'
import styles from './PhoneInput.module.css'

/** In the interface language and its order. */
function listCountries(language: string) {
  const options = PHONE_COUNTRIES.map(({ iso2, name, dialCode }) => ({
    label: `${nameCountry(iso2.toUpperCase()) ?? name} +${dialCode}`,
    value: iso2,
    flagCode: iso2,
  }))
  // Sorting in place is fine here, because map has made a new array and PHONE_COUNTRIES keeps its
  // order.
  return options.sort((a, b) => a.label.localeCompare(b.label, language))
}

/**
 * An unknown code gives the first country, so callers needn't handle a missing one.
 */
const getCountry = (code: string) => PHONE_COUNTRIES.find(({ iso2 }) => iso2 === code) ?? PHONE_COUNTRIES[0]

/** Writes another text than the person did, and leaves the caret before the same digits. */
function rewrite(input: HTMLInputElement, text: string) {
  // Digits are counted behind the caret, since a dropped prefix usually lies before it. With one
  // digit behind it, "+43 664" gets the caret before the 4. The old text must be read before it is
  // overwritten, and the caret set last, as a new value moves it.
  const countDigits = (part: string) => part.replace(/\D/g, '').length
  const following = countDigits(input.value.slice(input.selectionEnd ?? input.value.length))
  let caret = text.length
  while (caret > 0 && countDigits(text.slice(caret)) < following) caret--
  input.value = text
  input.setSelectionRange(caret, caret)
}

export function PhoneField(props: PhoneInputProps) {
  const { name, value = '', defaultCountry = DEFAULT_PHONE_COUNTRY, label, required, error, disabled } = props
  const { onChange, onBlur } = props
  const ownId = useId()
  const id = name ?? ownId
  const t = useTranslation()
  const { language } = i18n
  const options = useMemo(() => listCountries(language), [language])

  // Decides where the value can't: when it is empty, or when several countries share a dial code.
  // The default counts only on the first render.
  const [lastCountry, setLastCountry] = useState(() => getCountry(defaultCountry))
  const country = findCountry(value, lastCountry)
  // What is being written, as long as it stands for the form's value.
  const [written, setWritten] = useState<{ text: string; number: string } | null>(null)
  // An emptied field stays empty while it is being edited, because its text stands for the value
  // ''. With nothing written, an empty value shows the dial code.
  const shown = written?.number === value ? written.text : formatPhone(value || country.dialCode, country)

  // The country is kept even when the number stays the same, as with an empty field; the form
  // hears only of a changed number.
  const report = (next: ReturnType<typeof takePhoneText>) => {
    setLastCountry(next.country)
    if (next.number !== value) onChange?.(next.number)
  }
  const handleType = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const next = takePhoneText(target.value, country)
    // The element gets the text before React renders it. React then finds the same value there and
    // leaves the caret alone.
    if (next.text !== target.value) rewrite(target, next.text)
    setWritten(next)
    report(next)
  }

  const input = useNativeElement<HTMLInputElement>(props.ref)
  const line = useRef<HTMLDivElement>(null)
  const dropdown = useDropdown({
    options,
    chosen: country.iso2,
    disabled,
    onChoose: option => {
      // The number moves without its dial code: 3906641234567 becomes 06641234567, and Austria
      // makes 436641234567 of it. Dropping the written text lets the new format show.
      const inland = value.startsWith(country.dialCode) ? value.slice(country.dialCode.length) : value
      setWritten(null)
      report(takePhoneText(inland, getCountry(option.value)))
      input.current?.focus()
    },
  })

  return (
    <Field
      id={id}
      label={label}
      required={required}
      error={error}
      disabled={disabled}
      filled
      className={props.className}
      lineRef={line}
      buttons={props.renderAction?.()}
      layer={
        dropdown.isOpen && (
          <OptionsList
            {...dropdown.listProps}
            label={t('forms.labels.country_label')}
            isChosen={option => option.value === country.iso2}
          />
        )
      }
    >
      <button
        type="button"
        disabled={disabled}
        className={styles.country}
        aria-label={labelled(
          t('forms.labels.country_label'),
          options.find(({ value }) => value === country.iso2)?.label,
        )}
        {...dropdown.controlProps}
        onClick={dropdown.toggle}
        onKeyDown={dropdown.handleKeyDown}
        onBlur={dropdown.close}
      >
        <Flag name={country.iso2.toUpperCase()} />
        <Icon name={dropdown.isOpen ? 'arrowUp' : 'arrowDown'} size={16} />
      </button>
      <input
        ref={input}
        id={id}
        name={name}
        type="tel"
        autoComplete="off"
        value={shown}
        disabled={disabled}
        className={field.text}
        {...fieldAria(id, props)}
        onChange={handleType}
        onBlur={({ relatedTarget }) => {
          // On the way to the country the field isn't left.
          if (line.current?.contains(relatedTarget)) return
          // From here on the formatted number shows, or the dial code if the field was left empty.
          setWritten(null)
          onBlur?.()
        }}
      />
    </Field>
  )
}
