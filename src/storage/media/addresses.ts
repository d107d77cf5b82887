import { Filesystem } from '@capacitor/filesystem'
import { readChunks } from 'src/core/bytes/read-chunks'
import { Environment } from 'src/core/environment/environment'
import { isDrawing } from 'src/core/hostile-markup/drawings'
import { FileChunkClient } from 'src/core/plugins/file-chunk-client'

/** The path segment by which the native bridge marks converted addresses; the file's path follows. */
export const NATIVE_FILE_URL_MARKER = '_capacitor_file_'

/** As the address has it, of a file that a phone serves to its page; undefined for any other address. */
export const getNativePath = (url: string): string | undefined =>
  Environment.isMobileOs ? url.split(NATIVE_FILE_URL_MARKER)[1] : undefined

async function orNull<T>(task: () => Promise<T>): Promise<T | null> {
  try {
    return await task()
  } catch {
    return null
  }
}

/** Anything but a success is a failure: the text of an error page is no file. */
async function request(url: string, init?: RequestInit): Promise<Response> {
  const response = await fetch(url, init)
  if (!response.ok) throw new Error(`Status ${response.status}`)
  return response
}

async function readHttpRange(url: string, offset: number, length: number): Promise<Blob> {
  const last = offset + length - 1
  const response = await request(url, { headers: { Range: `bytes=${offset}-${last}` } })
  if (response.status === 206 || !response.body) return response.blob()
  // Who doesn't know ranges sends everything: what follows the range may be long and stays unread.
  const start = new Blob(await readChunks(response.body, offset + length))
  return start.slice(offset, offset + length, response.headers.get('Content-Type') ?? '')
}

/** The bytes from `offset` on, fewer at the end of the file; null when they can't be read. */
export function fetchRange(url: string, offset: number, length: number): Promise<Blob | null> {
  return orNull(() => {
    const nativePath = getNativePath(url)
    if (nativePath === undefined) return readHttpRange(url, offset, length)
    return FileChunkClient.readChunk(decodeURIComponent(nativePath), offset, length)
  })
}

export function getBlobFromUrl(url: string, headers?: HeadersInit, signal?: AbortSignal): Promise<Blob | null> {
  return orNull(async () => (await request(url, { headers, signal })).blob())
}

/**
 * Whatever a message says of its file: the desktop shell serves stored files by what they hold, and a browser has them as
 * what they came first.
 */
export async function isServedAsDrawing(url: string): Promise<boolean> {
  const isBlob = url.startsWith('blob:')
  if (!isBlob && !Environment.isDesktopApp) return false
  const response = await orNull(() => request(url, { method: isBlob ? 'GET' : 'HEAD' })) // blobs know no HEAD
  await response?.body?.cancel()
  return isDrawing(response?.headers.get('Content-Type') ?? '')
}

export function getReadableStreamFromUrl(url: string): Promise<ReadableStream<Uint8Array<ArrayBuffer>> | null> {
  return orNull(async () => (await request(url)).body)
}

export function getFileSizeFromUrl(url: string): Promise<number | null> {
  return orNull(async () => {
    const nativePath = getNativePath(url)
    // Of large files a phone tells its page a wrong size, or none.
    if (nativePath !== undefined) return (await Filesystem.stat({ path: `file://${nativePath}` })).size
    const length = (await request(url, { method: 'HEAD' })).headers.get('Content-Length')
    return length ? Number.parseInt(length, 10) : null
  })
}
