/*
 * Draws the search form for studies and keeps what is typed until it is submitted. The values
 * start from the settings of the selected archive and are loaded again when another archive is
 * selected. Edits replace the local state only; submitting hands the values and the custom date to
 * the store, which does the search. The date list and the calendar popup work together: the custom
 * entry opens the calendar, and a day picked there becomes an option of its own.
 */
import { observer } from 'mobx-react-lite'
import { type FormEvent, type RefObject, useEffect, useRef, useState } from 'react'
import {
  cleanText,
  type FormState,
  getDefaultDate,
  getFormState,
  isSearchable,
  toDateOption,
} from '../search/form-state'
import {
  ANY,
  MODALITIES,
  type PickerOption,
  QidoSearchField,
  type SearchTextField,
  StudyDatePreset,
} from '../search/study-search-values'
import { type QidoTextKey, t } from '../texts'
import { Count } from './kit/Count'
import { LabeledDropDownField, LabeledInputField } from './kit/fields'
import { hasKeyboard } from './kit/first-field'
import { Popup } from './kit/Popup'
import { QidoButton } from './kit/QidoButton'
import { useQidoRoot } from './qido-root-context'
import { StudyCalendar } from './StudyCalendar'
import styles from './StudySearchForm.module.css'

const LABELS: Record<SearchTextField, QidoTextKey> = {
  [QidoSearchField.PatientLastName]: 'forms.labels.patient_last_name',
  [QidoSearchField.PatientFirstName]: 'forms.labels.patient_first_name',
  [QidoSearchField.PatientId]: 'forms.labels.patient_id',
  [QidoSearchField.AccessionNumber]: 'forms.labels.accession_number',
  [QidoSearchField.StudyId]: 'forms.labels.study_id',
  [QidoSearchField.StudyInstanceUid]: 'forms.labels.study_instance_uid',
  [QidoSearchField.ReferringPhysicianLastName]: 'forms.labels.referring_physician_last_name',
  [QidoSearchField.ReferringPhysicianFirstName]: 'forms.labels.referring_physician_first_name',
}

const STUDY_DATE_PRESET_LABEL_KEYS: Record<StudyDatePreset, QidoTextKey> = {
  [StudyDatePreset.Any]: 'forms.labels.any',
  [StudyDatePreset.Today]: 'forms.labels.today',
  [StudyDatePreset.LastTwoDays]: 'forms.labels.last_two_todays',
  [StudyDatePreset.ThisWeek]: 'forms.labels.this_week',
  [StudyDatePreset.LastTwoWeeks]: 'forms.labels.last_two_weeks',
  [StudyDatePreset.CustomDate]: 'forms.labels.custom_date',
}

/**
 * These groups are drawn in this order around the date and modality lists: names before them,
 * numbers after.
 */
const NAMES = [QidoSearchField.PatientLastName, QidoSearchField.PatientFirstName] as const
const NUMBERS = [QidoSearchField.PatientId, QidoSearchField.AccessionNumber] as const
/**
 * Drawn only while the form is expanded. Their values stay in the state when it is collapsed and
 * are still submitted.
 */
const EXPANDED = [
  QidoSearchField.StudyId,
  QidoSearchField.StudyInstanceUid,
  QidoSearchField.ReferringPhysicianLastName,
  QidoSearchField.ReferringPhysicianFirstName,
] as const

/** The form starts with the first field, unless somebody is writing elsewhere in the window around the page. */
function useFirstFocus(form: RefObject<HTMLFormElement | null>) {
  useEffect(() => {
    // Focus inside another frame shows up in the outer document as that iframe being active, hence
    // iframe in the list. The page's own frame is the exception, which isOwn covers. Reading the
    // outer document requires it to be of the same origin.
    const busy = window.parent.document.activeElement?.matches('input,textarea,[contenteditable],iframe')
    const isOwn = window.parent.document.activeElement === window.frameElement
    // preventScroll keeps the window from jumping to the form when it takes the focus.
    if (hasKeyboard() && (!busy || isOwn)) form.current?.querySelector('input')?.focus({ preventScroll: true })
  }, [form])
}

export const StudySearchForm = observer(function StudySearchForm() {
  const { settingsStore, pacsStore, qidoStore } = useQidoRoot()
  const serverId = pacsStore.cSelectedPacs?.id
  // The archive that the current values were loaded for.
  const [known, setKnown] = useState(serverId)
  const [{ values, customDate }, setState] = useState<FormState>(() =>
    getFormState(settingsStore.cActiveDicomFormFields),
  )
  const [isExpanded, setExpanded] = useState(false)
  const [isPicking, setPicking] = useState(false)
  const form = useRef<HTMLFormElement>(null)
  useFirstFocus(form)

  // Each archive has the search that was last made on it.
  if (serverId !== known) {
    // Setting state while rendering makes React render again at once, before the old values reach
    // the screen. Updating known along with it ends the loop, as the condition is false the next
    // time. Whatever was typed but not submitted is replaced.
    setKnown(serverId)
    setState(getFormState(settingsStore.cActiveDicomFormFields))
  }

  // The option and the custom date change in one step, so the list never renders with one of them
  // outdated. Without a second argument the custom date stays as it is.
  const setDate = (StudyDate: PickerOption, date = customDate) =>
    setState({ values: { ...values, StudyDate }, customDate: date })

  // Input passes through cleanText before it is stored, so the field shows the cleaned text.
  // Focusing selects the content, and typing then replaces it.
  const renderText = (field: SearchTextField) => (
    <LabeledInputField
      key={field}
      id={field}
      label={t(LABELS[field])}
      value={values[field]}
      onChange={({ target }) =>
        setState({ values: { ...values, [field]: cleanText(field, target.value) }, customDate })
      }
      onFocus={({ target }) => target.select()}
    />
  )

  const defaultDate = getDefaultDate(settingsStore.cActiveDicomFormFields)
  // Reads dates, which is declared further down; that works because the function runs only on a
  // change, after the render has finished.
  const chooseDate = (id: string) => {
    setPicking(id === StudyDatePreset.CustomDate)
    const option = dates.find(date => date.id === id)
    // Picking the custom entry sets the default date for the time being. If the calendar is closed
    // without a choice, that default stays. An id that isn't in the list ends up there too.
    setDate(id === StudyDatePreset.CustomDate || !option ? defaultDate : option)
  }

  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    // The button is disabled in these cases as well; the check here holds however the submit was
    // set off.
    if (!isSearchable(values) || qidoStore.oBusy) return
    // Without a keyboard attached, taking the focus away closes the one on the screen, which would
    // cover the results.
    if (!hasKeyboard()) (document.activeElement as HTMLElement | null)?.blur()
    // The store gets a shallow copy, so putting another value into one of its fields leaves the
    // form's state alone.
    void qidoStore.submitForm({ ...values }, customDate)
  }

  const presets = Object.values(StudyDatePreset).map(id => ({ id, text: t(STUDY_DATE_PRESET_LABEL_KEYS[id]) }))
  // A custom date goes in front as an option of its own, so that the list has an entry to show for
  // it.
  const dates = customDate ? [toDateOption(customDate), ...presets] : presets
  const modalities = MODALITIES.map(id => ({ id, text: id === ANY ? t('forms.labels.any') : id }))
  // Tells the reader that collapsed fields still narrow the search. With only the study ID filled
  // in it is 1 when collapsed and 0 when expanded; spaces alone don't count.
  const hiddenCount = isExpanded ? 0 : EXPANDED.filter(field => values[field].trim()).length
  const isValid = isSearchable(values)

  // The popup finds its anchor by the id given to the date field, so the two must match. The
  // form's ref is already set then, because isPicking turns true only after a choice in the drawn
  // form.
  return (
    <form ref={form} className={styles.form} onSubmit={submit}>
      {NAMES.map(renderText)}
      <LabeledDropDownField
        id={QidoSearchField.StudyDate}
        label={t('forms.labels.study_date')}
        options={dates}
        value={values.StudyDate.id}
        onChange={chooseDate}
      />
      <LabeledDropDownField
        id={QidoSearchField.Modality}
        label={t('forms.labels.modality')}
        options={modalities}
        value={values.Modality.id}
        onChange={id => setState({ values: { ...values, Modality: { id, text: id } }, customDate })}
      />
      {NUMBERS.map(renderText)}
      {isExpanded && EXPANDED.map(renderText)}
      <QidoButton
        type="submit"
        disabled={!isValid || !serverId || qidoStore.oBusy}
        title={isValid ? undefined : t('forms.validation.at_least_one_field_required')}
      >
        {t('buttons.search')}
      </QidoButton>
      <QidoButton
        fillMode="flat"
        endIcon={isExpanded ? 'arrowUp' : 'arrowDown'}
        iconSize={14}
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
      >
        {t('buttons.expand_search')}
        {hiddenCount > 0 && <Count>{hiddenCount}</Count>}
      </QidoButton>
      {isPicking && (
        <Popup
          anchor={form.current!.querySelector<HTMLElement>(`#${QidoSearchField.StudyDate}`)!}
          label={t('forms.labels.study_date')}
          onClose={() => setPicking(false)}
        >
          <StudyCalendar
            date={customDate}
            onChoose={date => {
              setPicking(false)
              // A picked day is stored both as the selected option and as the custom date. With no
              // day the custom date is cleared, which also takes its entry out of the list, and
              // the default is selected.
              if (date) setDate(toDateOption(date), date)
              else setDate(defaultDate, null)
            }}
            onClose={() => setPicking(false)}
          />
        </Popup>
      )}
    </form>
  )
})
