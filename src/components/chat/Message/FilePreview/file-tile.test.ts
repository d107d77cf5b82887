/*
 * Checks the plain rules behind a file's tile with fixed values: where its bar stands, whether it
 * shows a picture or a glyph, how large it is and how it is named. No component is rendered, as
 * the functions take all that they need as arguments.
 */
import { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import type { DicomMetadata } from 'src/storage/records'
import { expect, it } from 'vitest'
import { getPicture, getProgress, getTileSize, nameFile } from './file-tile'

/**
 * The cases rest on segments of one MiB: 3 * MIB makes three, and one byte more makes a fourth, so
 * that two sent stand at 50.
 */
const MIB = 1024 ** 2
const idle = { oReceiving: false, oSentSegments: null, oExistSegments: 0 }
// Each case is laid over `idle`, which by itself yields null. One of three segments gives 33.3,
// which is rounded to 33.
it.each([
  ['nothing is on its way', 3 * MIB, {}, null],
  ['one of three segments is here', 3 * MIB, { oReceiving: true, oExistSegments: 1 }, 33],
  ['two of four have been sent', 3 * MIB + 1, { oSentSegments: 2 }, 50],
  ['sending has just begun, and nothing was received', 2 * MIB, { oSentSegments: 0 }, 0],
  ['there is only one segment', MIB, { oReceiving: true, oExistSegments: 1 }, null],
])('while %s, the bar of %i bytes with %j stands at %j', (_, size, transfer, expected) => {
  const progress = getProgress(size, { ...idle, ...transfer })
  // Null and 0 both skip the rounding, so the table can tell "no bar" from "a bar at its start".
  expect(progress && Math.round(progress)).toBe(expected)
})

const { Thumb, None } = ThumbKind
const { Image, Audio, Video } = AttachmentType
// A glyph wins over a source: music has 'blob:1' and still shows 'audio', until `audioHasThumb`
// lets the cover through.
it.each([
  ['an image', { thumb: Thumb, attachmentType: Image }, 'blob:1', false, { src: 'blob:1' }],
  [
    'an image whose preview has not arrived',
    { thumb: Thumb, attachmentType: Image },
    null,
    false,
    { icon: 'imageTiny' },
  ],
  ['a text', { thumb: None, attachmentType: AttachmentType.Text }, null, false, null],
  [
    'a recording',
    { thumb: Thumb, attachmentType: Audio, info: { isAudioRecordedInQuorl: true } },
    null,
    false,
    { icon: 'recordAudio' },
  ],
  ['music', { thumb: Thumb, attachmentType: Audio }, 'blob:1', false, { icon: 'audio' }],
  [
    'music with a cover',
    { thumb: Thumb, attachmentType: Audio, info: { audioHasThumb: true } },
    'blob:1',
    false,
    { src: 'blob:1' },
  ],
  ['a film', { thumb: Thumb, attachmentType: Video }, 'blob:1', false, { src: 'blob:1' }],
  ['a film on an iPhone', { thumb: Thumb, attachmentType: Video }, 'blob:1', true, { icon: 'videoCamera' }],
])('%s looks like %j', (_, data, src, isIos, expected) => {
  expect(getPicture(data, src, isIos)).toEqual(expected)
})

it('sound without a picture takes little room, whatever the user has chosen', () => {
  const chosen = { width: 300, height: 300 }
  expect(getTileSize(Audio, null, chosen)).toEqual({ width: 150, height: 84.375 })
  // `toBe` asks for the very object that was passed in, not for an equal one.
  expect(getTileSize(Image, null, chosen)).toBe(chosen)
})

it('a series is named by what it shows, all else by its file', () => {
  // Months count from zero, so 4 is May.
  const series = { modality: 'CT', seriesDescription: 'Lung', seriesDate: new Date(2025, 4, 13, 11, 24).getTime() }
  const name = 'WEBER, HANNA_02-11-1961_1.2.zip'
  expect(nameFile({ name, dicomMetadata: series as DicomMetadata })).toMatch(/^CT Lung 13\.05\.2025/)
  const unnamed = { ...series, seriesDescription: undefined } as unknown as DicomMetadata
  expect([nameFile({ name, dicomMetadata: unnamed }), nameFile({ name: 'scan.png' })]).toEqual([name, 'scan.png'])
})
