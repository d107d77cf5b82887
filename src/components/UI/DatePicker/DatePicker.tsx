/*
 * A text field for a date, with a calendar hanging below it. The date travels as text: `value` is
 * read by `dateFormat` and shown in `shownFormat`, and what is typed or chosen goes back through
 * `report` in `dateFormat`. While `typed` is not null it covers the value, so the text under the
 * cursor is not rewritten by the form's answer. Choosing a day, pressing the reset button or
 * leaving the field sets it back to null.
 */
import { type FocusEvent, type KeyboardEvent, memo, type ReactNode, useRef, useState } from 'react'
import { prepareDates } from 'src/core/time/date-locale'
import { DATE_VALUE_FORMAT, getDateLocaleFormat, readDate, writeDate } from 'src/core/time/date-text'
import { i18n } from 'src/core/language/i18n'
import { Field } from '../Field/Field'
import field from '../Field/Field.module.css'
import { type FieldProps, fieldAria } from '../Field/field-props'
import { useHangingLayer } from '../Field/use-hanging-layer'
import { useNativeElement } from '../Field/use-native-element'
import { fetched } from '../fetched'
import { InputButtonIcon } from '../InputButtonIcon/InputButtonIcon'
import { type Translate, useTranslation } from '../use-translation'
import { maskDate } from './mask-date'

/**
 * Gives the notice shown in place of the calendar the same hanging position, which Calendar
 * otherwise sets up for itself.
 */
function Layer({ children }: { children: ReactNode }) {
  const layer = useHangingLayer()
  return (
    <div ref={layer} className={field.layer}>
      {children}
    </div>
  )
}

/**
 * Waits for the date data as well as the code, since Calendar formats names and finds the start of
 * the week in its first render.
 */
const Calendar = fetched(
  async () => (await Promise.all([import('./Calendar'), prepareDates()]))[0].Calendar,
  ({ notice }) => notice && <Layer>{notice}</Layer>,
)

export type DatePickerProps = FieldProps<string> & {
  /** How `value` is written. */
  dateFormat?: string
  /** How the date is shown and typed; by default as the language does. */
  dateLocaleFormat?: string
  /**
   * Both bounds are allowed values. With `keepsWrong` a date outside them is still reported when
   * the field is left.
   */
  min?: Date
  max?: Date
  /** What is typed but no possible date is reported as well, for a form that says what is wrong. Erasing empties it. */
  keepsWrong?: boolean
  renderAction?: () => ReactNode
}

/** "dd.MM.yyyy" in the letters of the language: "TT.MM.JJJJ". */
const getPlaceholder = (format: string, t: Translate) =>
  format
    .toLowerCase()
    .replace(/[mdy]/g, letter => t(`forms.labels.date_format_${letter as 'd' | 'm' | 'y'}`))
    .toUpperCase()

export const DatePicker = memo(function DatePicker(props: DatePickerProps) {
  const { name, value = '', dateFormat = DATE_VALUE_FORMAT, min, max, label, required, error, disabled } = props
  const { onChange, onBlur, keepsWrong } = props
  const t = useTranslation()
  const shownFormat = props.dateLocaleFormat ?? getDateLocaleFormat(i18n.language)
  const date = readDate(value, dateFormat)
  // A value that cannot be read shows as an empty field, unless the form keeps wrong texts; then
  // it stays visible to be corrected.
  const dateText = date ? writeDate(date, shownFormat) : keepsWrong ? value : ''

  const input = useNativeElement<HTMLInputElement>(props.ref)
  const line = useRef<HTMLDivElement>(null)
  // Serves the placeholder only, which would otherwise show while the field is not in use.
  const [isFocused, setIsFocused] = useState(false)
  const [isOpen, setIsOpen] = useState(false)
  // What is being typed, until it is a date or the field is left.
  const [typed, setTyped] = useState<string | null>(null)

  const isAllowed = (next: Date) => (!min || next >= min) && (!max || next <= max)
  const report = (next: Date) => onChange?.(writeDate(next, dateFormat))

  // A text shorter than the one shown counts as erasing: from "02." to "02" the mask must not put
  // the dot back at once. An unfinished, impossible or disallowed date stays in `typed` without a
  // report.
  const handleType = (text: string) => {
    const masked = maskDate(text, shownFormat, text.length < (typed ?? dateText).length)
    setTyped(masked)
    const next = readDate(masked, shownFormat)
    if (next && isAllowed(next)) report(next)
  }
  // `typed` has to go, or it would cover the chosen date. The focus moves to the input, which lies
  // in the same line, so `handleBlur` does not take it for leaving the field.
  const handleChoose = (next: Date) => {
    setTyped(null)
    setIsOpen(false)
    input.current?.focus()
    report(next)
  }
  // Other keys return before the event is stopped. So Escape with the calendar closed still
  // reaches a dialog around the field.
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'ArrowDown' && !isOpen) setIsOpen(true)
    else if (event.key === 'Escape' && isOpen) {
      setIsOpen(false)
      input.current?.focus()
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  const handleBlur = ({ relatedTarget }: FocusEvent) => {
    // The calendar belongs to the field.
    if (line.current?.contains(relatedTarget)) return
    // Also reached when the focus goes to no element at all, since `contains(null)` is false.
    setIsFocused(false)
    setIsOpen(false)
    // Without `keepsWrong` the typed rest is simply dropped and the field shows its value again.
    // An untouched field has null here and reports nothing, while an erased one has '' and reports
    // that.
    if (typed !== null && keepsWrong) {
      // The bounds are not checked here, unlike while typing: with a `max` in 2026, "01.01.2030"
      // is reported as a date for the form to judge.
      const next = readDate(typed, shownFormat)
      if (next) report(next)
      else onChange?.(typed)
    }
    // Comes after the report, so that the form has the last value before it hears of the blur.
    setTyped(null)
    onBlur?.()
  }

  return (
    <div onKeyDown={handleKeyDown} onBlur={handleBlur}>
      <Field
        id={name}
        label={label}
        required={required}
        error={error}
        disabled={disabled}
        filled={Boolean(typed || dateText)}
        lineRef={line}
        buttons={
          <>
            {value && !disabled && !keepsWrong && (
              <InputButtonIcon
                iconName="times"
                label={t('content.labels.reset_input')}
                onClick={() => {
                  // Otherwise a half-typed text would stay in the field after the value is
                  // emptied.
                  setTyped(null)
                  onChange?.('')
                }}
              />
            )}
            {props.renderAction?.()}
          </>
        }
        layer={isOpen && <Calendar date={date} min={min} max={max} label={label} onChoose={handleChoose} />}
      >
        <input
          ref={input}
          id={name}
          name={name}
          type="text"
          inputMode="numeric"
          autoComplete="off"
          value={typed ?? dateText}
          placeholder={isFocused ? getPlaceholder(shownFormat, t) : undefined}
          disabled={disabled}
          className={field.text}
          {...fieldAria(name, props)}
          aria-haspopup="dialog"
          onFocus={() => setIsFocused(true)}
          onClick={() => setIsOpen(true)}
          onChange={event => handleType(event.target.value)}
        />
      </Field>
    </div>
  )
})
