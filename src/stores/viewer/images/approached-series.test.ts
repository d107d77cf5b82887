/*
 * Tests reading a series ahead while somebody points at it: when reading starts, who gets the
 * result, and when it is dropped. Fake timers stand for the dwell and hold times, and the mocked
 * `SeriesAhead` records its instances in `read`, so the length of that list tells how often
 * something was read.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AttachmentType, DICOM_MIME } from 'src/core/media/file-types'
import { Modality } from 'src/core/viewer/dicom-kinds'
import type { FileRecord } from 'src/storage/records'
import type { SessionStore } from '../../session/session-store'
import { ApproachedSeries } from './approached-series'

const read: { content: Blob; drop: () => void }[] = []

// Makes every file count as DICOM, so that modality, type and size decide what may be read.
vi.mock('../sources/source-stores', () => ({ getViewMode: () => 'Dicom' }))
// The content is the hash itself, which lets a test tell whose file was read.
vi.mock('../sources/chat-sources', () => ({ findStored: async (_: unknown, { hash }: FileRecord) => new Blob([hash]) }))
vi.mock('./viewer-cs-source', () => ({
  getLoadedImagingPart: () => ({
    SeriesAhead: class {
      drop = vi.fn()
      constructor(readonly content: Blob) {
        read.push(this)
      }
    },
  }),
}))

const makeFile = (id: string, facts: Partial<FileRecord> = {}) =>
  ({
    id,
    hash: `of ${id}`,
    type: 'application/dicom-zip',
    attachmentType: AttachmentType.MedicalImage,
    ...facts,
  }) as FileRecord
/** As the viewer knows it. */
const asSource = ({ hash, ...file }: FileRecord) => ({ ...file, fileHash: hash })

let approached: ApproachedSeries
beforeEach(() => {
  vi.useFakeTimers()
  // Emptied in place, because the mocked class pushes to this same array.
  read.length = 0
  approached = new ApproachedSeries({} as SessionStore, id => id === 'shown')
})
afterEach(() => void vi.useRealTimers())

it('what was read while somebody pointed at a series belongs to whoever opens that one, and only once', async () => {
  const [series, other] = [makeFile('a'), makeFile('b')]
  approached.pointAtFile(series)
  await vi.advanceTimersByTimeAsync(100)
  expect(await read[0].content.text()).toBe('of a')
  expect(approached.take(asSource(series))).toBe(read[0])
  expect(approached.take(asSource(series))).toBeUndefined()
  // Well past the ten seconds of holding: taking a series also clears the timer that would drop
  // it.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read[0].drop).not.toHaveBeenCalled()

  approached.pointAtFile(series)
  await vi.advanceTimersByTimeAsync(100)
  // Opening another series gives up what was read for the first.
  expect(approached.take(asSource(other))).toBeUndefined()
  expect(read[1].drop).toHaveBeenCalledOnce()
  approached.pointAtFile(series)
  await vi.advanceTimersByTimeAsync(100)
  // The hash is part of the key, so the same id with newer content doesn't match.
  expect(approached.take(asSource({ ...series, hash: 'of something newer' }))).toBeUndefined()
})

it('nothing is read for whoever only passes over, and nothing kept for whoever does not press', async () => {
  approached.pointAtFile(makeFile('a'))
  // Shorter than the dwell time of 30 ms, so the timer of the first series is cleared before it
  // fires.
  await vi.advanceTimersByTimeAsync(10)
  approached.pointAtFile(makeFile('b'))
  await vi.advanceTimersByTimeAsync(100)
  expect(read).toHaveLength(1)
  expect(await read[0].content.text()).toBe('of b')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read[0].drop).toHaveBeenCalledOnce()
})

it('whoever goes away and comes back before a series was found has it read only once', async () => {
  approached.pointAtFile(makeFile('a'))
  // Advanced synchronously: the timer fires, but the promise of the lookup can't settle before the
  // next await. The first lookup then finds that another visit has replaced its own, although the
  // key is the same, and stops.
  vi.advanceTimersByTime(30) // it is being looked for
  approached.pointAtFile(makeFile('b'))
  approached.pointAtFile(makeFile('a'))
  await vi.advanceTimersByTimeAsync(100)
  expect(read).toHaveLength(1)
})

it('films and large files are not read before somebody wants them, nor what is on show', async () => {
  // A film is refused by its modality, the other by its size: 100,000,000 bytes exceed the limit
  // of 33,554,432.
  for (const facts of [
    { dicomMetadata: { modality: Modality.XA } as FileRecord['dicomMetadata'] },
    { type: DICOM_MIME, size: 100_000_000 },
  ]) {
    approached.pointAtFile(makeFile('a', facts))
    await vi.advanceTimersByTimeAsync(100)
  }
  approached.pointAtFile(makeFile('shown'))
  await vi.advanceTimersByTimeAsync(100)
  expect(read).toHaveLength(0)
})
