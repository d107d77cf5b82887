/*
 * Checks how files are fetched, cut, digested and recognised, and the arithmetic that places and
 * limits pictures. The requests go to a small HTTP server that runs for the whole file and whose
 * paths stand for different behaviours: one knows ranges, one ignores them, one never ends its
 * answer, one is an error page. Texts, blobs and streams are built in the tests themselves. Only
 * the phone test replaces parts of the program, and it has to put the platform back for those
 * after it.
 */
import { fitGraphics, scaleToMegapixels } from 'src/core/media/fit-size'
import { createHash } from 'node:crypto'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import { SharingFramerate, SharingQuality } from 'src/core/media/media-enums'
import { FileChunkClient } from 'src/core/plugins/file-chunk-client'
import { MediaService } from '../media-service'
import { ZipService } from '../zip-service'
import { layOutBadge, placeCrop, placeFrame } from './picture-layout'
import { getScreenConstraints, limitPixels } from './screen-limits'

/**
 * The bytes repeat after 251, not after 256, so a piece cut at a wrong round offset shows: byte
 * 100 is 100, but byte 356 is 105.
 */
const FILE = Buffer.from(Array.from({ length: 1000 }, (_, i) => i % 251))

let server: Server
let site: string
/**
 * Range headers in the order of arrival. The first test compares the whole list, so no request
 * with a range may come before its own.
 */
const ranges: unknown[] = []
beforeAll(async () => {
  server = createServer((request, response) => {
    const range = request.headers.range
    if (range) ranges.push(range)
    // The end of an HTTP range is included: `bytes=100-149` means 50 bytes, hence the 1 added for
    // `subarray`. Without the header nothing matches and both stay undefined.
    const [, from, to] = /(\d+)-(\d+)/.exec(range ?? '') ?? []
    // `/whole` falls through to the last answer, which sends all 1000 bytes even when a range was
    // asked for. `/endless` writes them too but never closes the response. A HEAD request gets the
    // length without a body.
    if (request.url === '/missing') response.writeHead(404).end('<h1>Not found</h1>')
    else if (request.url === '/parts' && range) response.writeHead(206).end(FILE.subarray(Number(from), Number(to) + 1))
    else if (request.url === '/endless') response.writeHead(200).write(FILE)
    else response.writeHead(200, { 'Content-Length': FILE.length }).end(request.method === 'HEAD' ? undefined : FILE)
  })
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

/**
 * Null passes through, so a failed fetch shows up as a plain difference in the comparison.
 */
const bytesOf = async (blob: Blob | null) => blob && Buffer.from(await blob.arrayBuffer())

it('reads a part of a file, whether or not the server knows ranges', async () => {
  const part = FILE.subarray(100, 150)
  expect(await bytesOf(await MediaService.fetchRange(`${site}/parts`, 100, 50))).toEqual(part)
  // Here all 1000 bytes arrive, and the client itself has to cut out 100 to 149.
  expect(await bytesOf(await MediaService.fetchRange(`${site}/whole`, 100, 50))).toEqual(part)
  expect(ranges).toEqual(['bytes=100-149', 'bytes=100-149'])
  // Only 10 bytes are left from 990 on, so the part is shorter than asked for.
  expect((await MediaService.fetchRange(`${site}/whole`, 990, 50))?.size).toBe(10)
})

it('lets go of a long file once it has what was asked for', async () => {
  // The body never ends: whoever waited for all of it would run into the time limit of the test.
  const part = await MediaService.fetchRange(`${site}/endless`, 900, 50)
  expect(await bytesOf(part)).toEqual(FILE.subarray(900, 950))
})

it('never takes an error page or a failed request for a file', async () => {
  // One address answers with status 404 and a page, the other fails without any answer. Both must
  // end in null, not in an exception.
  for (const url of [`${site}/missing`, 'http://127.0.0.1:1/']) {
    expect(await MediaService.fetchRange(url, 0, 10)).toBeNull()
    expect(await MediaService.getBlobFromUrl(url)).toBeNull()
    expect(await MediaService.getReadableStreamFromUrl(url)).toBeNull()
    expect(await MediaService.getFileSizeFromUrl(url)).toBeNull()
  }
  // The signal is aborted before the call, so even an address that works gives nothing.
  expect(await MediaService.getBlobFromUrl(`${site}/whole`, undefined, AbortSignal.abort())).toBeNull()
  expect(await MediaService.getFileSizeFromUrl(`${site}/whole`)).toBe(1000)
})

it('reads files of the phone through its own server', async () => {
  const readChunk = vi.spyOn(FileChunkClient, 'readChunk').mockResolvedValue(new Blob(['native']))
  const phone = vi.spyOn(Environment as { isMobileOs: boolean }, 'isMobileOs', 'get').mockReturnValue(true)
  const blob = await MediaService.fetchRange('https://localhost/_capacitor_file_/data/a%20b', 5, 7)
  expect(await blob?.text()).toBe('native')
  // The path arrives decoded and without host and prefix: `a%20b` has become `a b`.
  expect(readChunk).toHaveBeenCalledWith('/data/a b', 5, 7)
  // A phone's browser has ordinary addresses.
  expect((await MediaService.fetchRange(`${site}/parts`, 1, 2))?.size).toBe(2)
  readChunk.mockRejectedValue(new Error('gone'))
  expect(await MediaService.fetchRange('https://localhost/_capacitor_file_/x', 5, 7)).toBeNull()
  // Later tests have to see the real platform again.
  phone.mockRestore()
})

const sha256 = (data: string) => createHash('sha256').update(data).digest('hex')

it('digests texts, and names a file by the digest of its digests', async () => {
  expect(await MediaService.getSha256FromString('')).toBe(
    'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855',
  )
  // The ë takes two bytes in UTF-8, so a digest made from another encoding would differ.
  expect(await MediaService.getSha256FromString('Zoë')).toBe(sha256('Zoë'))
  // Even a single digest is digested again. Several are joined as hexadecimal text, in their order
  // and with nothing in between.
  expect(await MediaService.mergeSha256Hashes([sha256('a')])).toBe(sha256(sha256('a')))
  expect(await MediaService.mergeSha256Hashes([sha256('a'), sha256('b')])).toBe(sha256(sha256('a') + sha256('b')))
})

it('cuts blobs and lists', async () => {
  const MIB = 1024 * 1024
  const blob = new Blob([new Uint8Array(60 * MIB)])
  // A chunk has at most 25 MiB, and the last one takes the rest: 60 = 25 + 25 + 10. An empty blob
  // gives no chunk at all.
  expect(MediaService.sliceBlobToChunks(blob).map(({ size }) => size / MIB)).toEqual([25, 25, 10])
  expect(MediaService.sliceBlobToChunks(new Blob())).toEqual([])
  expect(MediaService.sliceArrayToChunks('abcdefghijkl'.split('')).map(group => group.join(''))).toEqual([
    'abcde',
    'fghij',
    'kl',
  ])
  const bytes = MediaService.getArrayBufferFromBase64('data:image/png;base64,AP8Q')
  expect([...new Uint8Array(bytes)]).toEqual([0, 255, 16])
})

const utf16 = (text: string) => Buffer.from(text, 'utf16le')

/** Phones put sounds into it, too. */
const FILM = Buffer.from('\0\0\0\x18ftypisom\0\0\0\0isommp42')

// Each row has the content, the declared type and the expected one. What the bytes show wins over
// the declaration, as with the PNG called a JPEG, except where they show only a container: the
// same film bytes stay `audio/mp4` when declared as sound, but turn `video/quicktime` into
// `video/mp4`.
it.each<[string, BlobPart[], string, string]>([
  ['DICOM', [new Uint8Array(128), 'DICM', new Uint8Array(64)], '', 'application/dicom'],
  ['PDF', ['%PDF-1.4\n%%EOF'], 'text/plain', 'application/pdf'],
  [
    'old office container',
    [Buffer.from('d0cf11e0a1b11ae1', 'hex'), new Uint8Array(600)],
    'application/msword',
    'application/msword',
  ],
  ['SVG', ['<svg xmlns="http://www.w3.org/2000/svg"/>'], 'image/svg+xml', 'image/svg+xml'],
  [
    'picture of another type',
    [Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex'), new Uint8Array(40)],
    'image/jpeg',
    'image/png',
  ],
  ['a dictation', [FILM], 'audio/mp4', 'audio/mp4'],
  ['a film', [FILM], 'video/quicktime', 'video/mp4'],
  ['unknown', ['Hallo Welt'], 'text/plain', 'text/plain'],
  ['unknown without a type', [utf16('?')], '', ''],
  ['empty', [], 'text/csv', 'text/csv'],
])('%s: type of the content', async (_, parts, declared, type) => {
  expect(await MediaService.getMimeTypeFromBlob(new Blob(parts, { type: declared }))).toBe(type)
})

it('recognises documents that are archives', async () => {
  const main = 'wordprocessingml.document'
  // The archive's list names the type of its main part, which ends in `.main+xml`; the type of the
  // whole file is the same without that ending.
  const types = `<Types><Override ContentType="application/vnd.openxmlformats-officedocument.${main}.main+xml"/></Types>`
  const writer = await ZipService.createWriter()
  await ZipService.addToWriter(writer, { name: '[Content_Types].xml', blob: new Blob([types]) })
  await ZipService.addToWriter(writer, { name: 'word/document.xml', blob: new Blob(['<document/>']) })
  const document = await ZipService.closeWriter(writer)
  expect(await MediaService.getMimeTypeFromBlob(document)).toBe(`application/vnd.openxmlformats-officedocument.${main}`)
})

it('recognises a stream by its start and ends it', async () => {
  const cancel = vi.fn()
  const start = new TextEncoder().encode('%PDF-1.4\n'.padEnd(5000))
  // Each pull gives the same 5000 bytes and the stream never closes, so the answer must come from
  // the start alone, and the source must be cancelled.
  const stream = new ReadableStream<Uint8Array>({ pull: controller => controller.enqueue(start), cancel })
  expect(await MediaService.getMimeTypeFromReadableStream(stream)).toBe('application/pdf')
  expect(cancel).toHaveBeenCalled()
})

// Only the pair of ids in brackets at the end goes. Colons within a name stay, as does the last
// letter that tells two cameras of one device apart.
it.each([
  ['Camera (046d:0825)', 'Camera'],
  ['Integrated Camera: Integrated I (5986:2113)', 'Integrated Camera: Integrated I'],
  ['Microphone', 'Microphone'],
  ['Integrated Camera: Integrated C (5986:2113)', 'Integrated Camera: Integrated C'],
  ['Webcam: HD', 'Webcam: HD'],
])('the device %j is shown as %j', (label, shown) => expect(MediaService.cleanDeviceLabel(label)).toBe(shown))

it('limits a shared screen to the pixels of its quality', () => {
  const portrait = { width: 1080, height: 1920 }
  // For an upright screen the sides of 1280 × 720 change places.
  expect(getScreenConstraints(SharingQuality.Low, SharingFramerate.F3, portrait)).toEqual({
    width: { max: 720 },
    height: { max: 1280 },
    frameRate: { max: 3 },
  })
  expect(getScreenConstraints(SharingQuality.High, SharingFramerate.F15, portrait)).toEqual({ frameRate: { max: 15 } })
  // 2560 × 1440 has four times the allowed pixels, so each side is halved. Exactly at the limit
  // nothing has to change, which null says.
  expect(limitPixels({ width: 2560, height: 1440 }, 1280 * 720)).toEqual({ width: 1280, height: 720 })
  expect(limitPixels({ width: 1280, height: 720 }, 1280 * 720)).toBeNull()
})

it('places pictures', () => {
  // The crop begins 50 to the left of the picture. Drawn at double size, that leaves 100 empty
  // pixels, and the picture starts after them.
  expect(placeCrop({ x: -50, y: 20, width: 100, height: 100 }, 200)).toEqual({
    source: [0, 20, 100, 100],
    target: [100, 0, 200, 200],
  })
  // The square takes the height of 480; of the 160 left over in width, 80 are cut off on either
  // side.
  expect(placeFrame(640, 480, true)).toEqual({ width: 480, height: 480, x: -80, y: 0 })
  // 12 megapixels become one: both sides shrink by √(1/12), about 0.289.
  expect(scaleToMegapixels(4000, 3000, 1)).toEqual({ width: 1155, height: 866 })
  expect(fitGraphics(800, 600, 8)).toEqual({ width: 800, height: 600 })
  // The width would round to 0 here, but a side keeps at least one pixel.
  expect(fitGraphics(1, 20_000, 8)).toEqual({ width: 1, height: 4096 })
  expect([3, 9, 10].map(count => layOutBadge(count).text)).toEqual(['3', '9', '+9'])
})
