import type { FieldRules } from './form-rules'

const isEmpty = (value: unknown) =>
  value === undefined || value === null || value === '' || value === false || (Array.isArray(value) && !value.length)

const exceeds = (limit: FieldRules['minLength'], isBroken: (value: number) => boolean) => {
  const { value, message } = typeof limit === 'number' ? { value: limit, message: '' } : (limit ?? {})
  return value !== undefined && isBroken(value) ? { message } : null
}

/**
 * What is wrong with a value: a message, or false where there is none. Blanks around a text don't count, as they aren't
 * sent either.
 */
export function checkValue(rules: FieldRules, given: unknown) {
  const value = typeof given === 'string' && !rules.isLiteral ? given.trim() : given
  const { required, minLength, maxLength, validate } = rules
  if (isEmpty(value)) {
    if (required) return required === true ? false : required
  } else if (typeof value === 'string') {
    const { length } = value
    const fault = exceeds(minLength, least => length < least) ?? exceeds(maxLength, most => length > most)
    if (fault) return fault.message || false
  }
  return validate?.(value) ?? true
}
