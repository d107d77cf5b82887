/*
 * Turns a flattened report into plain text, one row at a time. The writer of a content row is
 * picked by the type of the row, and a type without a writer gives its own text. The choice
 * between 12 and 24 hours is handed down through all calls, as nothing here keeps it.
 */
import { formatDateTime } from 'src/core/language/formatters'
import type { SrTemporalValue } from '../files/dicom-times'
import type { FlattenedSr, SrContentRow, SrHeaderRow } from './dicom-sr-flattener'
import type { SrCodedEntry } from './sr-document'

/**
 * An empty meaning counts as none: meaning '' with value 'mm' gives 'mm'.
 */
const showCode = (code: SrCodedEntry | null | undefined) => code?.meaning || code?.value

const writeTemporal = ({ timestamp, showTime }: SrTemporalValue, use24Hours: boolean) =>
  formatDateTime({ timestamp, date: true, monthInNumber: true, time: showTime, seconds: true, use24Hours })

/** What stands beside a label at the head of a report. */
export const writeHeader = ({ temporal, text = '' }: SrHeaderRow, use24Hours: boolean): string =>
  (temporal ? writeTemporal(temporal, use24Hours) : '') + text

const asDate = ({ temporal, text = '' }: SrContentRow, use24Hours: boolean) =>
  temporal ? writeTemporal(temporal, use24Hours) : text

/** The others are their texts. */
const WRITERS: Partial<Record<SrContentRow['type'], (row: SrContentRow, use24Hours: boolean) => string>> = {
  blank: () => '',
  conceptName: ({ text }) => `${text}:`,
  // Missing parts leave no stray spaces: 12.5 with the unit mm gives '12.5 mm', a qualifier alone
  // just its words.
  num: ({ qualifier, numeric, unit }) => [showCode(qualifier), numeric, showCode(unit)].filter(Boolean).join(' '),
  date: asDate,
  datetime: asDate,
  observation: asDate,
  // Shows no day, unlike the writers above.
  time: ({ temporal, text = '' }, use24Hours) =>
    temporal ? formatDateTime({ timestamp: temporal.timestamp, time: true, seconds: true, use24Hours }) : text,
}

/** What a line of a report says. */
export const writeRow = (row: SrContentRow, use24Hours: boolean): string =>
  WRITERS[row.type]?.(row, use24Hours) ?? row.text ?? ''

/** All of a report but its title, as a text. */
export const writeReport = ({ header, content }: FlattenedSr, use24Hours: boolean): string =>
  [
    ...header.map(row => [row.label, writeHeader(row, use24Hours)].filter(Boolean).join(': ')),
    '',
    ...content.map(row => writeRow(row, use24Hours)),
  ].join('\n')
