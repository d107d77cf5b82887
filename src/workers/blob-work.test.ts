/*
 * Reads blobs piece by piece and hashes a large one, each also where the browser refuses the
 * quicker way.
 */
import { createHash } from 'node:crypto'
import { expect, it, vi } from 'vitest'
import { blobWork } from './blob-work'

/**
 * 251 doesn't divide the piece size of 1000, so a wrong offset shows: the piece from 1000 begins
 * with 247, the one from 2000 with 243.
 */
const BYTES = Uint8Array.from({ length: 2500 }, (_, i) => i % 251)

it.each([
  ['into given memory', () => undefined],
  [
    'where streams fill no given memory',
    () => vi.spyOn(Blob.prototype, 'stream').mockReturnValue(new ReadableStream()),
  ],
])('reads a file on, again, to its end and beyond: %s', async (id, prepare) => {
  // A plain `ReadableStream` gives no `byob` reader, which sends the second case through `slice`.
  prepare()
  const read = async (offset: number, blob?: Blob) => {
    const [memory, length] = await blobWork.readBlob({ id, blob, offset, memory: new ArrayBuffer(1000) })
    return new Uint8Array(memory, 0, length)
  }
  expect(await read(0, new Blob([BYTES]))).toEqual(BYTES.slice(0, 1000))
  // 1000 and 2000 continue the open stream, the others need a new one; 2000 has 500 bytes left,
  // 2500 and 9000 none.
  for (const offset of [1000, 2000, 0, 500, 2500, 9000]) {
    expect(await read(offset), `from ${offset}`).toEqual(BYTES.slice(offset, offset + 1000))
  }
  await blobWork.closeBlob({ id })
  await expect(read(0)).rejects.toThrow('not open')
  vi.restoreAllMocks()
})

it('names an image that is larger than the memory', async () => {
  const pieces = Array.from({ length: 101 }, (_, i) => new Uint8Array(1024 * 1024).fill(i))
  const image = new Blob(pieces)
  image.arrayBuffer = () => Promise.reject(new RangeError('Array buffer allocation failed'))
  const hash = createHash('sha256')
  for (const piece of pieces) hash.update(piece)
  expect(await blobWork.hashBlob(image)).toBe(hash.digest('hex'))
})
