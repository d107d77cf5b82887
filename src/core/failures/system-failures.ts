import { messageOf } from './failures'
import type { TextKey } from '../language/i18n'

type Failure = { pattern: RegExp; text: TextKey }

/**
 * In the words of file systems, databases and browsers; a browser also takes back what it had written. Linux has the same
 * code where only its watchers are used up.
 */
const DISK_FULL: Failure = {
  pattern: /ENOSPC(?!.*watchers)|no space (left|available)|out of space|(disk is|disk) full|quota|File was not stored/i,
  text: 'flash.errors.disk_full',
}
const FAILURES: readonly Failure[] = [
  DISK_FULL,
  { pattern: /file watchers|EMFILE/i, text: 'flash.errors.too_many_files_open' },
  { pattern: /EACCES|EPERM|EROFS|permission denied|not allowed by the user agent/i, text: 'flash.errors.no_access' },
  { pattern: /ENOENT|no such file/i, text: 'flash.errors.path_gone' },
]

export const isDiskFull = (error: unknown) => DISK_FULL.pattern.test(messageOf(error))

/** What people are told of a failure of the system; undefined for one that has no words of its own. */
export const findFailureText = (error: unknown): TextKey | undefined =>
  FAILURES.find(({ pattern }) => pattern.test(messageOf(error)))?.text
