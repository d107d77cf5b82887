import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { fileTypeFromBuffer } from 'file-type'
import { PDF_MIME, SVG_MIME } from 'src/core/media/file-types'
import { joinPath } from 'src/core/addresses/path-part'

/** A comment ends at its first end: else a file full of comments would be read in more ways than there is time for. */
const SVG = /^\uFEFF?\s*(<\?xml[^>]*>\s*|<!--((?!-->)[\s\S])*-->\s*|<!DOCTYPE[^>]*>\s*)*<svg[\s>]/i

export const makeToken = () => randomBytes(32).toString('hex')

export function isSameToken(given: string, token: string) {
  const [a, b] = [Buffer.from(given), Buffer.from(token)]
  return a.length === b.length && timingSafeEqual(a, b)
}

async function getType(start: Buffer): Promise<string> {
  if (SVG.test(start.toString('utf8'))) return SVG_MIME
  const sniffed = await fileTypeFromBuffer(start).catch(() => undefined)
  return sniffed?.mime ?? 'application/octet-stream'
}

/** First and last byte that a range header asks for; null when the file has none of them, undefined without a range. */
function parseRange(header: string | undefined, size: number): [number, number] | null | undefined {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? '')
  if (!match || (!match[1] && !match[2])) return undefined
  const [first, last] = match[1]
    ? [Number(match[1]), Math.min(match[2] ? Number(match[2]) : Infinity, size - 1)]
    : [Math.max(0, size - Number(match[2])), size - 1]
  return first <= last ? [first, last] : null
}

async function readStart(path: string) {
  const handle = await open(path)
  try {
    const stat = await handle.stat()
    if (!stat.isFile()) throw new Error('Not a file')
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(4100), 0, 4100, 0)
    return { size: stat.size, start: buffer.subarray(0, bytesRead) }
  } finally {
    await handle.close()
  }
}

async function sendFile(request: IncomingMessage, response: ServerResponse, path: string) {
  const { size, start } = await readStart(path)
  const type = await getType(start)
  const range = parseRange(request.headers.range, size)
  response.setHeader('Accept-Ranges', 'bytes')
  response.setHeader('Content-Type', type)
  // Patients' files leave no second copy in the browser's cache.
  response.setHeader('Cache-Control', 'no-store')
  response.setHeader('X-Content-Type-Options', 'nosniff')
  response.setHeader('Cross-Origin-Resource-Policy', 'same-origin')
  // The file may come from a peer and has the app's origin: no script in it may run. Only the PDF viewer needs more.
  if (type !== PDF_MIME) {
    response.setHeader(
      'Content-Security-Policy',
      "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
    )
  }
  if (range === null) {
    response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end()
    return
  }
  const [first, last] = range ?? [0, size - 1]
  response.setHeader('Content-Length', last - first + 1)
  if (range) response.writeHead(206, { 'Content-Range': `bytes ${first}-${last}/${size}` })
  if (request.method === 'HEAD' || !size) response.end()
  else await pipeline(createReadStream(path, { start: first, end: last }), response)
}

/** Addresses under which the page, and nobody else, reads files of `root`. */
export function createFileAddresses(origin: string, root: string) {
  const token = makeToken()
  const prefix = `${origin}/desktop-files/${token}`

  return {
    /** Followed by the path of a file outside the root, encoded. */
    localPrefix: `${prefix}?local=`,

    addressOf(path: string) {
      return `${prefix}/${relative(root, path).split(sep).map(encodeURIComponent).join('/')}`
    },

    /** Answers a request for a file; false when the address means something else. `local` finds files outside the root. */
    async handle(
      request: IncomingMessage,
      response: ServerResponse,
      local: (path: string) => Promise<string>,
    ): Promise<boolean> {
      const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost')
      const [, place, given, ...names] = pathname.split('/')
      if (place !== 'desktop-files') return false
      const site = request.headers['sec-fetch-site'] ?? 'same-origin'
      if (!isSameToken(given ?? '', token) || site !== 'same-origin' || !/^(GET|HEAD)$/.test(request.method ?? '')) {
        response.writeHead(403).end()
        return true
      }
      try {
        const outside = searchParams.get('local')
        const path = outside ? await local(outside) : joinPath(root, ...names.map(decodeURIComponent))
        await sendFile(request, response, path)
      } catch {
        if (response.headersSent) response.destroy()
        else response.writeHead(404).end()
      }
      return true
    },
  }
}

export type FileAddresses = ReturnType<typeof createFileAddresses>
