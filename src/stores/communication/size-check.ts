import type { ErrorEntry } from 'src/core/failures/error-queues'

export const MB = 1024 * 1024
/** Of one file, which has to be smaller, and of all files of a message together. */
export const MAX_ATTACHMENT_SIZE = 10_240 * MB
const SEND_INFO_THRESHOLD = 500 * MB
const SEND_LOADER_THRESHOLD = 10 * MB

/** The sender may have other settings, and what the text counts there may differ a little. */
const TEXT_LEEWAY = 10

/** Whether this can be no message that somebody was allowed to write. Pictures and marks in the text don't count. */
export function isTextTooLong(html: string, maxCharactersCount: number): boolean {
  const limit = maxCharactersCount * TEXT_LEEWAY
  let length = 0
  for (let at = 0; at < html.length && length <= limit; ) {
    const tag = html.indexOf('<', at)
    const end = tag < 0 ? html.length : tag
    length += html.slice(at, end).replace(/&#?\w{1,31};/g, ' ').length
    const close = tag < 0 ? -1 : html.indexOf('>', tag)
    at = close < 0 ? html.length : close + 1
  }
  return length > limit
}

type Sized = { size: number }

export const sumSizes = (files: Iterable<Sized>): number => Array.from(files).reduce((sum, { size }) => sum + size, 0)

/** What the chat shows while files of this size are being prepared. */
export const getSendingProgress = (size: number) => ({
  showInfo: size >= SEND_INFO_THRESHOLD,
  showLoader: size >= SEND_LOADER_THRESHOLD,
})

type SizeLimits = {
  /** Megabytes for devices; none where no device gets the message. */
  qmail?: number
  /** Megabytes for mails; none without such receivers. */
  email?: number
}

/** `linked`: the files of the message that is replied to or forwarded, which are mailed along. */
export function getSizeErrors(files: Iterable<Sized>, { qmail, email }: SizeLimits, linked: Iterable<Sized> = []) {
  const all = [...files]
  if (all.some(({ size }) => size >= MAX_ATTACHMENT_SIZE)) {
    return [{ message: 'content.descriptions.big_file_error', options: { max: MAX_ATTACHMENT_SIZE } }]
  }
  const total = sumSizes(all)
  const errors: ErrorEntry[] = []
  if (qmail && total > qmail * MB) {
    errors.push({ message: 'flash.errors.qmail_message_attachments_size', options: { size: qmail } })
  }
  if (email && total + sumSizes(linked) > email * MB) {
    errors.push({ message: 'flash.errors.email_message_attachments_size', options: { size: email } })
  }
  return errors
}
