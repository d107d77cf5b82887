/*
 * Checks the reading of DICOM files from end to end: `writeDicom` builds a file in memory,
 * `DicomParserService` parses it, and the getters and the list of tags must give back what was
 * written. The same slice goes through each transfer syntax of `SYNTAX`, so that a difference
 * between them shows at once. Further tests cut files off at various places, and fill them with so
 * many elements that the limit in the parser is reached. These last ones depend on exact counts,
 * worked out beside them.
 */
import { expect, test, vi } from 'vitest'
import { DicomParserService } from './dicom-parser-service'
import { unpackFile } from './dicom-file'
import { DICOM_TAGS } from './dicom-tags'
import { type DicomElements, SYNTAX, writeDicom } from './test-dicom'

/**
 * Makes a new service for each file, as one holds a single data set for good.
 */
async function read(elements: DicomElements, syntax?: string) {
  const service = new DicomParserService()
  await service.parse(new Blob([writeDicom(elements, syntax)]))
  return service
}

/**
 * Holds one element for each case that the getters treat apart: letters beyond ASCII, several
 * numbers in one text, a number too large for a signed one, negative numbers, a table longer than
 * the list shows, bytes of unknown kind, and a sequence whose second item is empty.
 */
const SLICE: DicomElements = {
  [DICOM_TAGS.SPECIFIC_CHARACTER_SET]: ['CS', 'ISO_IR 192'],
  [DICOM_TAGS.STUDY_DATE]: ['DA', '20240102'],
  [DICOM_TAGS.STUDY_TIME]: ['TM', '141112.5'],
  [DICOM_TAGS.PATIENT_NAME]: ['PN', 'Şahin^Gül'],
  [DICOM_TAGS.INSTANCE_NUMBER]: ['IS', '0'],
  x00181114: ['DS', '1.25\\3'],
  x00280010: ['US', [40_000]],
  [DICOM_TAGS.PIXEL_REPRESENTATION]: ['US', [1]],
  [DICOM_TAGS.RED_LUT_DESCRIPTOR]: ['SS', [256, -2048, 16]],
  x00283006: ['US', Array.from({ length: 256 }, () => 7)],
  x00291001: ['UN', Uint8Array.of(1, 0, 2, 0)],
  x60000010: ['US', [5]],
  [DICOM_TAGS.REFERENCED_IMAGE_SEQUENCE]: ['SQ', [{ [DICOM_TAGS.PATIENT_NAME]: ['PN', 'Ömer'] }, {}]],
  [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', Uint8Array.of(1, 2)],
}

test('numbers are read in the order in which they are written', async () => {
  // U+202E turns the direction of what follows, so that 52 would be shown as 25. The text has to
  // come back without it.
  const dose: DicomElements = {
    [DICOM_TAGS.SPECIFIC_CHARACTER_SET]: ['CS', 'ISO_IR 192'],
    [DICOM_TAGS.SR_TEXT_VALUE]: ['UT', '\u202e52 mg'],
  }
  expect((await read(dose)).getString(DICOM_TAGS.SR_TEXT_VALUE)).toBe('52 mg')
})

test.each(Object.entries(SYNTAX))('reads the same from %s files', async (name, syntax) => {
  const service = await read(SLICE, syntax)
  expect(service.getString(DICOM_TAGS.PATIENT_NAME)).toBe('Şahin Gül')
  expect(service.getRawString(DICOM_TAGS.PATIENT_NAME)).toBe('Şahin^Gül')
  // The half second of "141112.5" becomes 500 ms. Both sides are in local time, so the test holds
  // in any time zone; month 0 is January.
  expect(service.getTimeWithDate(DICOM_TAGS.STUDY_DATE, DICOM_TAGS.STUDY_TIME)).toEqual(
    new Date(2024, 0, 2, 14, 11, 12, 500),
  )
  // The same element, 0, read in two ways: `getIntString` takes it for nothing,
  // `getInstanceNumber` keeps it.
  expect([service.getIntString(DICOM_TAGS.INSTANCE_NUMBER), service.getInstanceNumber()]).toEqual([undefined, 0])
  // Index 1 is the second number of "1.25\3".
  expect(service.getFloatString('x00181114', 1)).toBe(3)
  // Read as a signed number, these two bytes would give 40000 - 65536 = -25536.
  expect(service.getUint16('x00280010')).toBe(40_000)
  expect(service.getInt16Array(DICOM_TAGS.RED_LUT_DESCRIPTOR)).toEqual([256, -2048, 16])
  // The bytes of -2048 without a sign: 65536 - 2048 = 63488.
  expect(service.getUint16Array(DICOM_TAGS.RED_LUT_DESCRIPTOR)[1]).toBe(65_536 - 2048)
  // The empty item counts too, so one other is left after the first.
  const [first, ...others] = service.getSequenceAllDataSets(service.dataset!, DICOM_TAGS.REFERENCED_IMAGE_SEQUENCE)
  expect(others).toHaveLength(1)
  // The item doesn't name a character set itself, so its name comes out right only if that of the
  // file is used for it.
  const item = new DicomParserService()
  item.updateDataset(first)
  expect(item.getString(DICOM_TAGS.PATIENT_NAME), 'in the character set of the file').toBe('Ömer')

  const rows = await service.getTagList(true)
  // Rows are sorted by tag, and the transfer syntax is the only element of group 0002 in the list,
  // so it comes first.
  expect(rows[0]).toMatchObject({ tagLabel: '(0002,0010)', value: syntax })
  // One more than was written: the transfer syntax. The element that unpacking puts at the start
  // of a deflated file would make it two, so this also shows that it is taken away.
  expect(rows).toHaveLength(Object.keys(SLICE).length + 1)
  // Keyed by tag, so that the expectations below don't depend on the order of rows.
  const values = Object.fromEntries(rows.map(({ tagLabel, keyword, value }) => [tagLabel, [keyword, value]]))
  // These hold for files without value representations as well, where the tag map fills in. The
  // descriptor shows -2048 there only because the pixel representation is 1. The table of 256
  // numbers is cut after 100, each followed by a backslash, and ends with the ellipsis.
  expect(values).toMatchObject({
    '(0008,0020)': ['Study Date', '02.01.2024'],
    '(0008,0030)': ['Study Time', '14:11:12'],
    '(0008,1140)': ['Referenced Image Sequence', '[Sequence]'],
    '(0010,0010)': ["Patient's Name", 'Şahin Gül'],
    '(0018,1114)': ['Estimated Radiographic Magnification Factor', '1.25\\3'],
    '(0020,0013)': ['Instance Number', '0'],
    '(0028,0010)': ['Rows', '40000'],
    '(0028,1101)': ['Red Palette Color Lookup Table Descriptor', '256\\-2048\\16'],
    '(0028,3006)': ['LUT Data', `${'7\\'.repeat(100)}…`],
    '(0029,1001)': ['[Private Tag]', '[Binary Data]'],
    '(7FE0,0010)': ['Pixel Data', '[Binary Data]'],
  })
  // An implicit file doesn't say how values are written, and the row shows that as a dash, though
  // the map knows it.
  expect(rows.find(({ tagLabel }) => tagLabel === '(0010,0010)')?.vr).toBe(name === 'implicit' ? '-' : 'PN')
})

test('holds one data set, and gives nothing while it has none', async () => {
  // Silences the expected messages and records them for the check below.
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const empty = new DicomParserService()
  // An array comes back empty rather than `undefined`, since a missing element counts as one of
  // length 0.
  expect([empty.getString('x00100010'), empty.hasTag('x00100010'), empty.getUint16Array('x00281101')]).toEqual([
    undefined,
    false,
    [],
  ])
  expect(await empty.getTagList(true)).toEqual([])
  expect(empty.parseSR()).toEqual({ metadata: null, tree: null })
  expect(log).toHaveBeenCalledWith('DicomParserService: dataset is not parsed')
  // Given back before the rest, so that errors of later steps are printed again.
  log.mockRestore()

  const service = await read(SLICE)
  // An empty blob would fail as no DICOM file. That the other message comes shows that the check
  // precedes the reading.
  await expect(service.parse(new Blob())).rejects.toThrow('Dataset already exist.')
  expect(() => service.updateDataset(service.dataset!)).toThrow('Dataset already exist.')
})

/**
 * Has 5000 bytes of pixels at its end, so that cutting off 1000 surely ends within them.
 */
const whole = writeDicom({ ...SLICE, [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(5000)] })
const deflated = writeDicom(SLICE, SYNTAX.deflated)
/**
 * Its empty pixel element stands last, so its final four bytes are the length. `packed` replaces
 * them with the mark for an unknown length and adds the parts.
 */
const endless = writeDicom({ ...SLICE, [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OB', new Uint8Array(0)] })
/** Packed images of unknown length: the table of offsets, and one part of 4 bytes without the mark of the end. */
const packed = new Uint8Array([
  ...endless.slice(0, -4),
  ...[0xff, 0xff, 0xff, 0xff],
  ...[0xfe, 0xff, 0x00, 0xe0, 0, 0, 0, 0],
  ...[0xfe, 0xff, 0x00, 0xe0, 4, 0, 0, 0, 1, 2, 3, 4],
])
/**
 * The item that closes a sequence of unknown length, tag (FFFE,E0DD) in little-endian order, with
 * length 0.
 */
const end = [0xfe, 0xff, 0xdd, 0xe0, 0, 0, 0, 0]

// Each case breaks another step of reading. In "cut off in a packed image" the part promises 4
// bytes and has 2; "without a mark" loses its first byte, so that "DICM" no longer stands at
// position 128.
test.each([
  ['cut off in its pixels', whole.slice(0, -1000)],
  ['cut off in its head', whole.slice(0, 300)],
  ['cut off between packed images', packed],
  ['cut off in a packed image', packed.slice(0, -2)],
  ['cut off while packed', deflated.slice(0, -20)],
  ['without a mark', whole.slice(1)],
  ['empty', new Uint8Array()],
])('refuses a file %s', async (_, bytes) => {
  // Only the base class is checked, since files without the mark fail with a plain `Error` and
  // damaged ones with `DamagedFileError`.
  await expect(new DicomParserService().parse(new Blob([bytes]))).rejects.toBeInstanceOf(Error)
})

// The counterpart of "cut off between packed images": the same bytes pass once the closing item
// follows.
test('takes packed images that end properly', async () => {
  const service = new DicomParserService()
  await service.parse(new Blob([packed, new Uint8Array(end)]))
  // The table of offsets, which comes first, is not counted as a fragment.
  expect(service.getElement(DICOM_TAGS.PIXEL_DATA_SEQUENCE)?.fragments).toHaveLength(1)
})

// Each element costs three numbers of two bytes: two for the tag, one for the length. A million
// make 3 million, below the limit of 4 million; 1.4 million make 4.2 million, which is too many.
// With 24 bytes of content an element takes 32, so the file has about 44.8 MB, and an eighth of
// that raises the limit to 5.6 million.
test.each([
  [1e6, 0, 'read'],
  [1.4e6, 0, expect.stringContaining('too many elements')],
  [1.4e6, 24, 'read'], // a long film
])('a file of %i elements of %i bytes is read unless they fill the memory', async (count, size, outcome) => {
  // One explicit little-endian element, (0029,1010) of kind LO: 8 bytes of head, then `size`
  // spaces.
  const element = [0x29, 0, 0x10, 0x10, ...Buffer.from('LO'), size, 0, ...Buffer.alloc(size, ' ')]
  // The element is repeated behind a complete file. That the tag is the same each time doesn't
  // matter, as the limit counts what is read, not what is kept.
  const file = new Blob([writeDicom(SLICE), Buffer.alloc((8 + size) * count, new Uint8Array(element))])
  const reading = new DicomParserService().parse(file).then(() => 'read')
  // Success and failure both end as a text, so that one comparison, by word or by matcher, serves
  // all rows.
  expect(await reading.catch(({ message }) => message)).toEqual(outcome)
})

// An empty item costs two numbers, those of its tag, as its length is read as one of four bytes.
// 2.1 million items make 4.2 million, above the limit of 4 million. The size of the packed file,
// which could raise the limit, is far too small here because equal items shrink to almost nothing.
test.each([
  [1000, 'unpacked'],
  [2.1e6, expect.stringContaining('too many elements')],
])('a packed file of %i empty items is unpacked for the page unless they fill its memory', async (count, outcome) => {
  // Items with tag (FFFE,E000) and length 0, 8 bytes each.
  const items = Buffer.alloc(8 * count, Uint8Array.of(0xfe, 0xff, 0, 0xe0, 0, 0, 0, 0))
  const unpacking = unpackFile(writeDicom({ ...SLICE, x00081140: ['SQ', items] }, SYNTAX.deflated))
  // Longer than the items alone means that the whole content was unpacked. Otherwise the length
  // itself is returned, so that a failure shows it.
  const answer = await unpacking.then(
    ({ length }) => (length > items.length ? 'unpacked' : length),
    ({ message }) => message,
  )
  expect(answer).toEqual(outcome)
})
