/*
 * Packs reports of extreme shapes and checks whether `readReport` reads them or with which message
 * it fails.
 */
import { expect, test } from 'vitest'
import { DICOM_TAGS } from 'src/imaging/files/dicom-tags'
import { SYNTAX, writeDicom } from 'src/imaging/files/test-dicom'
import { content, REPORT } from 'src/imaging/reports/test-report'
import { imageWork } from './image-work'

/**
 * 350 such lines with their breaks make 17,150,350 bytes, above the limit of 16,777,216, while 100
 * stay far below it. The 99,000 short lines just keep within the 100,000 allowed.
 */
const LONG = 'a'.repeat(49_000)

test.each([
  ['many lines', 'a\n', 99_000, 'read'],
  ['long lines', `${LONG}\r\n`, 100, 'read'],
  ['a line that never ends', LONG, 2, 'A line of the report is too long'],
  ['a million lines', 'a\n', 1e6, 'The report is too long'],
  ['more than there is room for', `${LONG}\n`, 350, 'The report is too long'],
])('a packed report of %s', async (_, part, count, outcome) => {
  const text = content('TEXT', 'Report', { [DICOM_TAGS.SR_TEXT_VALUE]: ['UT', part.repeat(count)] })
  const reading = imageWork.readReport(new Blob([writeDicom({ ...REPORT, ...text }, SYNTAX.deflated)]))
  const answer = await reading.then(
    ({ tree }) => tree && 'read',
    ({ message }) => message,
  )
  expect(answer).toBe(outcome)
})
