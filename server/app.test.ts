/*
 * Puts serveBuiltApp behind a real HTTP server, with a small made-up build in a temporary folder,
 * and checks its answers through fetch: which paths give the page, a file or nothing, and how
 * packing, caching and ranges work. The last test calls contentPolicy directly.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { contentPolicy, serveBuiltApp } from './app.ts'

let folder: string
let server: Server
/**
 * Accepts HTML by name, as a browser does when it opens a page; this decides whether an unknown
 * path gets index.html.
 */
const PAGE = { accept: 'text/html,*/*;q=0.8' }
/**
 * Repeated 50 times, so that packing surely makes it shorter.
 */
const SCRIPT = 'export const text = "a script that is long enough to be worth packing"\n'.repeat(50)

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorl-app-'))
  await mkdir(join(folder, 'dist/assets'), { recursive: true })
  // secret.txt lies beside the served folder and .sources inside it; neither may be sent.
  const files = {
    'secret.txt': 'not yours',
    'dist/.sources': 'abc',
    'dist/index.html': '<!doctype html>',
    'dist/assets/index-1a2b.js': SCRIPT,
    'dist/ring.mp3': '0123456789',
  }
  for (const [name, text] of Object.entries(files)) await writeFile(join(folder, name), text)
  const handle = await serveBuiltApp(join(folder, 'dist'))
  server = createServer((request, response) => {
    // What the handler leaves alone is answered here, so a 404 in the tests can mean that it
    // declined the request.
    void handle(request, response).then(isHandled => isHandled || response.writeHead(404).end())
  })
  // Port 0 lets the system choose a free one; get reads it from the server's address.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
})

afterAll(async () => {
  server.close()
  await rm(folder, { recursive: true })
})

const get = (path: string, headers: Record<string, string> = {}, method = 'GET') =>
  fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`, { headers, method })

// The dot in "?x=1.5" belongs to the query and must not make the path look like a file. "%2f"
// keeps fetch from resolving the two dots before sending, and "/%" is an escape that can't be
// decoded, yet must still give the page.
test.each<[path: string, headers: Record<string, string>, status: number, type: string | null]>([
  ['/', {}, 200, 'text/html; charset=utf-8'],
  ['/', { accept: '' }, 200, 'text/html; charset=utf-8'],
  ['/', { accept: 'image/webp,*/*;q=0.8' }, 404, null],
  ['/', PAGE, 200, 'text/html; charset=utf-8'],
  ['/index.html', {}, 200, 'text/html; charset=utf-8'],
  ['/invite/abc?x=1.5', PAGE, 200, 'text/html; charset=utf-8'],
  ['/assets/index-1a2b.js', {}, 200, 'text/javascript; charset=utf-8'],
  ['/assets/index-old.js', {}, 404, null],
  ['/assets/index-old.js', PAGE, 404, null],
  ['/assets/old', {}, 404, null],
  ['/.sources', PAGE, 404, null],
  ['/..%2fsecret.txt', PAGE, 404, null],
  ['/%', PAGE, 200, 'text/html; charset=utf-8'],
])('%s with %o answers %i, also to who asks for the head alone', async (path, headers, status, type) => {
  for (const method of ['GET', 'HEAD']) {
    const response = await get(path, headers, method)
    expect([response.status, response.headers.get('content-type')]).toEqual([status, type])
  }
})

test.each(['br', 'gzip', 'identity'])('scripts travel as %s and may be kept for ever', async encoding => {
  const response = await get('/assets/index-1a2b.js', { 'accept-encoding': encoding })
  expect(response.headers.get('content-encoding')).toBe(encoding === 'identity' ? null : encoding)
  // The length counts the bytes sent, so it is below the script's own only when packed; fetch
  // unpacks the body, which is why the text below is the same for all three.
  expect(Number(response.headers.get('content-length')) < SCRIPT.length).toBe(encoding !== 'identity')
  expect(response.headers.get('cache-control')).toContain('immutable')
  expect(await response.text()).toBe(SCRIPT)
})

test('the page itself is asked for again each time, and not sent twice', async () => {
  const first = await get('/index.html')
  expect(first.headers.get('cache-control')).toBe('no-cache')
  // Sending the etag back asks whether the page has changed; 304 without a body says that it
  // hasn't.
  const second = await get('/index.html', { 'if-none-match': first.headers.get('etag')! })
  expect([second.status, await second.text()]).toEqual([304, ''])
})

// The sound has 10 bytes, numbered 0 to 9. An end of 99 is cut to 9; a start at 10 or a reversed
// range can't be met, and the whole sound comes with status 200.
test.each([
  ['bytes=0-1', 206, '01', 'bytes 0-1/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=7-99', 206, '789', 'bytes 7-9/10'],
  ['bytes=10-', 200, '0123456789', null],
  ['bytes=5-2', 200, '0123456789', null],
])('a sound is sent in parts: %s', async (range, status, text, contentRange) => {
  const response = await get('/ring.mp3', { range })
  expect([response.status, await response.text(), response.headers.get('content-range')]).toEqual([
    status,
    text,
    contentRange,
  ])
})

test('the policy lets no foreign script in, and a forged host adds nothing to it', () => {
  // The semicolon is part of the check: no further source may follow in script-src.
  expect(contentPolicy('localhost:4510')).toContain("script-src 'self' 'wasm-unsafe-eval';")
  expect(contentPolicy('localhost:4510')).toContain('ws://localhost:4510')
  // A host that isn't plain gets no ws: entry at all, so its semicolon can't begin a directive of
  // its own.
  expect(contentPolicy("x; script-src 'unsafe-inline'")).not.toContain('ws:')
})
