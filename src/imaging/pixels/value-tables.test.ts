/*
 * Builds small DICOM files in memory, each with one lookup table, and compares what the readers of
 * plain and of segmented tables return after parsing. `read` writes the table and runs the reader
 * it is given, so each case is only a list of numbers. The cases run in several transfer syntaxes,
 * as the order of bytes must not change the result.
 */
import { expect, test } from 'vitest'
import { parseDicomFile } from '../files/dicom-file'
import { SYNTAX, writeDicom } from '../files/test-dicom'
import { readTable, readTableOfParts } from './value-tables'

const [DESCRIPTOR, DATA] = ['x00281101', 'x00281201']

/** As every program writes words: the end of each that the file begins with. */
async function read(reader: typeof readTable, bits: number, count: number, parts: number[], syntax: string) {
  const bytes = bits === 8 ? Uint8Array.from(parts) : new Uint8Array(Uint16Array.from(parts).buffer)
  // An odd number of bytes gets a zero at the end: OW holds whole words, and `swap16` throws for
  // an odd length.
  const words = Buffer.alloc(Math.ceil(bytes.length / 2) * 2)
  words.set(bytes)
  if (syntax === SYNTAX.bigEndian) words.swap16()
  const file = writeDicom({ [DESCRIPTOR]: ['US', [count, 5, bits]], [DATA]: ['OW', new Uint8Array(words)] }, syntax)
  return reader(await parseDicomFile(file), DESCRIPTOR, DATA, false)
}

const HALF = 0x8000
const SYNTAXES = [SYNTAX.explicit, SYNTAX.bigEndian, SYNTAX.implicit]

// In the second case, a line of 4 from 10 to 20 gives 12.5, 15, 17.5 and 20, rounded to 13, 15, 18
// and 20.
test.each<[string, number, number[], number[]]>([
  ['values alone', 8, [0, 3, 7, 8, 9], [7, 8, 9]],
  ['a line up, and one down', 8, [0, 1, 10, 1, 4, 20, 1, 2, 0], [10, 13, 15, 18, 20, 10, 0]],
  [
    'a copy of two parts, whose line begins where it stands',
    8,
    [0, 1, 10, 1, 2, 20, 2, 2, 0, 0, 0, 0],
    [10, 15, 20, 10, 15, 20],
  ],
  ['a copy of a line alone', 8, [0, 1, 10, 1, 2, 20, 2, 1, 3, 0, 0, 0], [10, 15, 20, 20, 20]],
  ['wide values', 16, [0, 2, 1, HALF, 1, 2, 0], [1, HALF, HALF / 2, 0]],
  ['a copy of wide values, which counts in bytes', 16, [0, 1, 3, 0, 1, HALF, 2, 1, 6, 0], [3, HALF, HALF]],
])('a table that is written in parts, with %s', async (_, bits, parts, values) => {
  for (const syntax of SYNTAXES) {
    expect(await read(readTableOfParts, bits, values.length, parts, syntax)).toEqual({ first: 5, values })
  }
})

test.each<[string, number, number[]]>([
  ['a line from nowhere', 8, [1, 2, 9]],
  ['a copy of a copy', 8, [0, 1, 1, 2, 1, 3, 0, 0, 0]],
  ['parts of nothing', 8, [0, 1, 1, 0, 0, 0, 0, 0]],
  ['another kind of part', 8, [0, 1, 1, 3, 1, 1]],
  ['more values than there are', 16, [0, 9, 1, 2]],
])('a table that is written in parts is refused for %s', async (_, bits, parts) => {
  for (const syntax of SYNTAXES) {
    // Four values are more than any of these yields, so reading can't stop before it meets the
    // damage.
    await expect(read(readTableOfParts, bits, 4, parts, syntax)).rejects.toThrow(/table of colours/)
  }
})

test.each([8, 16])('a plain table of %i bits is the same whichever end of a word comes first', async bits => {
  for (const syntax of [SYNTAX.explicit, SYNTAX.bigEndian]) {
    expect(await read(readTable, bits, 4, [1, 2, 3, 4], syntax)).toEqual({ first: 5, values: [1, 2, 3, 4] })
  }
})
