import type { ErrorEntry } from 'src/core/base-store'

const MB = 1024 * 1024
/** Of one file, which has to be smaller, and of all files of a message together. */
export const MAX_ATTACHMENT_SIZE = 10_240 * MB
const SEND_INFO_THRESHOLD = 500 * MB
const SEND_LOADER_THRESHOLD = 10 * MB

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
