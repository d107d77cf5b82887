import { composeMessage } from 'src/core/language/message-text'
import { PASSWORD_MIN_LENGTH } from './password-scale'

/** True or nothing: valid. A message key or false, which says nothing: invalid. */
type Verdict = boolean | string | undefined

type Limit = number | { value: number; message: string }

export type FieldRules = {
  required?: string | true
  minLength?: Limit
  maxLength?: Limit
  /** Blanks around the text belong to it. */
  isLiteral?: true
  // React Hook Form knows the type of each field's value; the table doesn't.
  // oxlint-disable-next-line typescript/no-explicit-any
  validate?: (value: any) => Verdict | Promise<Verdict>
}

export const key = (name: string) => `forms.errors.${name}`
export const limit = (value: number, name: string): Limit => ({ value, message: key(name) })
/** The message says the number. */
export const counted = (value: number, name: string): Limit => ({
  value,
  message: composeMessage(key(name), { count: value }),
})

export const mustBeTrue = (name: string) => (value: unknown) => value === true || key(name)
const mustHaveText = (name: string) => (value: string) => value.trim() !== '' || key(name)
/** What somebody needs before anything else of the app is there. */
export const SIGN_IN_RULES = {
  // No least length: an account with a shorter name exists, and must not be kept out by its own sign-in form.
  loginUsername: {
    required: key('username_blank'),
    maxLength: counted(128, 'username_long'),
    validate: mustHaveText('username_blank'),
  },
  guestName: {
    required: key('guest_name_required'),
    minLength: limit(3, 'guest_short'),
    maxLength: limit(30, 'guest_long'),
    validate: mustHaveText('guest_name_required'),
  },
  password: {
    required: key('password_blank'),
    minLength: counted(PASSWORD_MIN_LENGTH, 'password_too_short'),
    isLiteral: true,
  },
  terms: { required: key('terms_required'), validate: mustBeTrue('accept_terms') },
} satisfies Record<string, FieldRules>
