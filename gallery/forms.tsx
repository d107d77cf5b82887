/*
 * Builds a gallery column of form fields that can really be typed into, locked and switched. The
 * fields take their value from outside, so a small wrapper keeps it and passes value and onChange
 * down through a render function. A second wrapper does the same for the lock of lockable fields
 * and sits inside the first, so both sets of props meet on one field. The finished list is wrapped
 * once more for spacing before it is exported.
 */
import { type ReactNode, useState } from 'react'
import { LANGUAGE_OPTIONS } from 'src/core/language/languages'
import { COUNTRIES, getPlaceLabel } from 'src/core/places/places'
import type { UploadedFile } from 'src/core/media/uploaded-file'
import { Checkbox } from 'src/components/UI/Checkbox/Checkbox'
import { DatePicker } from 'src/components/UI/DatePicker/DatePicker'
import { Input } from 'src/components/UI/Input/Input'
import {
  LockableInput,
  LockablePhoneNumberInput,
  LockableTagsInput,
} from 'src/components/UI/lockable-fields/lockable-fields'
import { PasswordInput } from 'src/components/UI/PasswordInput/PasswordInput'
import { PhoneInput } from 'src/components/UI/PhoneInput/PhoneInput'
import { RadioButtonGroup, RadioButtonIconGroup } from 'src/components/UI/RadioButton/RadioButtonGroup'
import { MultipleSelect } from 'src/components/UI/Select/MultipleSelect'
import { Select } from 'src/components/UI/Select/Select'
import { Switcher } from 'src/components/UI/Switcher/Switcher'
import { Toggle } from 'src/components/UI/Switcher/Toggle'
import { TagsInput } from 'src/components/UI/TagsInput/TagsInput'
import { TextArea } from 'src/components/UI/TextArea/TextArea'
import { IconTheme, ThemedIcon } from 'src/components/UI/ThemedIcon/ThemedIcon'
import { CertificatesUploadInput } from 'src/components/UI/file-upload/CertificatesUploadInput'
import { VerificationCodeInput } from 'src/components/UI/VerificationCodeInput/VerificationCodeInput'
import type { Section } from './main'

/**
 * The pair of props that a field is controlled by. Spreading it onto a field connects both at
 * once, and the shared type parameter keeps the value and its handler in agreement.
 */
type State<Value> = { value: Value; onChange: (value: Value) => void }

/** A field that keeps its own value, as a form does for it. */
function Live<Value>({ start, children }: { start: Value; children: (state: State<Value>) => ReactNode }) {
  // The start value counts only for the first render. The setter itself serves as onChange, and
  // React calls a function passed to it as an updater, so this suits strings, booleans and arrays
  // but not values that are functions.
  const [value, onChange] = useState(start)
  return children({ value, onChange })
}

/**
 * Lets the list below call a function instead of writing the element out. Each call creates an
 * element with its own state, so two fields never share a value. The comma after the type
 * parameter is needed in a tsx file, where the bare form would be read as a tag.
 */
const live = <Value,>(start: Value, children: (state: State<Value>) => ReactNode) => (
  <Live start={start}>{children}</Live>
)

/**
 * Starts unlocked and flips with each click on the lock button. The typed text lives in the
 * wrapper outside, so locking and unlocking does not lose it. The props are handed over as a plain
 * object type, which means the type checker does not compare their names with those of the field.
 */
function Lock({ children }: { children: (lock: object) => ReactNode }) {
  const [locked, setLocked] = useState(false)
  return children({ locked, editable: true, onLockButtonClick: () => setLocked(!locked) })
}

/**
 * The two entries marked as children directly follow the company entry. The select example starts
 * on one of them, so a child is also seen as the chosen value.
 */
const ACCOUNT_TYPES = [
  { value: 'private', label: 'Private user' },
  { value: 'company', label: 'Company' },
  { value: 'department', label: 'Department', isChild: true },
  { value: 'business', label: 'Business user', isChild: true },
]
/**
 * The place code serves as value and as flag, so the start value of the country field has to be
 * such a code, as 'DE' is. The labels are worked out once, when the module loads.
 */
const COUNTRY_OPTIONS = COUNTRIES.map(place => ({
  value: place.code,
  label: getPlaceLabel(place),
  flagCode: place.code,
}))
/**
 * Marks the first three options as preferred, those with index 0, 1 and 2, whatever languages
 * stand there. Reordering the source list changes which ones they are.
 */
const LANGUAGES = LANGUAGE_OPTIONS.map((option, index) => ({ ...option, isPreferred: index < 3 }))
/**
 * A long list to try the select with. The values are strings from "0" to "4999", and the ward is
 * the remainder by 7, so index 10 gives "Clinic 10 (Ward 3)". Ward numbers repeat, which lets a
 * search for one match many entries.
 */
const MANY = Array.from({ length: 5000 }, (_, index) => ({
  value: `${index}`,
  label: `Clinic ${index} (Ward ${index % 7})`,
}))

/**
 * The state is spread after the fixed props and the lock after the state, so on a shared name the
 * later one wins. Fields without a wrapper have a fixed value or none and show disabled, locked or
 * partial forms. Some fields carry a fixed error key, which stays whatever is typed, because
 * nothing here validates. The upper limit of the birth date is made anew on each render, so it
 * follows the clock as far as renders happen.
 */
const fields: Section[] = [
  {
    title: 'Text field',
    content: (
      <>
        {live('', state => (
          <Input name="username" label="Username" required {...state} />
        ))}
        {live('ruth.albers@', state => (
          <Input name="email" label="E-mail" error="forms.errors.invalid_email" {...state} />
        ))}
        <Input name="city" label="City" value="Kiel" disabled />
        {live('Hafenstraße 12', state => (
          <Lock>{lock => <LockableInput name="street" label="Street" {...state} {...lock} />}</Lock>
        ))}
        <LockableInput
          name="mail"
          label="Private e-mail"
          value="ruth@example.org"
          locked
          onEditButtonClick={() => {}}
        />
        {live('Three buttons', state => (
          <Input
            name="icons"
            label="Buttons"
            rightIcons={[
              { icon: 'refresh', tooltip: 'Again' },
              { icon: 'edit', tooltip: 'Change' },
              { icon: 'times', tooltip: 'Clear' },
            ]}
            {...state}
          />
        ))}
      </>
    ),
  },
  {
    title: 'Password with meter',
    content: (
      <>
        {live('abc', state => (
          <PasswordInput
            name="new1"
            label="New password"
            withMeter
            error="forms.errors.password_too_short"
            {...state}
          />
        ))}
        {live('', state => (
          <PasswordInput name="new2" label="Another password" withMeter {...state} />
        ))}
        <PasswordInput name="old" label="Password" disabled hideVisibilityIcon onEditButtonClick={() => {}} />
      </>
    ),
  },
  {
    title: 'Text area',
    content: live('Prefers calls after 16:00. Brings her daughter to appointments.', state => (
      <TextArea name="notes" label="Personal notes" {...state} />
    )),
  },
  {
    title: 'Select',
    content: (
      <>
        {live('department', state => (
          <Select name="account" label="Account type" options={ACCOUNT_TYPES} {...state} />
        ))}
        {live('DE', state => (
          <Select name="country" label="Country" options={COUNTRY_OPTIONS} searchable clearable {...state} />
        ))}
        {live('', state => (
          <Select name="clinic" label="5,000 clinics" options={MANY} searchable {...state} />
        ))}
        {live(['de', 'ru', 'tr'], state => (
          <MultipleSelect name="languages" label="Spoken languages" options={LANGUAGES} isSearchable {...state} />
        ))}
      </>
    ),
  },
  {
    title: 'Tags',
    content: (
      <>
        {live(['radiology', 'second opinion'], state => (
          <TagsInput name="tags" label="Keywords" limit={40} {...state} />
        ))}
        {live<string[]>([], state => (
          <Lock>{lock => <LockableTagsInput name="tags2" label="Keywords" required {...state} {...lock} />}</Lock>
        ))}
      </>
    ),
  },
  {
    title: 'Phone number, date',
    content: (
      <>
        {live('494315550110', state => (
          <PhoneInput label="Phone" {...state} />
        ))}
        {live('', state => (
          <Lock>
            {lock => (
              <LockablePhoneNumberInput name="mobile" label="Mobile phone" defaultCountry="at" {...state} {...lock} />
            )}
          </Lock>
        ))}
        {live('1961-11-02', state => (
          <DatePicker name="birth" label="Date of birth" max={new Date()} {...state} />
        ))}
      </>
    ),
  },
  {
    title: 'Code from the e-mail',
    content: live('407', state => <VerificationCodeInput {...state} />),
  },
  {
    title: 'Checkbox, one of several',
    content: (
      <>
        {live(false, state => (
          <Checkbox name="off" label="Off" {...state} />
        ))}
        {live(true, state => (
          <Checkbox name="on" label="On" {...state} />
        ))}
        <Checkbox name="some" label="Some" partial />
        <Checkbox name="disabled" label="Disabled" value disabled />
        {live('this', state => (
          <RadioButtonGroup
            name="logout"
            useRawLabel
            items={[
              { id: 'this', value: 'this', label: 'Log out this account' },
              { id: 'all', value: 'all', label: 'Log out all accounts' },
            ]}
            {...state}
          />
        ))}
        {live('fair', state => (
          <RadioButtonIconGroup
            name="quality"
            useRawLabel
            items={[
              { id: 'poor', value: 'poor', label: 'Poor', img: face('error', IconTheme.Danger) },
              { id: 'fair', value: 'fair', label: 'Fair', img: face('warning', IconTheme.Warning) },
              { id: 'good', value: 'good', label: 'Good', img: face('emoticons', IconTheme.Success) },
            ]}
            {...state}
          />
        ))}
      </>
    ),
  },
  {
    title: 'Switch',
    content: (
      <>
        {live(true, state => (
          <Switcher name="s1" label="On" {...state} />
        ))}
        <Switcher name="s2" label="Disabled" disabled />
        {live(false, state => (
          <Toggle name="s3" label="Play sounds" labelFirst description="For calls and new messages." {...state} />
        ))}
      </>
    ),
  },
  {
    title: 'Documents',
    content: live<UploadedFile[]>([], state => (
      <Lock>
        {lock => (
          <CertificatesUploadInput
            name="certificates"
            required
            maxCertificationDocuments={3}
            maxSize={10485760}
            {...state}
            {...lock}
          />
        )}
      </Lock>
    )),
  },
]

/**
 * Has to remain a function declaration. The list above calls it while the module loads, which
 * works because declarations are hoisted; a const arrow function in this place would throw at that
 * moment.
 */
function face(icon: 'error' | 'warning' | 'emoticons', theme: IconTheme) {
  // Returns a component and not an element, so the radio group can pass in whether its item is
  // selected and the icon is drawn active or not.
  return ({ selected }: { selected: boolean }) => <ThemedIcon icon={icon} theme={theme} active={selected} />
}

/** As far apart as in the app's forms. */
const sections = fields.map(({ title, content }) => ({
  title,
  content: <div style={{ display: 'grid', gap: 12 }}>{content}</div>,
}))

/**
 * Exports the wrapped list and not the raw fields; both have the same titles in the same order.
 */
export default sections
