/*
 * Checks how images are gathered into series, how series are ordered, described and named by keys,
 * which patient a message is about, and what archives and their folders are called. All images are
 * made from one set of data, of which each test changes only what matters to it. Its dates are
 * built in local time, since keys and names write local days.
 */
import { expect, test } from 'vitest'
import { Modality, SopClassType, TransferSyntaxType } from 'src/core/viewer/dicom-kinds'
import { getArchiveFolders, getArchiveName } from './archive-names'
import type { DicomInfo } from './dicom-info'
import { choosePatient, describeSeries, groupSeries } from './series'
import { getPatientKey, getSeriesKey, readSeriesKey } from './series-key'

/**
 * Months count from 0 here: the birthday is 5 March, and study and series are of January, a week
 * apart, so that a mix-up of the two dates shows.
 */
const INFO: DicomInfo = {
  patientName: 'DOE, JOHN',
  patientBirthDate: new Date(1970, 2, 5).getTime(),
  patientSex: 'M',
  studyId: '1.2',
  studyDescription: 'CT thorax with contrast agent, late phase',
  studyDate: new Date(2024, 0, 5, 14, 30).getTime(),
  seriesId: '1.2.3',
  seriesDate: new Date(2024, 0, 12, 9, 5).getTime(),
  modality: Modality.CT,
  sopClassId: '1.2.840.10008.5.1.4.1.1.2',
  sopClassType: SopClassType.Default,
  sopInstanceId: '1',
  transferSyntaxType: TransferSyntaxType.Image,
  hasPixelSequence: true,
  numberOfFrames: 1,
  isBiPlane: false,
}
/**
 * The hash repeats the id, so that a test can read an order of images as a row of letters.
 */
const make = (sopInstanceId: string, changes: Partial<DicomInfo> = {}) => ({
  info: { ...INFO, sopInstanceId, ...changes },
  hash: sopInstanceId,
  crc: 0,
  content: new Blob(),
})

// The patient is a part of the key: the same id under another name makes a second series instead
// of a duplicate.
test('images stand in the order of their numbers, each once, in the series of their own patient', () => {
  const first = groupSeries([
    make('c', { instanceNumber: 7 }),
    make('a', { instanceNumber: 0 }),
    make('a', { instanceNumber: 0 }),
    make('b', { instanceNumber: 3 }),
    make('a', { patientName: 'ROE, JANE' }),
  ])
  const read = (groups: typeof first) =>
    Array.from(groups, ([key, series]) => [key.split('@')[0], series.map(({ hash }) => hash).join('')])
  expect(read(first)).toEqual([
    ['DOE, JOHN', 'abc'],
    ['ROE, JANE', 'a'],
  ])
  // Images that were there before are taken first, so the "b" with number 3 stays and the new one
  // without a number is dropped. The numbers are then 0, 3, 5 and 7.
  expect(read(groupSeries([make('b'), make('d', { instanceNumber: 5 })], first))[0][1]).toBe('abdc')
  // Images without numbers count by their place, from 1 on, and so keep the order in which they
  // came.
  expect(
    groupSeries([make('x'), make('y')])
      .values()
      .next()
      .value?.map(({ hash }) => hash),
  ).toEqual(['x', 'y'])
})

test('images of a series that share one id are all there', () => {
  // The first keeps the plain id as its key. The second differs in number and is kept as "a 2";
  // the third gets that same key and is dropped.
  const images = [1, 2, 2].map(instanceNumber => make('a', { instanceNumber }))
  const [[, series]] = groupSeries(images)
  expect(series.map(({ info }) => info.instanceNumber)).toEqual([1, 2])
})

test('series stand in the order of their studies and numbers', () => {
  // The older study comes first despite its number 11. Within a study 9 comes before 10, which a
  // comparison as text would turn round.
  const found = groupSeries([
    make('c', { seriesId: '3', seriesNumber: '10' }),
    make('b', { seriesId: '2', seriesNumber: '9' }),
    make('a', { seriesId: '1', seriesNumber: '11', studyId: '0', studyDate: 0 }),
  ])
  expect(Array.from(found.values(), ([{ hash }]) => hash)).toEqual(['a', 'b', 'c'])
})

test('a series counts its frames, but the pairs of two planes', () => {
  // 8 + 4 frames make 12. With two planes it is the images that count, so the length is 2.
  const series = [make('a', { numberOfFrames: 8 }), make('b', { numberOfFrames: 4 })]
  expect(describeSeries(series).seriesLength).toBe(12)
  expect(
    describeSeries(series.map(({ info, ...rest }) => ({ ...rest, info: { ...info, isBiPlane: true } }))).seriesLength,
  ).toBe(2)
})

// A name may hold "||" itself: the key is split at its last two, as the ids behind them can't
// contain the sign.
test.each([
  [{}, 'DOE, JOHN@05 Mar 1970@M'],
  [{ patientName: 'A||B/..' }, 'A||B/..@05 Mar 1970@M'],
  [{ patientName: undefined, patientBirthDate: undefined, patientSex: undefined }, 'UNKNOWN@UNKNOWN@UNKNOWN'],
])('the key of a series holds its patient: %o', (changes, patientId) => {
  const info = { ...INFO, ...changes }
  expect(getPatientKey(info)).toBe(patientId)
  expect(readSeriesKey(getSeriesKey(info))).toEqual({ patientId, studyId: '1.2', seriesId: '1.2.3' })
})

test('the address of another file is the key of no series', () => {
  expect(readSeriesKey('blob:http://localhost/1')).toBeNull()
  // One "||" is too few for a key, however many "@" stand before it.
  expect(readSeriesKey(`${'@'.repeat(20_000)}||1`)).toBeNull()
})

// Without a current patient, one found is taken and several are offered for choice. A current one
// must be among those found, or nothing is chosen.
test.each([
  [null, ['A'], { patientId: 'A', areOthersIgnored: false }],
  [null, ['A', 'B'], { candidates: ['A', 'B'] }],
  ['B', ['A', 'B'], { patientId: 'B', areOthersIgnored: true }],
  ['B', ['B'], { patientId: 'B', areOthersIgnored: false }],
  ['C', ['A', 'B'], null],
  ['C', ['A'], null],
])('a message about %s gets images of %j', (current, found, choice) => {
  expect(choosePatient(current, found)).toEqual(choice)
})

test('archives are named after patient, study and series', () => {
  const series = [make('a')]
  expect(getArchiveName(series)).toBe('DOE, JOHN_05-03-1970_M_12-01-2024_1.2.3.zip')
  // Each folder repeats the one above it. A modality is named once, and the description is cut to
  // 32 characters.
  expect(getArchiveFolders(series, ['CT', 'MR', 'CT'], true)).toEqual([
    'DOE, JOHN_05-03-1970_M/',
    'DOE, JOHN_05-03-1970_M/05-01-2024, 14:30_CT_MR_CT thorax with contrast agent, l/',
    'DOE, JOHN_05-03-1970_M/05-01-2024, 14:30_CT_MR_CT thorax with contrast agent, l/12-01-2024, 09:05_1.2.3/',
  ])
  expect(getArchiveFolders(series, ['CT'], false)[2]).toContain('/12-01-2024, 9:05 AM_1.2.3/')
  // Texts of nothing but spaces count as missing.
  const unnamed = { patientName: ' ', patientBirthDate: undefined, patientSex: undefined, studyDescription: '  ' }
  expect(getArchiveName([make('a', unnamed)])).toBe('UNKNOWN_UNKNOWN_UNKNOWN_12-01-2024_1.2.3.zip')
  expect(getArchiveFolders([make('a', unnamed)], ['CT'], true)[1]).toMatch(/_CT_UNKNOWN\/$/)
})

test('no name leads out of the archive', () => {
  const series = [make('a', { patientName: '../DOE\\JOHN\n', studyDescription: '..' })]
  // Slash, backslash and line break each become "_"; the second "_" after JOHN is the usual
  // separator. Dots may stay, as long as no folder consists of ".." alone.
  expect(getArchiveName(series)).toBe('.._DOE_JOHN__05-03-1970_M_12-01-2024_1.2.3.zip')
  expect(getArchiveFolders(series, ['CT'], true)[2].split('/')).not.toContain('..')
})
