/*
 * Holds the least password length and the label of each strength score, found by index.
 */
import type { TextKey } from 'src/core/language/i18n'

export const PASSWORD_MIN_LENGTH = 8

/** Score → translation key. */
export const PASSWORD_STRENGTH_LABELS: readonly TextKey[] = [
  'password_strength.weak',
  'password_strength.okay',
  'password_strength.good',
  'password_strength.strong',
  'password_strength.very_strong',
]
