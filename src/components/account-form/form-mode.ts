import { ERROR_DELAY_MS } from '../auth/error-delay'

/** Errors appear on leaving a field; the form itself leads to the first. */
export const FORM_MODE = {
  mode: 'onBlur',
  reValidateMode: 'onBlur',
  delayError: ERROR_DELAY_MS,
  shouldFocusError: false,
} as const
