/*
 * Runs the app's media and archive services in a real browser, because they need its canvas,
 * recorder, screen capture and workers. One server and one browser serve all tests, while each
 * test has a fresh page, which it enters with `page.evaluate` to call the services through the
 * global `media`. Only plain values come back out, and they are compared here, partly with hashes
 * computed by Node. The server sends the app's own content policy, and messages about breaches of
 * it are gathered in `refused`.
 */
import { readFile } from 'node:fs/promises'
import { createHash } from 'node:crypto'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { CHROMIUM_FLAGS, provideQuickest } from '../scripts/chromium.ts'
import { contentPolicy } from '../server/app.ts'
import type { Media } from './media-page.ts'
import { servePageModule } from './page-module.ts'

declare const media: Media

let site: Awaited<ReturnType<typeof servePageModule>>
let browser: Browser
let page: Page
/**
 * Filled by the listener on the page's console and emptied before each test.
 */
let refused: string[]

beforeAll(async () => {
  const icon = await readFile('public/icon.png')
  site = await servePageModule('e2e/media-page.ts', (request, response) => {
    // Set on every request that comes through here, so that the page and its workers live under
    // the same policy as the app.
    response.setHeader('Content-Security-Policy', contentPolicy(request.headers.host ?? ''))
    if (request.url === '/icon.png') response.setHeader('Content-Type', 'image/png').end(icon)
    // The return value tells whether the request has been answered here; only the icon is.
    return request.url === '/icon.png'
  })
  // The two extra flags replace camera and screen by an artificial picture and answer the
  // permission prompt, which nobody could click here.
  browser = await chromium.launch({
    executablePath: provideQuickest(),
    args: [...CHROMIUM_FLAGS, '--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  })
})
afterAll(async () => {
  // Either may be undefined if the setup failed halfway.
  await browser?.close()
  site?.close()
})

beforeEach(async () => {
  refused = []
  // The screen is higher than it is wide, which the test of the shared screen depends on.
  page = await browser.newPage({ screen: { width: 1080, height: 1920 }, viewport: { width: 800, height: 600 } })
  page.on('console', message => {
    if (/Content Security Policy/.test(message.text())) refused.push(message.text())
  })
  await page.goto(site.url)
  // The address may have loaded before the module has put its services in place.
  await page.waitForFunction(() => 'media' in globalThis)
})
afterEach(() => page.close())

test('thumbnails of pictures fit their box; what is no picture has none', async () => {
  const seen = await page.evaluate(async () => {
    const { MediaService } = media
    // Gives type, width and height of the thumbnail, or null if there is none. The blob itself
    // could not leave the page.
    const thumbnail = async (content: Blob) => {
      const url = URL.createObjectURL(content)
      const blob = await MediaService.getImageThumbnail(url, 'white')
      return blob && [blob.type, ...Object.values(await MediaService.getNaturalSizeFromImageFile(blob))]
    }
    const canvas = document.createElement('canvas')
    canvas.width = 1000
    canvas.height = 500
    canvas.getContext('2d')!.fillRect(0, 0, 500, 500)
    const picture = (await MediaService.getBlobFromCanvas(canvas))!
    const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="20" height="40"><rect width="9" height="9"/></svg>'
    return {
      picture: await thumbnail(picture),
      vector: await thumbnail(new Blob([svg], { type: 'image/svg+xml' })),
      broken: await thumbnail(picture.slice(0, 100, picture.type)),
      dicom: await thumbnail(new Blob([new Uint8Array(128), 'DICM', new Uint8Array(500)])),
      pdf: await thumbnail(new Blob(['%PDF-1.4\n%%EOF'], { type: 'application/pdf' })),
      missing: await MediaService.getImageThumbnail('blob:http://localhost/gone', 'white'),
    }
  })
  // The longer side becomes 300 and the ratio stays: 1000 × 500 shrinks to 300 × 150, and the
  // drawing of 20 × 40 grows to 150 × 300. The broken picture is the good one cut after 100 bytes
  // with its type kept, so the type alone must not suffice.
  expect(seen).toEqual({
    picture: ['image/jpeg', 300, 150],
    vector: ['image/jpeg', 150, 300],
    broken: null,
    dicom: null,
    pdf: null,
    missing: null,
  })
})

test('a recorded video shows a frame, an audio file its cover', async () => {
  const seen = await page.evaluate(async () => {
    const { MediaService } = media
    const canvas = document.createElement('canvas')
    canvas.width = 320
    canvas.height = 240
    const context = canvas.getContext('2d')!
    const recorder = new MediaRecorder(canvas.captureStream(20), { mimeType: 'video/webm' })
    const parts: Blob[] = []
    recorder.ondataavailable = event => parts.push(event.data)
    recorder.start()
    // A canvas stream gets a new frame only when something is painted, so the same red is painted
    // again and again while the recorder runs.
    const timer = setInterval(() => {
      context.fillStyle = 'red'
      context.fillRect(0, 0, 320, 240)
    }, 30)
    await new Promise(resolve => setTimeout(resolve, 700))
    clearInterval(timer)
    // The recorder hands over its last data before it reports the stop. Without waiting for that,
    // `parts` could still be empty.
    await new Promise(resolve => {
      recorder.onstop = resolve
      recorder.stop()
    })
    const frame = await MediaService.getVideoThumbnail(URL.createObjectURL(new Blob(parts, { type: 'video/webm' })))

    const text = (value: string) => new TextEncoder().encode(value)
    // An ID3 picture entry: text encoding, type ended by a zero, kind of picture, an empty
    // description ended by a zero, then the data. That makes 1 + 9 + 1 + 1 + 1 + 7 = 20 bytes.
    const cover = [0, ...text('image/png'), 0, 3, 0, ...text('PICTURE')]
    const frameOfTag = [...text('APIC'), 0, 0, 0, cover.length, 0, 0, ...cover]
    // Lengths are written into the last of four bytes, the others being zero. That works as long
    // as they stay below 128: here 20 for the cover and 30 for the entry with its head of 10.
    const tag = [...text('ID3'), 3, 0, 0, 0, 0, 0, frameOfTag.length, ...frameOfTag]
    const song = new Blob([new Uint8Array(tag), new Uint8Array(200)], { type: 'audio/mpeg' })
    const picture = await MediaService.getAudioThumbnail(URL.createObjectURL(song))
    // Bytes that are neither video nor audio have to give null instead of an error.
    const noise = URL.createObjectURL(new Blob([new Uint8Array(300)]))
    return {
      frame: frame && (await MediaService.getNaturalSizeFromImageFile(frame)),
      cover: picture && [picture.type, await picture.text()],
      none: [await MediaService.getVideoThumbnail(noise), await MediaService.getAudioThumbnail(noise)],
    }
  })
  // A frame of 320 × 240 fits the box at 300 × 225. The cover comes back byte for byte, without
  // being decoded.
  expect(seen).toEqual({
    frame: { naturalWidth: 300, naturalHeight: 225 },
    cover: ['image/png', 'PICTURE'],
    none: [null, null],
  })
})

test('a shared screen keeps to its limits, on a portrait screen too', async () => {
  const seen = await page.evaluate(async () => {
    const reports: Record<string, any>[] = []
    // Has to be in place before the stream is requested, since the first report holds the
    // constraints that were asked for.
    media.appDebug.MediaStreams = record => reports.push(record)
    const stream = await media.MediaService.getOptimizedSharedStream('Low' as never, 'F6' as never, false)
    const track = stream!.getVideoTracks()[0]
    await media.MediaService.updateStreamPixelLimit(stream!, 100_000)
    // Read after the limit is lowered and before the track is stopped. The zeros stand in for
    // missing settings and fail the lower bound below.
    const { width = 0, height = 0 } = track.getSettings()
    const { frameRate } = track.getConstraints()
    media.MediaService.stopMediaStream(stream!)
    return { asked: reports[0].constraints.video, pixels: width * height, frameRate, state: track.readyState }
  })
  // The limits are turned to suit the portrait screen: the smaller one applies to the width.
  expect(seen.asked).toEqual({ width: { max: 720 }, height: { max: 1280 }, frameRate: { max: 6 } })
  // The lower bound makes sure that the picture is not shrunk far more than the limit demands.
  expect(seen.pixels).toBeGreaterThan(50_000)
  expect(seen.pixels).toBeLessThanOrEqual(100_000)
  expect(seen).toMatchObject({ frameRate: { max: 6 }, state: 'ended' })
})

test('a large file is hashed in pieces by a worker', async () => {
  const { digests, merged } = await page.evaluate(async () => {
    const { MediaService, FILE_CHUNK_SIZE } = media
    // One chunk full of zeros and four bytes beyond it, which makes two pieces. An empty blob is
    // added as a third case.
    const pieces = MediaService.sliceBlobToChunks(new Blob([new Uint8Array(FILE_CHUNK_SIZE), 'rest']), FILE_CHUNK_SIZE)
    const digests = await Promise.all([...pieces, new Blob()].map(MediaService.getSha256FromBlob))
    return { digests, merged: await MediaService.mergeSha256Hashes(digests.slice(0, 2) as string[]) }
  })
  const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex')
  // The first piece is expected to be 100 MiB of zeros, so this changes along with the chunk size.
  const expected = [sha256(Buffer.alloc(100 * 1024 * 1024)), sha256('rest'), sha256('')]
  expect(digests).toEqual(expected)
  // The merged hash is that of the hexadecimal texts written one after the other, not of the raw
  // bytes and not of the whole file.
  expect(merged).toBe(sha256(expected[0] + expected[1]))
  // Of three workers, the one with the large piece has ended and given its memory back.
  await expect.poll(() => page.workers().length).toBe(2)
})

test('archives are written and read by workers from the app’s own files', async () => {
  const seen = await page.evaluate(async () => {
    const { ZipService } = media
    const writer = await ZipService.createWriter()
    // 9 bytes of head and 1,000,000 equal letters: 1,000,009 in all, which pack down to almost
    // nothing. No type is given, so it has to be worked out when reading.
    const content = new Blob(['%PDF-1.4\n', 'x'.repeat(1_000_000)])
    for (const name of ['a/1.pdf', 'a/2.pdf']) await ZipService.addToWriter(writer, { name, blob: content })
    const archive = await ZipService.closeWriter(writer)
    const { entries, zipReader } = await ZipService.readFromURL(URL.createObjectURL(archive))
    const types = await Promise.all(entries.map(ZipService.getMimeType))
    const sizes = await Promise.all(entries.map(async entry => (await ZipService.getBlobData(entry))?.size))
    await ZipService.close(zipReader)
    return { types, sizes, packed: archive.size < 10_000 }
  })
  expect(seen).toEqual({ types: Array(2).fill('application/pdf'), sizes: [1_000_009, 1_000_009], packed: true })
  // A worker made from a blob would have the protocol `blob:`. Here at least one has to come from
  // the server.
  await expect.poll(() => page.workers().map(worker => new URL(worker.url()).protocol)).toContain('http:')
  expect(refused).toEqual([])
})

test('the icon carries the number of unread messages', async () => {
  const urls = await page.evaluate(async () => {
    const draw = (count: number) => media.MediaService.createIconWithBadge(count, 'hsl(0, 100%, 50%)', 'white')
    const pixel = async (url: string | null) => {
      const image = await media.MediaService.createImageElement(url!)
      const context = document.createElement('canvas').getContext('2d')!
      // Moves the image so that its point [500, 324] falls on the canvas's first pixel. The badge
      // has to cover that point: its colour, hsl(0, 100%, 50%), is 255, 0, 0.
      context.drawImage(image, -500, -324)
      return [image.width, ...context.getImageData(0, 0, 1, 1).data]
    }
    const [three, ten, eleven] = await Promise.all([3, 10, 11].map(draw))
    return { corner: await pixel(three), areSame: ten === eleven, differ: three !== ten }
  })
  // Ten and eleven have to give the very same address, so the exact number no longer matters
  // there, while three has an icon of its own.
  expect(urls).toEqual({ corner: [1024, 255, 0, 0, 255], areSame: true, differ: true })
})
