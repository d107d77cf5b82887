/*
 * Checks the rule table by running it through React Hook Form itself, so that the rules are tested
 * together with the order in which the library applies them. `check` turns one rule and one value
 * into a message, and `CASES` lists what is expected, mostly at the edges of a range. Rules whose
 * outcome doesn't fit the table's common message prefix have a test of their own.
 */
import { createFormControl } from 'react-hook-form'
import { writeDate } from 'src/core/time/date-text'
import { type UploadedFile, UploadMimeType } from 'src/core/media/uploaded-file'
import { expect, test } from 'vitest'
import { FORM_RULES, type FieldRules } from './form-rules'

/** What React Hook Form makes of a rule: the message, "" for one without a text, null where the value is fine. */
async function check(rules: FieldRules, value: unknown): Promise<string | null> {
  // A form without React: `createFormControl` validates without anything being rendered.
  const form = createFormControl<{ field: unknown }>({ defaultValues: { field: value } })
  // `trigger` finds the rules through the registered field, so this has to come first.
  form.register('field', rules)
  const isValid = await form.trigger('field')
  // A rule that fails without a text still makes the form invalid; the empty string keeps that
  // apart from null, which means valid.
  return isValid ? null : (form.getFieldState('field').error?.message ?? '')
}

/**
 * A day counted from today, because the birth date rule compares with the clock. `setDate` carries
 * over the end of a month by itself.
 */
const inDays = (days: number) => {
  const date = new Date()
  date.setDate(date.getDate() + days)
  return writeDate(date)
}

const MB = 1024 * 1024
/**
 * Stand for uploads by size and type alone, which is all the certificate rule reads of them.
 */
const files = (...sizes: number[]) =>
  sizes.map(size => ({ size, type: UploadMimeType.ImagePng }) as Partial<UploadedFile>)

const birthDate = FORM_RULES.birthDate('dd/MM/yyyy')
const certificates = FORM_RULES.certificates(3)
const { requiredEmail, optionalEmail, postalCode, keywords } = FORM_RULES

const CASES: [name: string, rules: FieldRules, value: unknown, message: string | null][] = [
  ['birth date', birthDate, '', 'birth_date_required'],
  ['birth date', birthDate, '1870-01-01', null],
  ['birth date', birthDate, '1869-12-31', 'too_past_birth_date?min_date=01/01/1870'],
  ['birth date', FORM_RULES.birthDate('dd.MM.yyyy'), '1869-12-31', 'too_past_birth_date?min_date=01.01.1870'],
  ['birth date', birthDate, inDays(0), null],
  ['birth date', birthDate, inDays(1), 'future_birth_date'],
  ['birth date', birthDate, '2020-02-30', 'date_format'],

  ['postal code', postalCode, 'AB12', null],
  ['postal code, British', postalCode, 'SW1A 1AA', null],
  ['postal code, Dutch', postalCode, '1012 AB', null],
  ['postal code, Polish', postalCode, '00-950', null],
  ['postal code, Portuguese', postalCode, '1100-148', null],
  ['postal code, Japanese', postalCode, '100-0001', null],
  ['postal code', postalCode, 'AB--12', 'postal_code_invalid'],
  ['postal code', postalCode, '<b>12', 'postal_code_invalid'],
  ['postal code, Icelandic', postalCode, '101', null],
  ['postal code', postalCode, '12', 'postal_code_too_short'],

  ['e-mail', requiredEmail, '', 'email_blank'],
  ['e-mail', requiredEmail, 'a@b', 'email_short'],
  ['e-mail', requiredEmail, 'ruth.albers@clinic.example.org', null],
  ['e-mail', requiredEmail, "o'neil+lab@x-ray.de", null],
  ['e-mail', requiredEmail, 'name@clinic.hospital', null],
  ['e-mail', requiredEmail, 'name@clinic.h', 'invalid_email'],
  ['e-mail', requiredEmail, 'ruth..albers@clinic.org', 'invalid_email'],
  ['e-mail', requiredEmail, '.ruth@clinic.org', 'invalid_email'],
  ['e-mail', requiredEmail, 'ruth@clinic.org, anna@clinic.org', 'invalid_email'],
  ['e-mail', requiredEmail, `${'a'.repeat(250)}@b.org`, null],
  ['e-mail', requiredEmail, `${'a'.repeat(251)}@b.org`, 'email_long'],
  ['public e-mail', { ...optionalEmail, required: undefined }, '', null],
  ['public e-mail', optionalEmail, 'a@b', 'email_short'],

  ['keywords', keywords, ['x'], 'keywords_too_short'],
  ['keywords', keywords, ['ct'], null],

  ['certificates', certificates, files(), 'certificates_required'],
  ['certificates', certificates, files(3 * MB, 3 * MB, 4 * MB), null],
  ['certificates', certificates, files(4 * MB, 4 * MB, 4 * MB), 'attachments_size?count=10\u00a0MB'],
  [
    'certificates',
    certificates,
    [{ size: 1, type: UploadMimeType.VideoMp4 }],
    'types_allowed?allowed_types=pdf, jpeg, png, webp',
  ],

  ['user name at sign-in', FORM_RULES.loginUsername, 'ben', null],
  ['only blanks as user name', FORM_RULES.loginUsername, '   ', 'username_blank'],
  ['new user name', FORM_RULES.username, 'ruth123', 'username_too_short?count=8'],
  ['password', FORM_RULES.password, '1234567', 'password_too_short?count=8'],
  ['terms', FORM_RULES.terms, false, 'terms_required'],
  ['code', FORM_RULES.verificationCode(), '12345', 'v_code_length?count=6'],
  ['code', FORM_RULES.verificationCode(4), '1234', null],
]

// `&&` lets null through unprefixed. `%#` adds the index, as several cases share a name.
test.each(CASES)('%s %#: %o %j is %s', async (_, rules, value, message) => {
  expect(await check(rules, value)).toBe(message && `forms.errors.${message}`)
})

// Four files of one byte break the count alone, and their message lies under `flash.messages`,
// outside the prefix that the table adds.
test('too many documents, and rules without a message', async () => {
  expect(await check(certificates, files(1, 1, 1, 1))).toBe(
    'flash.messages.too_many_certificates?max_certificates_number=3',
  )
  expect(await check(FORM_RULES.arrayNotEmpty, [])).toBe('')
  expect(await check(FORM_RULES.account, '')).toBe('')
  expect(await check(FORM_RULES.deviceName, 'x')).toBe('')
})
