import { expect, onTestFinished, test, vi } from 'vitest'
import { readStart, unwrapAnswer } from './remote-image'

const unwrap = (body: string, type: string) =>
  new TextDecoder().decode(unwrapAnswer(new TextEncoder().encode(body).buffer, type))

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
  expect(sent).toBeLessThan(5)
  const whole = await open((_, file) => file.arrayBuffer())
  expect(whole.byteLength).toBe(part * count - '--b\r\n\r\n'.length)
  expect(caches).toEqual(['no-store', 'no-store'])
})
