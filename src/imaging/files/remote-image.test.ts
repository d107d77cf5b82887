/*
 * Checks how the image is cut out of an archive's answer, how little is read when only its start
 * is wanted, and how a server that refuses the first way of asking is asked again. Stubs take the
 * place of `fetch` and note what they are asked; they are removed when their test ends, even a
 * failed one. The last test talks to a running Orthanc instead.
 */
import { readFile } from 'node:fs/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findOrthanc, startOrthanc } from '../../../scripts/orthanc'
import { fetchImage, fetchPicture, readStart, unwrapAnswer } from './remote-image'

const unwrap = (body: string, type: string) =>
  new TextDecoder().decode(unwrapAnswer(new TextEncoder().encode(body).buffer, type))

// The first type names no boundary, so its body comes back untouched, blank line and all. In the
// second the image starts at byte 13, behind the first blank line; the one inside the image must
// not count.
test.each([
  ['application/dicom', 'DICM\r\n\r\n--b--', 'DICM\r\n\r\n--b--'],
  [
    'multipart/related; type="application/dicom"; boundary=b',
    '--b\r\nA: 1\r\n\r\nDI\r\n\r\nCM\r\n--b--\r\n',
    'DI\r\n\r\nCM',
  ],
  ['Multipart/Related;boundary="b b";type=x', '\r\n--b b\r\nA: 1\r\n\r\nDICM\r\n--b b--', 'DICM'],
])('an answer of the type %s', (type, body, image) => {
  expect(unwrap(body, type)).toBe(image)
})

// Without a blank line the start falls behind the last byte (4 of 0, 9 of 5). The third has a
// start, but no boundary closes it: half an image must not pass for a whole one.
test.each(['', '--b--', '--b\r\nA: 1\r\n\r\nDICM'])('an answer without an image: %j', body => {
  expect(() => unwrap(body, 'multipart/related; boundary=b')).toThrow('no image')
})

test('of an image, an archive sends no more than is wanted, and the browser keeps nothing', async () => {
  const [part, count] = [32 * 1024, 100]
  let sent = 0
  const caches: unknown[] = []
  const answer = (_: string, { cache }: RequestInit) => {
    caches.push(cache)
    sent = 0
    const body = new ReadableStream<Uint8Array>({
      // Runs only while the stream has room, so `sent` tells how much was really drawn. Calls 0 to
      // 99 give 32 KiB each, the first with the head in front; call 100 closes the answer.
      pull(controller) {
        const text = sent ? '' : '--b\r\n\r\nDICM'
        const end = sent === count ? '\r\n--b--' : undefined
        controller.enqueue(new TextEncoder().encode(end ?? text.padEnd(part, '.')))
        if (end) controller.close()
        sent++
      },
    })
    const headers = { 'Content-Type': 'multipart/related; boundary=b' }
    return Promise.resolve(new Response(body, { headers }))
  }
  vi.stubGlobal('fetch', answer)
  onTestFinished(() => void vi.unstubAllGlobals())
  const open = <T>(read: Parameters<typeof readStart<T>>[2]) =>
    readStart({ url: 'https://archive.example/1' }, new AbortController().signal, read)

  const start = await open(bytes => Promise.resolve(new TextDecoder().decode(bytes)))
  expect(start.slice(0, 5)).toBe('DICM.')
  // Two parts fill the 64 KiB of a start; the stream may prepare a little more ahead of its
  // reader.
  expect(sent).toBeLessThan(5)
  const whole = await open((_, file) => file.arrayBuffer())
  // 3,276,800 bytes less the 7 of the head: what was read for the start has to be in the whole
  // again.
  expect(whole.byteLength).toBe(part * count - '--b\r\n\r\n'.length)
  expect(caches).toEqual(['no-store', 'no-store'])
})

test.each([400, 406])(
  'an archive that refuses to send images as they are stored (%i) is asked plainly',
  async status => {
    const asked: string[] = []
    vi.stubGlobal('fetch', async (_: string, { headers }: { headers: Record<string, string> }) => {
      asked.push(headers.Accept)
      return headers.Accept === '*/*' ? new Response('DICM') : new Response('', { status })
    })
    onTestFinished(() => void vi.unstubAllGlobals())
    // Refusals are remembered by origin as long as the module lives, so each status needs a host
    // of its own.
    const image = { url: `https://${status}.example/1` }
    for (let i = 0; i < 2; i++) expect((await fetchImage(image)).byteLength).toBe(4)
    // The second round goes straight to the plain question: three requests for two images.
    expect(asked).toEqual([expect.stringContaining('transfer-syntax=*'), '*/*', '*/*'])
  },
)

test.skipIf(!findOrthanc())('a real archive sends what it cannot unpack (skipped without Orthanc)', async () => {
  const { call, authorization, close } = await startOrthanc()
  onTestFinished(close)
  const file = new Uint8Array(await readFile('e2e/images/jpeg-2000.dcm'))
  await call('/instances', file)
  const [instance] = await call<Record<string, { Value: string[] }>[]>('/dicom-web/instances')
  const [url] = instance['00081190'].Value
  expect(new Uint8Array(await fetchImage({ url, authorization }))).toEqual(file)
  const picture = fetchPicture({ url: `${url}/rendered?viewport=8,8`, authorization })
  await expect(picture).rejects.toThrow('Status') // it would have to unpack the image for that
})
