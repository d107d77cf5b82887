/*
 * Checks how stored pixels become measured values, using DICOM files written with just the
 * elements that matter to a case. The same helpers for bits, scale and table feed the tests of
 * isMisread, findValueReader, findWholeRange and findPadding, so that each can be tried with
 * signs, shifted bits and falling scales.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { DICOM_TAGS } from '../files/dicom-tags'
import { type DicomElements, writeDicom } from '../files/test-dicom'
import { findPadding, findValueReader, findWholeRange, isInHounsfieldUnits, isMisread } from './grey-values'

/**
 * The highest bit counts from 0: 12 stored bits with 11 as the highest lie at the bottom, and with
 * 15 they stand 4 bits higher.
 */
const bits = (allocated: number, stored: number, highBit: number, isSigned = 0): DicomElements => ({
  x00280100: ['US', [allocated]],
  x00280101: ['US', [stored]],
  x00280102: ['US', [highBit]],
  [DICOM_TAGS.PIXEL_REPRESENTATION]: ['US', [isSigned]],
})
/**
 * The values are text, as DICOM keeps decimal strings.
 */
const scale = (slope: string, intercept: string): DicomElements => ({
  x00281052: ['DS', intercept],
  x00281053: ['DS', slope],
})
/**
 * Three entries, the first of them for pixel 10. Pixels below take the first entry and those above
 * take the last, so 9 gives 30 and 99 gives 10.
 */
const TABLE: DicomElements = {
  x00283000: [
    'SQ',
    [{ [DICOM_TAGS.LUT_DESCRIPTOR]: ['US', [3, 10, 16]], [DICOM_TAGS.LUT_DATA]: ['US', [30, 20, 10]] }],
  ],
}

/** The number farthest from 0 that Cornerstone has found, whether it is wrong, and what pixels mean. */
test.each<[string, DicomElements, number, boolean, [pixel: number, value: number][]]>([
  ['usual ones', { ...bits(16, 12, 11), ...scale('2', '-1000') }, 7190, false, [[10, -980]]],
  ['signed ones', bits(16, 12, 11, 1), 2047, false, [[0xfff, -1]]],
  ['signed ones packed without their sign', bits(16, 12, 11, 1), 0xfff, true, [[0xfff, -1]]],
  ['signed ones that are all taken for large ones', bits(16, 16, 15, 1), 0xffff, true, [[0xffff, -1]]],
  ['others packed with a sign', bits(16, 12, 11), -1, true, [[-1, 0xfff]]],
  [
    'the smallest ones of an odd scale',
    { ...bits(16, 12, 11, 1), ...scale('0.3', '0.7') },
    -2048 * 0.3 + 0.7,
    false,
    [],
  ],
  ['others in the unused bits', bits(16, 12, 11), 0x5001, true, [[0x5001, 1]]],
  ['others there, and a scale', { ...bits(16, 12, 11), ...scale('2', '-1000') }, 40_000, true, [[0x5001, -998]]],
  ['the higher bits', bits(16, 12, 15), 0xffff, true, [[0x0010, 1]]],
  ['the higher bits with a sign', bits(16, 12, 15, 1), 0x7fff, true, [[-16, -1]]],
  [
    'signed bytes',
    bits(8, 8, 7, 1),
    255,
    true,
    [
      [0xff, -1],
      [0x7f, 127],
    ],
  ],
  ['a falling scale', { ...bits(16, 16, 15), ...scale('-2', '100') }, 100, true, [[100, -100]]],
  ['a scale of nothing', { ...bits(16, 16, 15), ...scale('0', '0') }, 100, false, [[100, 100]]],
  ['a scale without an end', { ...bits(16, 16, 15), ...scale('1e300', '0') }, 100, false, [[100, 100]]],
  ['a scale of the frame', { ...bits(16, 16, 15), x00289145: ['SQ', [scale('3', '1')]] }, 100, false, [[100, 301]]],
  [
    'a table',
    { ...bits(16, 16, 15), ...TABLE },
    12,
    true,
    [
      [9, 30],
      [11, 20],
      [99, 10],
    ],
  ],
  [
    'others that are no whole numbers, with a scale',
    { x00280100: ['US', [32]], ...scale('-2', '1'), [DICOM_TAGS.FLOAT_PIXEL_DATA]: ['OF', new Uint8Array(4)] },
    -1.5,
    false,
    [
      [-0.25, 1.5],
      [2.75, -4.5],
    ],
  ],
  ['a table of rays', { ...bits(16, 16, 15), ...TABLE, x00281040: ['CS', 'LOG'] }, 12, false, [[11, 11]]],
])('%s', async (_, elements, farthest, isWrong, values) => {
  const dataset = await parseDicomFile(writeDicom(elements))
  // isMisread turns the found value back into a pixel. With slope 2 and intercept -1000, 7190 is
  // 4095, the most that 12 bits hold, but 40,000 is 20,500 and can't be right.
  expect(isMisread(dataset, [farthest])).toBe(isWrong)
  const read = findValueReader(dataset)
  // Each result stands beside its pixel, so a failure shows which one was read wrongly. Of 12
  // signed bits, 0xfff has its top bit set and is read as -1; bits above the stored ones are
  // dropped, so 0x5001 is read as 1.
  expect(values.map(([pixel]) => [pixel, read(pixel)])).toEqual(values)
})

// The value is moved down by 4 bits only if more bits were packed than are stored. With 16 packed,
// 0x120 becomes 0x12; with 12 it is left as it is.
test('what is packed in too few bits to stand in the higher ones doesn’t', async () => {
  const dataset = await parseDicomFile(writeDicom(bits(16, 12, 15)))
  expect([16, 12].map(packed => findValueReader(dataset, packed)(0x120))).toEqual([0x12, 0x120])
})

// The range starts from a pixel of 0 even where pixels can be negative, so 16 signed bits give 0
// to 32,767. A falling scale turns the ends round, and they are put in order again: 0 and -255
// become -255 and 0. Higher bits are filled in their place, so that reading them back gives 4095.
test.each<[string, DicomElements, number[]]>([
  ['one bit', bits(1, 1, 0), [0, 1]],
  ['a scale', { ...bits(16, 12, 11), ...scale('1', '-1024') }, [-1024, 3071]],
  ['a falling scale', { ...bits(8, 8, 7), ...scale('-1', '0') }, [-255, 0]],
  ['a sign', bits(16, 16, 15, 1), [0, 32_767]],
  ['the higher bits', bits(16, 12, 15), [0, 4095]],
])('from nothing to the most that there can be, with %s', async (_, elements, range) => {
  expect(findWholeRange(await parseDicomFile(writeDicom(elements))).map(value => value + 0)).toEqual(range)
})

// The file names padding as stored pixels, but the test is asked about measured values: -2000 with
// an intercept of -1024 is known as -3024.
test('what only fills the place around an image is known by its value', async () => {
  const elements = { ...bits(16, 16, 15, 1), ...scale('1', '-1024') }
  const findPadded = async (more: DicomElements) => {
    const isPadding = findPadding(await parseDicomFile(writeDicom({ ...elements, ...more })))
    // Without padding there is no function to filter with, and undefined is passed on.
    return isPadding && [-3025, -3024, -2024, -1024].filter(isPadding)
  }
  expect(await findPadded({})).toBeUndefined()
  expect(await findPadded({ x00280120: ['SS', [-2000]] })).toEqual([-3024])
  // Both ends of the range belong to the padding: -3024 and -2024 are in it, and their neighbours
  // -3025 and -1024 are not.
  expect(await findPadded({ x00280120: ['SS', [-2000]], x00280121: ['SS', [-1000]] })).toEqual([-3024, -2024])
})

// A named type decides by itself, whatever the scale. Without one, an intercept is enough, and a
// picture of a screen has neither. If a frame has its own scale, the type is read from there.
test.each<[string, DicomElements, boolean]>([
  ['a CT', scale('1', '-1024'), true],
  ['one that says so', { ...scale('1', '0'), x00281054: ['LO', 'HU'] }, true],
  ['an image of iodine', { ...scale('1', '0'), x00281054: ['LO', 'MGML'] }, false],
  ['an image of water in one frame', { x00289145: ['SQ', [{ ...scale('1', '0'), x00281054: ['LO', 'MGML'] }]] }, false],
  ['a picture of a screen', bits(8, 8, 7), false],
])('%s: whether its values are Hounsfield units', async (_, elements, isOne) => {
  expect(isInHounsfieldUnits(await parseDicomFile(writeDicom(elements)))).toBe(isOne)
})
