/*
 * Checks the size rules at their exact borders: a total equal to a limit passes, while a single
 * file of the greatest size already fails. The first table gives bare byte counts to getSizeErrors
 * and compares the ends of the message keys; the second shows which characters of a text count.
 */
import { expect, it } from 'vitest'
import { getSizeErrors, isTextTooLong, MAX_ATTACHMENT_SIZE } from './size-check'

const GB = 1024 ** 3
const MB = 1024 ** 2
/**
 * In megabytes, while the files below are given in bytes: 10 GB for devices, 10 MB for mails.
 */
const limits = { qmail: 10_240, email: 10 }

it.each([
  { files: [MAX_ATTACHMENT_SIZE], limits: {}, errors: ['big_file_error'] },
  { files: [5 * GB, 5 * GB], limits: { qmail: 10_240 }, errors: [] },
  { files: [5 * GB, 5 * GB, 1], limits: { qmail: 10_240 }, errors: ['qmail_message_attachments_size'] },
  { files: [10 * MB], limits, errors: [] },
  { files: [10 * MB, 1], limits, errors: ['email_message_attachments_size'] },
  { files: [6 * MB], linked: [5 * MB], limits, errors: ['email_message_attachments_size'] },
  { files: [6 * MB], linked: [5 * MB], limits: { qmail: 10_240 }, errors: [] },
  {
    files: [6 * GB, 6 * GB],
    limits,
    errors: ['qmail_message_attachments_size', 'email_message_attachments_size'],
  },
])('$files and linked $linked within $limits: $errors', ({ files, linked = [], limits: allowed, errors }) => {
  const sized = (sizes: number[]) => sizes.map(size => ({ size }))
  const found = getSizeErrors(sized(files), allowed, sized(linked))
  // The order counts too: the error for devices comes before the one for mails.
  expect(found.map(({ message }) => message.split('.').at(-1))).toEqual(errors)
})

// With 100 letters allowed, the limit is 1000: 1001 letters exceed it, while 100 entities count as
// 100.
it.each([
  ['a full message, each letter with its own mark', '<b style="color: red">&amp;</b>'.repeat(100), false],
  [
    'a message with a picture in it',
    `${'a'.repeat(100)}<img src="data:image/png;base64,${'A'.repeat(10_000)}">`,
    false,
  ],
  ['ten times as much and more', 'a<br>'.repeat(1001), true],
  ['marks without an end', `<p>${'<'.repeat(1e6)}`, false],
])('of 100 letters: %s', (_, html, isTooLong) => {
  expect(isTextTooLong(html, 100)).toBe(isTooLong)
})
