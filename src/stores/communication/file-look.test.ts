/*
 * Checks which changes to a medical series give its file another look, by comparing the result of
 * `getLook` with that of the unchanged series.
 */
import { expect, it } from 'vitest'
import { ThumbKind } from 'src/core/media/file-types'
import type { DicomMetadata } from 'src/storage/records'
import { getLook } from './file-look'

const SERIES = { patientName: 'WEBER, HANNA', seriesDescription: 'Lung', seriesClock: 5, seriesDate: 5 }
/**
 * `ThumbKind.None` keeps `getLook` from loading a preview, so only the changed facts can make a
 * difference.
 */
const look = (changes: object) => {
  const dicomMetadata = { ...SERIES, ...changes } as DicomMetadata
  return getLook({ getFileUrl: async () => undefined }, { hash: 'a', dir: '', thumb: ThumbKind.None, dicomMetadata })
}

// Both sides of the first row have clock 5, which takes precedence over the date, so date 9
// changes nothing.
it.each([
  ['in another time zone', { seriesDate: 9 }, true],
  ['of another day', { seriesClock: 9 }, false],
  ['of another patient', { patientName: 'WEBER, ANNA' }, false],
  ['that is said to show something else', { seriesDescription: '50 mg' }, false],
])('a series %s: does it look the same?', async (_, changes, isSame) => {
  expect((await look(changes)) === (await look({}))).toBe(isSame)
})
