/*
 * Tests ZipService against real archives, most of them written by the service itself and some then
 * changed byte by byte. They are read from a blob, from a blob address, from a local HTTP server
 * and through a mocked phone. The tests cover the format as other programs see it, the types and
 * names of entries, and the refusal of archives that are encrypted, damaged, oversized or oddly
 * named. Where reading fails, they also tell a damaged archive from one that could not be reached.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { inflateRawSync } from 'node:zlib'
import { BlobReader, BlobWriter, ZipWriter } from '@zip.js/zip.js'
import { expect, it, onTestFinished, vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import { FileChunkClient } from 'src/core/plugins/file-chunk-client'
import { createBlobAddress } from './media/blob-addresses'
import { ERR_UNREADABLE, type ZipWriterItem, ZipService } from './zip-service'

/**
 * Hoisted, because vi.mock is moved above the imports and its factory needs this function.
 */
const stat = vi.hoisted(() => vi.fn<() => Promise<{ size: number }>>())
vi.mock('@capacitor/filesystem', () => ({ Filesystem: { stat } }))

/**
 * "DICM" behind 128 bytes is what marks a DICOM file. With the zeros it has 200,132 bytes, which
 * pack into very few.
 */
const DICOM = new Blob([new Uint8Array(128), 'DICM', new Uint8Array(200_000)])
const PDF = new Blob(['%PDF-1.7\n%âãÏÓ\n'])

async function pack(items: ZipWriterItem[]) {
  const writer = await ZipService.createWriter()
  for (const item of items) await ZipService.addToWriter(writer, item)
  return ZipService.closeWriter(writer)
}

/**
 * Goes past ZipService and uses the library directly, to write passwords and names that the
 * service is to meet only when reading.
 */
async function packWith(files: { name: string; password?: string }[]) {
  const writer = new ZipWriter(new BlobWriter())
  for (const { name, password } of files) await writer.add(name, new BlobReader(PDF), { password })
  return writer.close()
}

/** The files by name, read by the letter of the format. */
function readWithoutLibrary(zip: Buffer): Map<string, Buffer> {
  // The closing record is searched from the back. It holds the number of entries at 10 and the
  // place of their list at 16.
  const end = zip.lastIndexOf('PK\x05\x06')
  const files = new Map<string, Buffer>()
  let at = zip.readUInt32LE(end + 16)
  for (let count = zip.readUInt16LE(end + 10); count > 0; count--) {
    expect(zip.toString('latin1', at, at + 4)).toBe('PK\x01\x02')
    // From the entry in the list: how it is packed, its packed size, and where its local header
    // begins.
    const [method, size, local] = [zip.readUInt16LE(at + 10), zip.readUInt32LE(at + 20), zip.readUInt32LE(at + 42)]
    const nameLength = zip.readUInt16LE(at + 28)
    // The local header has 30 fixed bytes, then a name and an extra field. Their lengths are read
    // there, since the extra field may differ from the one in the list.
    const start = local + 30 + zip.readUInt16LE(local + 26) + zip.readUInt16LE(local + 28)
    const data = zip.subarray(start, start + size)
    // Method 8 is deflate; anything else is taken as stored unpacked.
    files.set(zip.toString('utf8', at + 46, at + 46 + nameLength), method === 8 ? inflateRawSync(data) : data)
    // The next entry follows 46 fixed bytes, the name, the extra field and the comment.
    at += 46 + nameLength + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32)
  }
  return files
}

it('other programs open what is written', async () => {
  const blob = await pack([
    { name: 'Müller^Eva', isFolder: true },
    { name: 'Müller^Eva/1.2.3/0.DCM', blob: DICOM },
    { name: 'neither folder nor file' },
    { name: 'empty', blob: new Blob([]) },
  ])
  const files = readWithoutLibrary(Buffer.from(await blob.arrayBuffer()))
  // A folder gets a slash at its end, an item with neither blob nor isFolder is left out, and an
  // empty blob still makes a file.
  expect([...files.keys()]).toEqual(['Müller^Eva/', 'Müller^Eva/1.2.3/0.DCM', 'empty'])
  expect(files.get('Müller^Eva/1.2.3/0.DCM')?.equals(Buffer.from(await DICOM.arrayBuffer()))).toBe(true)
})

it('reads names, types and contents of the entries', async () => {
  const blob = await pack([
    { name: 'a', isFolder: true },
    { name: 'a/b/c.dcm', blob: DICOM },
    { name: 'letter', blob: PDF },
    { name: 'folder\\note', blob: new Blob(['Hallo']) },
    { name: 'empty', blob: new Blob([]) },
  ])
  const { entries, zipReader } = await ZipService.readFromBlob(blob)
  const types = await Promise.all(entries.map(entry => ZipService.getMimeType(entry)))
  // "letter" has no extension, so its type can only come from its contents. The folder, the plain
  // text and the empty file have none.
  expect(types).toEqual([null, 'application/dicom', 'application/pdf', null, null])
  // A backslash separates folders too, and a folder has no file name.
  expect(entries.map(ZipService.getFileNameFromEntry)).toEqual(['', 'c.dcm', 'letter', 'note', 'empty'])
  expect(await ZipService.getBlobData(entries[0])).toBeNull()
  expect(await (await ZipService.getBlobData(entries[3]))?.text()).toBe('Hallo')
  expect((await ZipService.getBlobData(entries[1]))?.size).toBe(DICOM.size)
  await ZipService.close(zipReader)
})

it('refuses an archive whose first entry is encrypted, and only that', async () => {
  const encrypted = await packWith([{ name: 'a', password: 'secret' }, { name: 'b' }])
  await expect(ZipService.readFromBlob(encrypted)).rejects.toThrow('Zip file is encrypted')
  const later = await packWith([{ name: 'a' }, { name: 'b', password: 'secret' }])
  const { entries } = await ZipService.readFromBlob(later)
  expect(entries.map(entry => entry.encrypted)).toEqual([false, true])
  // Looking into the encrypted entry fails and may be logged; the caller just gets null.
  vi.spyOn(console, 'error').mockReturnValue()
  expect(await ZipService.getMimeType(entries[1])).toBeNull()
})

it.each([
  ['by what stands behind names', 80, 1, 60_000],
  ['by its names', 290, 60_000, 0],
])(
  'of an archive that somebody has sent, no endless list of contents is read: long %s',
  async (_, count, name, extra) => {
    const writer = new ZipWriter(new BlobWriter())
    // The length of an extra field has two bytes, as has that of a name, so 60,000 fits into one
    // entry and only many entries make the list long.
    const extraField = new Map([[0x9999, new Uint8Array(extra)]])
    // The number in front keeps the names different. The lists come to about 80 × 60,000 = 4.8
    // million bytes of extra fields, or 290 × 60,000 = 17.4 million of names.
    for (let i = 0; i < count; i++) await writer.add(`${i}`.padEnd(name, 'a'), undefined, { extraField })
    const blob = await writer.close()
    await expect(ZipService.readFromURL(createBlobAddress(blob))).rejects.toThrow('lists more than can be true')
    // The same archive is read in full from a blob: the limit holds for addresses only.
    expect((await ZipService.readFromBlob(blob)).entries).toHaveLength(count)
  },
)

it('of an archive that somebody has sent, long paths are read', async () => {
  // About 90 × 50,000 = 4.5 million bytes of names must pass, so a limit for names has to lie
  // between this and the 17.4 million above.
  const series = await pack(Array.from({ length: 90 }, (_, i) => ({ name: `${'a'.repeat(50_000)}/${i}`, blob: PDF })))
  expect((await ZipService.readFromURL(createBlobAddress(series))).entries).toHaveLength(90)
})

it('refuses a name twice and keeps the archive usable', async () => {
  const writer = await ZipService.createWriter()
  await ZipService.addToWriter(writer, { name: 'a', blob: PDF })
  await expect(ZipService.addToWriter(writer, { name: 'a', blob: DICOM })).rejects.toThrow('File already exists')
  // The refused file must leave nothing behind that disturbs the next one or the closing.
  await ZipService.addToWriter(writer, { name: 'b', blob: PDF })
  const { entries } = await ZipService.readFromBlob(await ZipService.closeWriter(writer))
  expect(entries.map(entry => entry.filename)).toEqual(['a', 'b'])
})

it.each(['../../x.pdf', '/x.pdf', 'C:\\x.pdf', '..\\x.pdf', 'a/../../x.pdf'])('refuses the name %j', async name => {
  await expect(ZipService.readFromBlob(await packWith([{ name }]))).rejects.toThrow('Unsafe filename')
})

it.each([true, false])('reads an archive from an address, ranges known there: %j', async knowsRanges => {
  // Random bytes can't be packed smaller, so the archive has over 600,000 bytes and reading a part
  // differs clearly from reading it all. One call of getRandomValues gives at most 65,536.
  const noise = crypto.getRandomValues(new Uint8Array(60_000))
  const items = Array.from({ length: 10 }, (_, i) => ({ name: `${i}.bin`, blob: new Blob([noise]) }))
  const zip = Buffer.from(await (await pack([...items, { name: 'letter', blob: PDF }])).arrayBuffer())
  const methods = new Set<string | undefined>()
  let sent = 0
  const server = createServer((request, response) => {
    methods.add(request.method)
    const [, from, to] = /(\d+)-(\d+)/.exec(request.headers.range ?? '') ?? []
    const isPart = knowsRanges && from !== undefined
    // The end of a range is included, that of subarray is not, hence the 1. A server without
    // ranges ignores the header and sends everything with status 200.
    const body = isPart ? zip.subarray(Number(from), Number(to) + 1) : zip
    sent += body.length
    if (isPart) response.setHeader('Content-Range', `bytes ${from}-${Number(from) + body.length - 1}/${zip.length}`)
    response.writeHead(isPart ? 206 : 200, { 'Content-Length': body.length }).end(body)
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const { entries, zipReader } = await ZipService.readFromURL(
    `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
  )
  // The letter is the last of eleven entries, so a reader that knows ranges can leave the noise
  // alone.
  expect(await ZipService.getMimeType(entries[10])).toBe('application/pdf')
  await ZipService.close(zipReader)
  server.close()
  // No HEAD request to learn the size first.
  expect([...methods]).toEqual(['GET'])
  // Less than half is sent exactly when ranges are known.
  expect(sent < zip.length / 2).toBe(knowsRanges)
})

it('what a browser has stored is read where it lies, however large: never as a whole', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch')
  onTestFinished(() => fetched.mockRestore())
  const zip = await pack([{ name: 'a', blob: DICOM }])
  // Not awaited yet: what the call looks up before its first pause still finds the blob; from the
  // next line on, every WeakRef is empty, as after garbage collection.
  const reading = ZipService.readFromURL(createBlobAddress(zip))
  const memory = vi.spyOn(WeakRef.prototype, 'deref').mockReturnValue(undefined) // nobody else keeps it
  onTestFinished(() => memory.mockRestore())
  const { entries, zipReader } = await reading
  expect((await ZipService.getBlobData(entries[0]))?.size).toBe(DICOM.size)
  await ZipService.close(zipReader)
  expect(fetched).not.toHaveBeenCalled()
})

/** As a phone's page reads it, from its own server. */
function storeOnPhone(zip: Blob) {
  const phone = vi.spyOn(Environment as { isMobileOs: boolean }, 'isMobileOs', 'get').mockReturnValue(true)
  onTestFinished(() => phone.mockRestore())
  stat.mockResolvedValue({ size: zip.size })
  const readChunk = vi.spyOn(FileChunkClient, 'readChunk')
  // A start outside the file fails as a server error would, while a length that reaches past the
  // end is cut by slice.
  readChunk.mockImplementation(async (_, offset, length) => {
    if (offset < 0 || offset >= zip.size) throw new Error('Status: 500')
    return zip.slice(offset, offset + length)
  })
  return { url: 'https://localhost/_capacitor_file_/study', readChunk }
}

it.each([
  ['behind its end', 0, 100_000],
  ['before its start', 40, 0],
])('on a phone, too, an archive is damaged whose file lies %s', async (_, shift, place) => {
  const bytes = new Uint8Array(await (await pack(['a', 'b'].map(name => ({ name, blob: DICOM })))).arrayBuffer())
  const view = new DataView(bytes.buffer)
  // Without a comment the closing record has 22 bytes, and the place of the list stands at its
  // byte 16, so 6 from the end.
  const list = view.getUint32(bytes.length - 6, true)
  const second = bytes.indexOf(0x50, list + 46) // "PK" begins an entry
  view.setUint32(bytes.length - 6, list + shift, true) // all places count from there
  // With a shift of 40 the list claims to begin 40 bytes later than it does. Counted from there,
  // the 40 of the first entry means byte 0, and the 0 of the second means 40 bytes before the
  // file.
  view.setUint32(list + 42, shift, true)
  view.setUint32(second + 42, place, true)
  const { entries } = await ZipService.readFromURL(storeOnPhone(new Blob([bytes])).url)
  // The failed read must count as damage, not as a phone that can't be reached, although readChunk
  // throws in both cases.
  await expect(ZipService.getBlobData(entries[1])).rejects.not.toThrow(ERR_UNREADABLE)
})

it('a phone whose own server does not answer for a moment says nothing of an archive', async () => {
  // About 6 million bytes in all, so that reading the last entry has not brought in the first one
  // as well.
  const noise = new Blob([crypto.getRandomValues(new Uint8Array(60_000))])
  const items = Array.from({ length: 100 }, (_, i) => ({ name: `${i}`, blob: noise }))
  const zip = await pack(items)
  const { url, readChunk } = storeOnPhone(zip)
  const { entries, zipReader } = await ZipService.readFromURL(url)
  expect((await ZipService.getBlobData(entries[99]))?.size).toBe(noise.size)
  readChunk.mockRejectedValue(new Error('Load failed'))
  await expect(ZipService.getBlobData(entries[0])).rejects.toThrow(ERR_UNREADABLE)
  await ZipService.close(zipReader)
  await expect(ZipService.readFromURL(url)).rejects.toThrow(ERR_UNREADABLE)
})

it('reports damaged contents', async () => {
  const bytes = new Uint8Array(await (await pack([{ name: 'a', blob: DICOM }])).arrayBuffer())
  // Turns all bits of one byte near the front. The list at the end stays whole, so the archive
  // opens and only unpacking fails.
  bytes[bytes.indexOf(0x61) + 30] ^= 0xff
  const { entries } = await ZipService.readFromBlob(new Blob([bytes]))
  await expect(ZipService.getBlobData(entries[0])).rejects.toThrow(/./)
  await expect(ZipService.readFromBlob(PDF)).rejects.toThrow('File format is not recognized')
})

it.each([
  ['too large to be true', 300 * 1024 * 1024, 'would unpack to'],
  ['too large together', 100 * 1024 * 1024, 'would unpack to'],
  ['larger than it says', 100_000, 'Invalid uncompressed size'],
])('files that are %s are not unpacked', async (_, declaredSize, reason) => {
  const files = ['a', 'b', 'c'].map(name => ({ name, blob: DICOM }))
  const zip = Buffer.from(await (await pack(files)).arrayBuffer())
  const size = Buffer.from(Uint32Array.of(DICOM.size).buffer)
  // Writes the false size wherever the true one stands, so that no two places contradict each
  // other. In the second case each file claims 100 MB, and three together are too much; in the
  // third, 100,000 is less than the 200,132 that come out.
  for (let at = zip.indexOf(size); at >= 0; at = zip.indexOf(size, at + 4)) zip.writeUInt32LE(declaredSize, at)
  const unpack = async () => {
    const { entries, zipReader } = await ZipService.readFromBlob(new Blob([zip]))
    // Only the first entry is asked for, so the sizes of the others must be counted before
    // anything is unpacked. The reader is closed on failure too.
    await ZipService.getBlobData(entries[0]).finally(() => ZipService.close(zipReader))
  }
  await expect(unpack()).rejects.toThrow(reason)
})

it('bytes that stand for several files are unpacked once', async () => {
  const zip = Buffer.from(await (await pack(['a', 'b'].map(name => ({ name, blob: DICOM })))).arrayBuffer())
  const second = zip.lastIndexOf('PK\x01\x02')
  // Copies the place of the first local header, at byte 42 of its entry, into the second: both
  // names now lead to the same bytes.
  zip.writeUInt32LE(zip.readUInt32LE(zip.indexOf('PK\x01\x02') + 42), second + 42)
  const { entries, zipReader } = await ZipService.readFromBlob(new Blob([zip]))
  expect((await ZipService.getBlobData(entries[0]))?.size).toBe(DICOM.size)
  // The first reading succeeds; the overlap shows when the second entry asks for bytes already
  // used.
  await expect(ZipService.getBlobData(entries[1])).rejects.toThrow('Overlapping entry found')
  await ZipService.close(zipReader)
})
