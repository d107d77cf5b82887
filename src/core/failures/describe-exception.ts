import type { ErrorEntry } from './error-queues'
import type { TextKey } from '../language/i18n'
import { findFailureText } from './system-failures'

const TRANSLATION_KEY = /^\w+(\.\w+)+$/
const UNKNOWN: TextKey = 'flash.errors.something_went_wrong'

/** What a person is told of an exception: what was thrown for people, never the words of the program or its system. */
export function describeException(error: unknown): ErrorEntry {
  console.error(error)
  const message = error instanceof Error ? error.message : ''
  return { message: TRANSLATION_KEY.test(message) ? message : (findFailureText(error) ?? UNKNOWN) }
}

/** The same of a file that could not be saved. */
export function describeSaveFailure(name: string, reason: unknown): ErrorEntry {
  console.error('A file was not saved', reason) // its name may be a patient's, and systems keep these lines
  const text = findFailureText(reason)
  // Of several files only the missing one has failed: it needs its name.
  return text && text !== 'flash.errors.path_gone'
    ? { message: text }
    : { message: 'flash.errors.file_not_saved' satisfies TextKey, options: { name } }
}
