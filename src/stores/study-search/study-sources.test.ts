/*
 * Checks how the address of a small picture is built from an instance address, and how an opened
 * payload becomes viewer sources. The first part feeds bare addresses through a table. The second
 * builds a payload of two studies whose last series takes its addresses from the test, so that one
 * odd address can be tried beside a fixed series and its login.
 */
import { describe, expect, it } from 'vitest'
import type { SeriesMetadata } from 'src/core/study-search/messages'
import { getStudySources, getThumbUrlByWado } from './study-sources'

const ARCHIVE = 'https://archive.example/dicom-web/instances'

// The rows cover an address without a frame, a closing slash, a frame list without a number, a
// chosen frame, a finished address, and an old viewport that goes while `site` stays.
it.each([
  ['/instances/1.2.3', '/instances/1.2.3/frames/1/rendered?viewport=256,256'],
  ['/instances/1.2.3/', '/instances/1.2.3/frames/1/rendered?viewport=256,256'],
  ['/instances/1.2.3/Frames', '/instances/1.2.3/Frames/1/rendered?viewport=256,256'],
  ['/instances/1.2.3/frames/4', '/instances/1.2.3/frames/4/rendered?viewport=256,256'],
  ['/instances/1.2.3/frames/4/rendered', '/instances/1.2.3/frames/4/rendered?viewport=256,256'],
  ['/i?viewport=9,9&site=a', '/i/frames/1/rendered?site=a&viewport=256,256'],
])('the picture of %s', (path, thumb) => {
  expect(getThumbUrlByWado(`https://archive.example${path}`)).toBe(`https://archive.example${thumb}`)
})

it('an address that is none stays as it is', () => {
  expect(getThumbUrlByWado('1.2.3')).toBe('1.2.3')
})

const metadata = (seriesId: string, modality = 'CT'): SeriesMetadata => ({
  studyId: 'study',
  seriesId,
  seriesLength: 1,
  modality,
  sopClassId: '1.2.840.10008.5.1.4.1.1.2',
})
/**
 * The index serves as count of frames, and `0 || undefined` leaves the first one out, so the
 * expected [0, 1, 2, 3] also shows that a missing count becomes 0.
 */
const series = (id: string, urls: string[], modality?: string) => ({
  items: urls.map((url, i) => ({ url, numberOfFrames: i || undefined })),
  metadata: metadata(id, modality),
})

describe('the studies of an archive', () => {
  const login = { username: 'ü', password: 'Пароль' }
  // Study b stands before a, so a sorted result would fail.
  const open = (last: string[]) =>
    getStudySources({
      data: {
        b: { b1: series('b1', [`${ARCHIVE}/1`, `${ARCHIVE}/2`, `${ARCHIVE}/3`, `${ARCHIVE}/4`]), b2: series('b2', []) },
        a: { a1: series('a1', last, 'XC') },
      },
      ...login,
    })

  it('become a source for each series, in the order in which they were chosen', () => {
    const sources = open([`${ARCHIVE}/9`])
    expect(sources.map(({ id }) => id)).toEqual(['b1', 'b2', 'a1'])
    // Of four images the picture comes from index 2, which is `/3`.
    expect(sources[0]).toMatchObject({
      srcs: [1, 2, 3, 4].map(i => `${ARCHIVE}/${i}`),
      dicomWadoMetadata: [0, 1, 2, 3],
      thumbSrc: `${ARCHIVE}/3/frames/1/rendered?viewport=256,256`,
      dicomMetadata: { modality: 'CT', studyId: 'study' },
    })
    expect([sources[1].srcs, sources[1].thumbSrc]).toEqual([[], undefined])
    expect(sources[2].dicomMetadata?.modality).toBe('OT')
  })

  it('take the login along, but never to another site', () => {
    // `btoa` takes no character above U+00FF, so the Cyrillic password has to become UTF-8 bytes
    // first.
    const bytes = new TextEncoder().encode(`${login.username}:${login.password}`)
    const basic = `Basic ${btoa(String.fromCharCode(...bytes))}`
    expect(open([`${ARCHIVE}/9`]).map(({ srcAuth }) => srcAuth)).toEqual([{ basic }, { basic }, { basic }])
    // Another host, another scheme and no address at all: one such item costs the whole series its
    // login.
    for (const elsewhere of ['https://evil.example/9', 'http://archive.example/9', 'no address']) {
      expect(open([`${ARCHIVE}/9`, elsewhere])[2].srcAuth).toBeUndefined()
    }
  })

  it('that ask for no login get none', () => {
    const [source] = getStudySources({ data: { a: { a1: series('a1', [`${ARCHIVE}/1`]) } }, username: 'anna' })
    expect(source.srcAuth).toBeUndefined()
  })
})
