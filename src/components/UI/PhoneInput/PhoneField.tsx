import { useId, useImperativeHandle, useMemo, useRef, useState } from 'react'
import { defaultCountries, parseCountry, usePhoneInput } from 'react-international-phone'
import { DEFAULT_PHONE_COUNTRY } from 'src/core/account-types'
import { i18n } from 'src/core/i18n'
import { Field } from '../Field/Field'
import field from '../Field/Field.module.css'
import { fieldAria } from '../Field/field-props'
import { Flag } from '../Flag/Flag'
import { Icon } from '../Icon/Icon'
import { OptionsList } from '../Select/OptionsList'
import { useDropdown } from '../Select/use-dropdown'
import { useTranslation } from '../use-translation'
import type { PhoneInputProps } from './PhoneInput'
import styles from './PhoneInput.module.css'

const COUNTRIES = defaultCountries.map(country => parseCountry(country))

/** In the interface language and its order. */
function listCountries(language: string) {
  const names = new Intl.DisplayNames([language], { type: 'region', fallback: 'none' })
  const options = COUNTRIES.map(({ iso2, name, dialCode }) => ({
    label: `${names.of(iso2.toUpperCase()) ?? name} +${dialCode}`,
    value: iso2,
    flagCode: iso2,
  }))
  return options.sort((a, b) => a.label.localeCompare(b.label, language))
}

const toDigits = (phone: string) => phone.replace(/\D/g, '')

export function PhoneField(props: PhoneInputProps) {
  const { name, value = '', defaultCountry = DEFAULT_PHONE_COUNTRY, label, required, error, disabled } = props
  const { onChange, onBlur } = props
  const ownId = useId()
  const id = name ?? ownId
  const t = useTranslation()
  const { language } = i18n
  const options = useMemo(() => listCountries(language), [language])
  // The dial code stays in sight while the form holds an empty value, so that "required" still counts.
  const [dialCode, setDialCode] = useState('')

  const phone = usePhoneInput({
    defaultCountry,
    value: value ? `+${value}` : dialCode && `+${dialCode}`,
    onChange: ({ phone: text, country }) => {
      const digits = toDigits(text)
      const isBare = digits === country.dialCode
      setDialCode(isBare ? digits : '')
      const next = isBare ? '' : digits
      // The package also reports what it was given.
      if (next !== value) onChange?.(next)
    },
  })
  const { country, inputRef } = phone
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(props.ref, () => inputRef.current)

  const line = useRef<HTMLDivElement>(null)
  const dropdown = useDropdown({
    options,
    chosen: country.iso2,
    disabled,
    onChoose: option => {
      phone.setCountry(option.value, { focusOnInput: true })
      if (!value) onChange?.('')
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
        aria-label={`${t('forms.labels.country_label')}: ${options.find(({ value }) => value === country.iso2)?.label}`}
        {...dropdown.controlProps}
        onClick={dropdown.toggle}
        onKeyDown={dropdown.handleKeyDown}
        onBlur={dropdown.close}
      >
        <Flag name={country.iso2.toUpperCase()} />
        <Icon name={dropdown.isOpen ? 'arrowUp' : 'arrowDown'} size={16} />
      </button>
      <input
        ref={inputRef}
        id={id}
        name={name}
        type="tel"
        autoComplete="tel"
        value={phone.inputValue}
        disabled={disabled}
        className={field.text}
        {...fieldAria(id, props)}
        onChange={phone.handlePhoneValueChange}
        onBlur={({ relatedTarget }) => {
          // On the way to the country the field isn't left.
          if (!line.current?.contains(relatedTarget)) onBlur?.()
        }}
      />
    </Field>
  )
}
