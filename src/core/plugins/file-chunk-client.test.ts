/*
 * Runs FileChunkClient against a real local HTTP server that works on files in a temporary
 * directory, while the plugins for the app's state and the server's start are mocked. A request
 * travels from the client through fetch to `serve`, which checks the token and then appends or
 * reads. The client keeps its server info in a static field, so it is cleared before each test.
 */
import { appendFile, mkdtemp, open, readFile, rm } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { App } from '@capacitor/app'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { FileChunk, type FileChunkServerInfo } from './file-chunk'
import { FileChunkClient } from './file-chunk-client'

vi.mock('@capacitor/app', () => ({ App: { getState: vi.fn(), addListener: vi.fn() } }))
vi.mock('./file-chunk', () => ({ FileChunk: { startServer: vi.fn() } }))

const authToken = 'chunk-token'
let server: Server
let dir: string

/** The phone's side of the exchange, over real files. */
async function serve(request: IncomingMessage): Promise<{ status: number; bytes?: Buffer | string }> {
  const { pathname, searchParams: query } = new URL(request.url!, 'http://localhost')
  const body = await buffer(request)
  if (request.headers.authorization !== authToken) return { status: 403, bytes: 'wrong token' }
  // Decoded only after the URL has been parsed, so an encoded "#" or "?" stays part of the path.
  // Only the first "/files" is removed; a later one belongs to the file's own path.
  const path = decodeURIComponent(pathname.replace('/files', ''))
  if (request.method === 'PUT') {
    await appendFile(path, body)
    return { status: 204 }
  }
  const file = await open(path)
  try {
    const length = Number(query.get('l'))
    // A read can end early: offset 6 and length 100 in the 10 bytes of "Hallo Welt" yield 4 bytes,
    // and the cut below drops the unused rest of the buffer.
    const { bytesRead, buffer: bytes } = await file.read(Buffer.alloc(length), 0, length, Number(query.get('o')))
    return { status: 200, bytes: bytes.subarray(0, bytesRead) }
  } finally {
    await file.close()
  }
}

beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'chunks-'))
  server = createServer((request, response) => {
    // A failure such as a missing file becomes a 404. If even the answer can't be written, the
    // connection is closed so that the client doesn't wait for it.
    serve(request)
      .catch(() => ({ status: 404, bytes: 'no such file' }))
      .then(({ status, bytes }) => response.writeHead(status).end(bytes))
      .catch(() => response.destroy())
  })
  // Port 0 lets the system pick a free port.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
})

afterAll(async () => {
  await new Promise(resolve => server.close(resolve))
  await rm(dir, { recursive: true })
})

/**
 * A function because the port is known only once the server listens.
 */
const info = (): FileChunkServerInfo => ({
  version: 2,
  platform: 'android',
  baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/files`,
  authToken,
  chunkSize: 104857600,
  encryptionType: 'none',
  ready: true,
})

beforeEach(() => {
  // This also removes the mocked answers, so startServer needs its own again below.
  vi.resetAllMocks()
  FileChunkClient.fileChunkServerInfo = null
  vi.mocked(FileChunk.startServer).mockImplementation(async () => info())
})

it('appends and reads pieces, whatever the name of the file, and starts the server once', async () => {
  const path = join(dir, 'Befund #1? 100% +ü.txt')
  // Both calls come before the server has started and must share one start, as the single recorded
  // call below proves.
  await Promise.all([FileChunkClient.appendChunk(path, new Blob(['Hallo '])), FileChunkClient.checkOrStartServer()])
  await FileChunkClient.appendChunk(path, new Blob(['Welt']))
  expect(await readFile(path, 'utf8')).toBe('Hallo Welt')
  expect(await (await FileChunkClient.readChunk(path, 6, 100))?.text()).toBe('Welt')
  expect(vi.mocked(FileChunk.startServer).mock.calls).toEqual([[{ key: '', encryption: false, chunkSize: 104857600 }]])
})

it('fails with the answer of the server', async () => {
  await expect(FileChunkClient.readChunk(join(dir, 'none'), 0, 1)).rejects.toThrow(
    'Status: 404, ResponseText: no such file',
  )
  // Info set by hand skips the start, so the request goes out with a token that `serve` refuses.
  FileChunkClient.fileChunkServerInfo = { ...info(), authToken: 'other' }
  await expect(FileChunkClient.appendChunk(join(dir, 'a'), new Blob(['x']))).rejects.toThrow('Status: 403')
})

it('never takes an unwritten piece for a written one, and tries the start again', async () => {
  // The failed start throws before anything is sent and is then forgotten, so the second append
  // starts anew and the file holds one "x", not two.
  vi.mocked(FileChunk.startServer).mockRejectedValueOnce(new Error('in the background'))
  const path = join(dir, 'later')
  await expect(FileChunkClient.appendChunk(path, new Blob(['x']))).rejects.toThrow('in the background')
  await FileChunkClient.appendChunk(path, new Blob(['x']))
  expect(await readFile(path, 'utf8')).toBe('x')
})

it('starts the server when the app comes to the foreground', async () => {
  vi.mocked(App.getState).mockResolvedValue({ isActive: false })
  await FileChunkClient.setup()
  expect(FileChunk.startServer).not.toHaveBeenCalled()

  const listener = vi.mocked(App.addListener).mock.calls[0][1] as unknown as (state: { isActive: boolean }) => void
  listener({ isActive: false })
  expect(FileChunk.startServer).not.toHaveBeenCalled()
  listener({ isActive: true })
  // The listener doesn't hand back its promise, so the outcome has to be polled.
  await vi.waitFor(() => expect(FileChunkClient.fileChunkServerInfo).toEqual(info()))
  // The info is there by now, so coming back again starts nothing.
  listener({ isActive: true })
  expect(FileChunk.startServer).toHaveBeenCalledTimes(1)
})
