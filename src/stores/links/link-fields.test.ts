/*
 * Checks how the parameters of a link become typed values or a list of errors. The helper `read`
 * answers with the values when there are no errors, and otherwise with short pairs of message and
 * options. Its lookup of accounts knows a single id.
 */
import { expect, it } from 'vitest'
import { AUTH_LINK_FIELDS, COM_LINK_FIELDS, readLinkFields, type UrlFields } from './link-fields'

const KNOWN = '1000000000000014'
/**
 * The three flags are written in three ways, as a boolean, a number and a string, and all have to
 * be understood.
 */
const talk = { t: 'co', v: true, a: 0, c: '1', i: KNOWN }
const signUp = { t: 'au', a: 'register' }

const read = async (fields: UrlFields, params: object) => {
  const { values, errors } = await readLinkFields({ ...params }, fields, async id => id === KNOWN)
  return errors.length ? errors.map(({ error }) => [error.message.replace('forms.errors.', ''), error.options]) : values
}

// The inviter 'gone' passes since `i` is optional for a registration, and an optional id is never
// looked up. For a talk it is required, so 'nobody' is refused.
it.each<[string, UrlFields, object, unknown]>([
  ['flags of every kind', COM_LINK_FIELDS, talk, { t: 'co', v: true, a: false, c: true, i: KNOWN }],
  ['what is unknown or null', COM_LINK_FIELDS, { ...talk, v: null, x: 1 }, { t: 'co', a: false, c: true, i: KNOWN }],
  ['an empty date', COM_LINK_FIELDS, { ...talk, cd: '' }, expect.objectContaining({ cd: 0 })],
  [
    'no date',
    COM_LINK_FIELDS,
    { ...talk, cd: 'abc' },
    [['field_date_value_not_correct', { fieldName: 'cd', field: 'cd=abc' }]],
  ],
  [
    'several faults',
    COM_LINK_FIELDS,
    { t: 'co', v: 'yes', c: '1', i: 'nobody' },
    [
      ['field_bool_value_not_correct', { fieldName: 'v', field: 'v=yes' }],
      ['field_not_provided', { fieldName: 'a' }],
      ['field_user_id_value_not_correct_user', undefined],
    ],
  ],
  ['an inviter who is gone', AUTH_LINK_FIELDS, { ...signUp, i: 'gone' }, { ...signUp, i: 'gone' }],
  [
    'another purpose',
    AUTH_LINK_FIELDS,
    { t: 'au', a: 'login' },
    [['field_string_match_value_not_correct', { fieldName: 'a' }]],
  ],
  [
    'what every object has',
    AUTH_LINK_FIELDS,
    Object.create({ t: 'au', a: 'register' }) as object,
    [
      ['field_not_provided', { fieldName: 't' }],
      ['field_not_provided', { fieldName: 'a' }],
    ],
  ],
])('%s', async (_, fields, params, expected) => {
  expect(await read(fields, params)).toEqual(expected)
})

it('an inviter whom nobody could ask about isn’t called gone', async () => {
  const failure = { message: 'flash.errors.no_connection' }
  const { errors } = await readLinkFields(talk, COM_LINK_FIELDS, async () => failure)
  // The lookup's own error has to come through unchanged: a lost connection says nothing about
  // whether the account exists.
  expect(errors.map(({ error }) => error)).toEqual([failure])
})
