import type { ErrorEntry } from './base-store'

const TRANSLATION_KEY = /^\w+(\.\w+)+$/

/** What a person is told of an exception: what was thrown for people, never the words of the program itself. */
export function describeException(error: unknown): ErrorEntry {
  console.error(error)
  const message = error instanceof Error ? error.message : ''
  return { message: TRANSLATION_KEY.test(message) ? message : 'flash.errors.something_went_wrong' }
}
