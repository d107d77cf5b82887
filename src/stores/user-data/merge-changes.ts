/*
 * Joins an edited form with what was saved while it was open. `mergeChanges` compares the form now
 * with the form as it was filled; fields that differ keep the form's value, the others take the
 * newer one. Administrators, documents, private fields and switches are merged item by item
 * instead, through `mergeItems`. The switches are settled early, because the company's fields in
 * the result follow from them. None of the three states given is altered.
 */
import { compareStructural } from 'mobx'
import { COMPANY_FIELDS, type UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import type { UserField, UserFormValues } from './form-values'

/** An account as its form holds it. */
export type AccountState = {
  formValues: UserFormValues
  privateFields: readonly UserField[]
  connectionIds: Readonly<Partial<Record<UserField, string>>>
  /** Fields whose values are the company's. */
  useCompanyInfoFields: ReadonlySet<UserField>
  useCompanyInfoSlugs: ReadonlySet<UseCompanyInfoSlug>
}

/** A region is one of its country's, a department one of its company's. */
const BELONGS_WITH: Partial<Record<UserField, UserField>> = {
  country: 'region',
  region: 'country',
  department: 'company',
}

/**
 * Reduces people and documents to their ids, so a contact with a newer date is no change. Order
 * still counts in the comparison.
 */
const identify = (value: unknown) =>
  Array.isArray(value)
    ? value.map((item: string | { id: string }) => (typeof item === 'string' ? item : item.id))
    : value

/**
 * With a, b before, a, c now and b, d newer, the result is d, c: b was removed here, a elsewhere,
 * and both additions stay. An item added on both sides comes once, in its newer form.
 */
const mergeItems = <T>(before: readonly T[], now: readonly T[], newer: readonly T[], getKey: (item: T) => unknown) => {
  const [known, kept, there] = [before, now, newer].map(items => new Set(items.map(getKey)))
  return [
    ...newer.filter(item => kept.has(getKey(item)) || !known.has(getKey(item))),
    ...now.filter(item => !known.has(getKey(item)) && !there.has(getKey(item))),
  ]
}

const getId = ({ id }: { id: string }) => id
const itself = <T>(item: T) => item

/** What was changed in a form since it was filled counts; all else is taken from what others have saved since. */
export function mergeChanges(before: AccountState, now: AccountState, newer: AccountState): AccountState {
  // The indexes used below follow this order: 0 before, 1 now, 2 newer.
  const values = [before.formValues, now.formValues, newer.formValues] as const
  const slugs = new Set(
    mergeItems([...before.useCompanyInfoSlugs], [...now.useCompanyInfoSlugs], [...newer.useCompanyInfoSlugs], itself),
  )
  // These show the company's values, which nobody has typed here.
  const takenOver: readonly UserField[] = Object.entries(COMPANY_FIELDS).flatMap(([slug, fields]) =>
    before.useCompanyInfoSlugs.has(slug as UseCompanyInfoSlug)
      ? fields.filter(field => now.useCompanyInfoFields.has(field))
      : [],
  )
  // Without the first test, a company that has moved would look like an address typed by the user
  // and overwrite what others have saved.
  const isChanged = (field: UserField) =>
    !takenOver.includes(field) && !compareStructural(identify(values[0][field]), identify(values[1][field]))
  // A field also goes along when its partner has changed: a new country brings the form's region,
  // even an empty one. Company and department are tied one way: a changed company takes the
  // department with it, not the reverse. A field without a partner is just checked twice.
  const changed = (Object.keys(now.formValues) as UserField[]).filter(
    field => isChanged(field) || isChanged(BELONGS_WITH[field] ?? field),
  )
  // For lists with ids the form's version doesn't win as a whole, so an administrator added
  // elsewhere survives one added here.
  const merge = <K extends 'admins' | 'certificationDocuments'>(field: K) =>
    mergeItems<{ id: string }>(values[0][field], values[1][field], values[2][field], getId) as UserFormValues[K]

  // For a switch that is on in the form, the fields it shows as the company's are known. One that
  // only others have switched on brings its whole group.
  const companyFields = Object.entries(COMPANY_FIELDS).flatMap(([slug, fields]) => {
    if (!slugs.has(slug as UseCompanyInfoSlug)) return []
    const isShown = now.useCompanyInfoSlugs.has(slug as UseCompanyInfoSlug)
    return isShown ? fields.filter(field => now.useCompanyInfoFields.has(field)) : fields
  })
  // The order of the spreads matters: the form's changes go over the newer values, and the two
  // merged lists over both.
  return {
    formValues: {
      ...newer.formValues,
      ...Object.fromEntries(changed.map(field => [field, now.formValues[field]])),
      admins: merge('admins'),
      certificationDocuments: merge('certificationDocuments'),
    },
    privateFields: mergeItems(before.privateFields, now.privateFields, newer.privateFields, itself),
    connectionIds: newer.connectionIds,
    useCompanyInfoFields: new Set(companyFields),
    useCompanyInfoSlugs: slugs,
  }
}
