/*
 * Collects the validation rules of the forms in one table, in the shape React Hook Form takes and
 * `checkValue` reads as well. Most entries are plain data; those that depend on a language, a
 * length or a number of files are functions that return such data. A `validate` answers true for a
 * good value and otherwise a message key, into which `composeMessage` puts parameters where the
 * text needs them. Whether a field may stay empty is mostly left to `required`, so a form can make
 * a field optional by dropping that one property.
 */
import { VERIFICATION_CODE_LENGTH } from 'src/core/accounts/account-types'
import { DATE_VALUE_FORMAT, readDate, writeDate } from 'src/core/time/date-text'
import { EMAIL_PATTERN } from 'src/core/addresses/email-pattern'
import { isOpenableUrl } from 'src/core/addresses/external-url'
import { describeFileSize } from 'src/core/media/file-size'
import { composeMessage } from 'src/core/language/message-text'
import { type UploadedFile, UploadMimeType } from 'src/core/media/uploaded-file'
import { counted, type FieldRules, key, limit, mustBeTrue, SIGN_IN_RULES } from './sign-in-rules'

export type { FieldRules } from './sign-in-rules'

/**
 * Months count from 0, so this is the first of January. The day itself is still accepted.
 */
export const EARLIEST_BIRTH_DATE = new Date(1870, 0, 1)
/**
 * In bytes, for all certificates of a field together and not for each one.
 */
export const MAX_CERTIFICATES_SIZE = 10 * 1024 * 1024
/**
 * The keys decide which types are accepted, the values are the words that the message shows for
 * them. A new type needs just an entry here.
 */
const CERTIFICATE_TYPES: Partial<Record<UploadMimeType, string>> = {
  [UploadMimeType.ApplicationPdf]: 'pdf',
  [UploadMimeType.ImageJpeg]: 'jpeg',
  [UploadMimeType.ImagePng]: 'png',
  [UploadMimeType.ImageWebP]: 'webp',
}

/**
 * True or a message key, so a `validate` can return the result as it is.
 */
const isEmail = (value: string) => EMAIL_PATTERN.test(value) || key('invalid_email')

/** Every field of every form. */
export const FORM_RULES = {
  ...SIGN_IN_RULES,
  deviceName: { minLength: 2, maxLength: 64 },
  avatar: { required: key('avatar_blank') },
  arrayNotEmpty: { validate: (value: unknown) => Array.isArray(value) && value.length > 0 },
  additionalAddress: {
    required: key('additional_address_blank'),
    minLength: limit(2, 'additional_address_short'),
    maxLength: limit(256, 'additional_address_long'),
  },
  characteristics: {
    required: key('characteristics_blank'),
    minLength: limit(2, 'characteristics_too_short'),
    maxLength: limit(1028, 'characteristics_long'),
  },
  salutation: {
    required: key('salutation_required'),
    minLength: limit(2, 'salutation_short'),
    maxLength: limit(64, 'salutation_long'),
  },
  username: {
    required: key('username_blank'),
    minLength: counted(8, 'username_too_short'),
    maxLength: counted(128, 'username_long'),
  },
  organizationConfirmation: {
    required: key('organization_confirmation_required'),
    validate: mustBeTrue('accept_organization_confirmation'),
  },
  accountPrivacy: { required: key('privacy_blank') },
  account: { required: true, minLength: 6, maxLength: 128 },
  optionalEmail: {
    required: key('email_blank'),
    maxLength: limit(256, 'email_long'),
    // An empty address passes here, which leaves the decision to `required`. `a@b` has three
    // characters and is called too short before the pattern is asked.
    validate: (value?: string) => !value || (value.length < 5 ? key('email_short') : isEmail(value)),
  },
  requiredEmail: {
    required: key('email_blank'),
    minLength: limit(5, 'email_short'),
    maxLength: limit(256, 'email_long'),
    // `test` would turn undefined into the word "undefined", hence the empty text in its place.
    validate: (value?: string) => isEmail(value ?? ''),
  },
  phone: {
    required: key('phone_blank'),
    minLength: limit(4, 'number_too_short'),
    maxLength: limit(32, 'phone_long'),
  },
  mobile_phone: { minLength: limit(4, 'mobile_phone_too_short'), maxLength: limit(32, 'phone_long') },
  corporateName: { required: key('name_blank'), maxLength: limit(256, 'name_long') },
  firstName: { required: key('first_name_blank'), maxLength: limit(128, 'first_name_long') },
  lastName: { required: key('last_name_required'), maxLength: limit(128, 'last_name_long') },
  title: {
    required: key('title_required'),
    minLength: limit(2, 'title_short'),
    maxLength: limit(128, 'title_long'),
  },
  position: {
    required: key('position_blank'),
    minLength: limit(2, 'position_short'),
    maxLength: limit(100, 'position_long'),
  },
  sex: { required: key('sex_required') },
  commercialRegisterCourt: {
    required: key('commercial_register_court_required'),
    minLength: limit(2, 'commercial_register_court_short'),
    maxLength: limit(128, 'commercial_register_court_long'),
  },
  companyRegistrationNumber: {
    required: key('company_registration_number_required'),
    minLength: limit(2, 'company_registration_number_short'),
    maxLength: limit(64, 'company_registration_number_long'),
  },
  additionalCorporateInfo: {
    required: key('additional_corporate_info_required'),
    maxLength: limit(128, 'additional_corporate_info_too_long'),
  },
  spokenLanguages: { required: key('spoken_languages_blank') },
  keywords: {
    required: key('keywords_blank'),
    // Measures the joined list, so what fails is a single keyword of one character: `['x']` gives
    // 1, `['ct']` gives 2, and `['a', 'b']` gives 3 with its comma. An empty list gives 0 and is
    // left to `required`.
    validate: (value?: string[]) => value?.join(',').length !== 1 || key('keywords_too_short'),
  },
  imprintInfo: { required: key('imprint_info_required'), maxLength: limit(500, 'imprint_too_long') },
  admins: { required: key('admins_must_be_selected') },
  /** `displayFormat`: how the language writes dates. */
  birthDate: (displayFormat: string) => ({
    required: key('birth_date_required'),
    // The value comes in the fixed `DATE_VALUE_FORMAT`, whatever the language; `displayFormat`
    // serves the message alone.
    validate: (value?: string) => {
      if (!value) return true
      const date = readDate(value, DATE_VALUE_FORMAT)
      // Also catches days that the calendar lacks, such as 2020-02-30. The comparisons below need
      // a real date.
      if (!date) return key('date_format')
      if (date < EARLIEST_BIRTH_DATE) {
        return composeMessage(key('too_past_birth_date'), { min_date: writeDate(EARLIEST_BIRTH_DATE, displayFormat) })
      }
      // The clock is read at each check, so a form left open past midnight knows the new day.
      // Today is accepted, tomorrow isn't.
      return date <= new Date() || key('future_birth_date')
    },
  }),
  region: { required: key('region_required') },
  country: { required: key('country_blank') },
  cityRequired: {
    required: key('city_blank'),
    minLength: limit(2, 'city_too_short'),
    maxLength: limit(64, 'city_long'),
  },
  streetRequired: {
    required: key('street_blank'),
    minLength: limit(2, 'street_too_short'),
    maxLength: limit(64, 'street_long'),
  },
  postalCode: {
    required: key('postal_code_blank'),
    minLength: limit(3, 'postal_code_too_short'),
    maxLength: limit(10, 'postal_code_too_long'),
    // Groups of letters and digits, joined by one blank or one hyphen each: `SW1A 1AA` and
    // `00-950` pass, `AB--12` fails because nothing stands between its hyphens. An empty value
    // passes, for forms that don't require it.
    validate: (value?: string) => !value || /^[a-z\d]+(?:[ -][a-z\d]+)*$/i.test(value) || key('postal_code_invalid'),
  },
  company: { required: key('company_must_be_selected') },
  department: { required: key('department_id_blank') },
  economicSector: { required: key('economy_sector_required') },
  authHelpChoice: { required: key('select_case') },
  feedbackChoice: { required: key('select_feedback') },
  feedbackComments: { maxLength: limit(512, 'feedback_comments_long') },
  // Sets a least length and no greatest one: a longer code would pass, so keeping to the length is
  // up to the input.
  verificationCode: (length = VERIFICATION_CODE_LENGTH) => ({
    required: key('v_code_required'),
    minLength: counted(length, 'v_code_length'),
  }),
  certificates: (max: number) => ({
    required: key('certificates_required'),
    // The checks run from count to total size to type, and the first that fails gives the message.
    // Four files of one byte each are thus too many, whatever their types.
    validate: (files?: UploadedFile[]) => {
      if (!files) return true
      if (files.length > max) {
        return composeMessage('flash.messages.too_many_certificates', { max_certificates_number: max })
      }
      // Exactly the maximum is still accepted.
      if (files.reduce((sum, { size }) => sum + size, 0) > MAX_CERTIFICATES_SIZE) {
        return composeMessage(key('attachments_size'), { count: describeFileSize(MAX_CERTIFICATES_SIZE) })
      }
      // Read from the same table as the check below, so the message can't name other types than
      // those accepted.
      const allowed = Object.values(CERTIFICATE_TYPES).join(', ')
      return (
        files.every(({ type }) => type in CERTIFICATE_TYPES) ||
        composeMessage(key('types_allowed'), { allowed_types: allowed })
      )
    },
  }),
  homepage: { required: key('homepage_blank') },
  link: {
    // Without a `required`, this tells both faults apart itself: nothing but blanks means that the
    // link is missing, anything else that it can't be opened. It needs a string, so the field has
    // to start with an empty one.
    validate: (value: string) => (value.trim() ? isOpenableUrl(value) || key('url_is_not_correct') : key('url_blank')),
  },
} satisfies Record<string, FieldRules | ((parameter: never) => FieldRules)>
