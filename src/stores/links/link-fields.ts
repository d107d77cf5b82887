/*
 * Turns the raw parameters of a link into typed values, guided by a table that names each field,
 * its type and whether it is required. `readLinkFields` checks the fields of a table side by side;
 * each value becomes text first, so that `true`, `1` and '1' are read alike. A faulty field adds
 * an error and doesn't stop the others, so a caller may get values and errors together and has to
 * look at both.
 */
import type { ErrorEntry } from 'src/core/failures/error-queues'
import { AUTH_LINK_TYPE, COM_LINK_TYPE, type LinkParams } from './app-links'

export enum UrlFieldType {
  Boolean = 'Boolean',
  Date = 'Date',
  String = 'String',
  UserId = 'UserId',
  StringMatch = 'StringMatch',
}

export type UrlField = { required: boolean; fieldType: UrlFieldType; matchValues?: readonly string[] }
export type UrlFields = Readonly<Record<string, UrlField>>
export type LinkValues = Readonly<Record<string, string | number | boolean>>

/** `fieldInfo` is absent when the whole link is wrong. */
export type UrlValidateError = { fieldInfo?: UrlField; error: Pick<ErrorEntry, 'message' | 'options'> }

/**
 * Renamed because `String` and its like would otherwise hide the globals that the functions below
 * call.
 */
const { Boolean: Flag, Date: Time, String: Text, UserId, StringMatch } = UrlFieldType
const required = (fieldType: UrlFieldType, matchValues?: readonly string[]) => ({
  required: true,
  fieldType,
  matchValues,
})
const optional = (fieldType: UrlFieldType) => ({ required: false, fieldType })

/** Whoever opens an invitation of their own is told so. */
export const OWN_LINK = 'forms.errors.receiver_id_is_me'

export enum AuthLinkMode {
  Register = 'register',
}

/** A link that invites to a talk: who invites, and what they allow. */
export const COM_LINK_FIELDS: UrlFields = {
  t: required(StringMatch, [COM_LINK_TYPE]),
  v: required(Flag),
  a: required(Flag),
  c: required(Flag),
  i: required(UserId),
  re: optional(Flag),
  cc: optional(Text),
  cd: optional(Time),
  tp: optional(Text),
}

/** A link to the registration, with what is known of the person. */
export const AUTH_LINK_FIELDS: UrlFields = {
  t: required(StringMatch, [AUTH_LINK_TYPE]),
  a: required(StringMatch, Object.values(AuthLinkMode)),
  i: optional(UserId),
  fn: optional(Text),
  ln: optional(Text),
  em: optional(Text),
}

type Checked =
  { success: true; value: string | number | boolean } | { success: false; error: UrlValidateError['error'] }

const refuse = (name: string, options?: Record<string, string>): Checked => ({
  success: false,
  error: { message: `forms.errors.${name}`, options },
})

/** Asks the back end whether an account has this id, and tells why there was no answer. */
export type FindAccount = (id: string) => Promise<boolean | UrlValidateError['error']>

async function check(name: string, text: string, field: UrlField, findAccount: FindAccount): Promise<Checked> {
  const described = { fieldName: name, field: `${name}=${text}` }
  switch (field.fieldType) {
    case Flag:
      return ['0', '1'].includes(text)
        ? { success: true, value: text === '1' }
        : refuse('field_bool_value_not_correct', described)
    case Time:
      // `Number('')` is 0, so an empty date is accepted as 0, while 'abc' gives NaN and is
      // refused.
      return Number.isNaN(Number(text))
        ? refuse('field_date_value_not_correct', described)
        : { success: true, value: Number(text) }
    case StringMatch:
      return field.matchValues?.includes(text)
        ? { success: true, value: text }
        : refuse('field_string_match_value_not_correct', { fieldName: name })
    case UserId: {
      // Only a required id costs a question. An optional one is taken as it stands, so its account
      // may no longer exist.
      const found = !field.required || (await findAccount(text))
      // Compared with `true` itself, because an error object is truthy too and means that there
      // was no answer. It is handed on in the next line, and only false leads to a refusal.
      if (found === true) return { success: true, value: text }
      if (found) return { success: false, error: found }
      return name === 'i'
        ? refuse('field_user_id_value_not_correct_user')
        : refuse('field_user_id_value_not_correct', described)
    }
    case Text:
      return { success: true, value: text }
  }
}

const serialize = (value: unknown): string => (typeof value === 'boolean' ? (value ? '1' : '0') : String(value))

/** Reads all fields at once; the errors stand in the order of the table, those that took a question last. */
export async function readLinkFields(
  params: LinkParams,
  fields: UrlFields,
  findAccount: FindAccount,
): Promise<{ values: LinkValues; errors: UrlValidateError[] }> {
  const read = async ([name, fieldInfo]: [string, UrlField]) => {
    // Only the link's own parameters count, not what an object inherits, such as `constructor`.
    const isThere = Object.hasOwn(params, name)
    // A null is dropped without an error even where the field is required; only a required field
    // that is absent altogether is reported. So a caller can't rely on each required value being
    // there.
    if (isThere ? params[name] === null : !fieldInfo.required) return null
    const checked = isThere
      ? await check(name, serialize(params[name]), fieldInfo, findAccount)
      : refuse('field_not_provided', { fieldName: name })
    return { name, fieldInfo, checked, isAsked: isThere && fieldInfo.fieldType === UserId }
  }
  const values: Record<string, string | number | boolean> = {}
  const errors: UrlValidateError[] = []
  // `Promise.all` keeps the order of the table, whichever answer comes first.
  const results = (await Promise.all(Object.entries(fields).map(read))).filter(result => result !== null)
  // The sort is stable, so only the ids move, to the end. With a faulty `i` and a faulty `cd`, the
  // error for `cd` comes first, though `i` stands before it in the table.
  for (const { name, fieldInfo, checked } of results.sort((a, b) => Number(a.isAsked) - Number(b.isAsked))) {
    if (checked.success) values[name] = checked.value
    else errors.push({ fieldInfo, error: checked.error })
  }
  return { values, errors }
}
