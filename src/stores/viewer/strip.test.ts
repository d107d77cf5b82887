/*
 * Checks the order of the strip for files, studies, series and pairs of views. Small helpers build
 * sources with just the fields that the sorting reads, and each expected order is one line of
 * text, with the heads of studies in brackets in the first test.
 */
import { expect, it } from 'vitest'
import { BiPlaneImageType, ViewerSourceOrigin, ViewMode } from 'src/core/viewer/viewer-sources'
import type { DicomMetadata } from 'src/storage/records'
import { getSourceOrder, sortThumbs } from './strip'

const { Chat, Wado } = ViewerSourceOrigin

const file = (id: string) => ({ id, viewMode: ViewMode.Pdf, store: null })
/** "a1" is the series 1 of the study a. */
const series = (id: string, studyDate?: number, seriesDate?: number) => ({
  id,
  store: null,
  viewMode: ViewMode.Dicom,
  dicomMetadata: { studyId: id[0], seriesId: id.slice(0, 2), studyDate, seriesDate } as DicomMetadata,
})

// "a1 again" is cut to the series id "a1", so it falls into the same group, of which only the
// first id is shown.
it.each([
  ['files as they came', Chat, [file('x'), file('y')], 'x y'],
  ['files after studies', Chat, [file('x'), series('a1')], '[a] a1 x'],
  ['the newest study first', Chat, [series('a1', 1), series('b1', 2)], '[b] b1 [a] a1'],
  ['a study list in its own order', Wado, [series('a1', 1), series('b1', 2)], '[a] a1 [b] b1'],
  ['the newest series first', Wado, [series('a1', 1, 1), series('b1', 2), series('a2', 1, 2)], '[a] a2 a1 [b] b1'],
  [
    'without dates as they came',
    Chat,
    [series('b1', 1), series('a1'), series('b2'), series('b3')],
    '[b] b1 b2 b3 [a] a1',
  ],
  ['two files of one series as one', Chat, [series('a1'), series('a1 again')], '[a] a1'],
])('the strip shows %s', (_, place, sources, expected) => {
  const thumbs = sortThumbs(sources, place)
  expect(thumbs.map(({ id, study }) => (study ? `[${id}]` : id)).join(' ')).toBe(expected)
  // The same order without heads: "[b] b1 [a] a1" becomes "b1 a1".
  expect(getSourceOrder(thumbs).join(' ')).toBe(expected.replace(/\[.\] /g, ''))
})

it('the two views of an examination stand side by side, the newest pair first, and no image is left out', () => {
  const plane = (id: string, partner: string, createdAt?: number) => ({
    ...series('a1', 1),
    id,
    viewMode: ViewMode.DicomBiPlane,
    store: {
      oPlane: {
        imageType: id.startsWith('A') ? BiPlaneImageType.A : BiPlaneImageType.B,
        ...{ sopInstanceId: id, referencedSopInstanceId: partner, createdAt },
      },
    },
  })
  // Its date goes with the plane that is replaced here, so it comes after all pairs in spite of
  // the 9.
  const single = { ...plane('A0', '', 9), store: { oPlane: null } }
  // First in the input, but behind the dated pairs in the strip.
  const undated = [plane('A3', 'B3'), plane('B3', 'A3')]
  const planes = [
    ...undated,
    plane('B1', 'A1', 1),
    plane('A1', 'B1', 1),
    single,
    plane('A2', 'B2', 2),
    plane('B2', 'A2', 2),
  ]
  const thumbs = sortThumbs(planes, Chat)
  // Sorted, the A views come first: A2, A1, A3. Each brings its partner along; the B views repeat
  // the pairs later, but an id keeps its first place. The leading "a" is the head of the study.
  expect(thumbs.map(({ id, imageType = '' }) => id + imageType).join(' ')).toBe('a A2A B2B A1A B1B A3A B3B A0')
})
