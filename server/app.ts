import { readdir, readFile, stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, relative, sep } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'

type Encoding = 'br' | 'gzip'
type BuiltFile = { type: string; body: Buffer; tag: string; packed: Partial<Record<Encoding, Promise<Buffer>>> }

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.pdf': 'application/pdf',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.wav': 'audio/wav',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
}
const COMPRESSIBLE = /^text\/|json|svg|wasm|icon$/

const pack: Record<Encoding, (body: Buffer) => Promise<Buffer>> = {
  br: body => promisify(brotliCompress)(body, { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } }),
  gzip: body => promisify(gzip)(body),
}

/** What the built page may load. `host` names the signalling socket: older browsers don't count it as 'self'. */
export function contentPolicy(host: string): string {
  const socket = /^[\w.[\]:-]+$/.test(host) ? ` ws://${host} wss://${host}` : ''
  return Object.entries({
    'default-src': "'self'",
    'script-src': "'self' 'wasm-unsafe-eval'",
    // Messages and HugeRTE carry their formatting in style attributes.
    'style-src': "'self' 'unsafe-inline'",
    'img-src': "'self' blob: data:",
    'media-src': "'self' blob: data:",
    'font-src': "'self' data:",
    // Hospitals' archives are where their people have set them up.
    'connect-src': `'self' blob: data: https: http:${socket}`,
    'worker-src': "'self'",
    // The web applications that people have bookmarked.
    'frame-src': "'self' blob: https: http:",
    'object-src': "'none'",
    'base-uri': "'none'",
    'form-action': "'self'",
    'frame-ancestors': "'self'",
  })
    .map(directive => directive.join(' '))
    .join('; ')
}

const SECURITY_HEADERS = {
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Permissions-Policy': 'camera=(self), microphone=(self), display-capture=(self), geolocation=(), payment=(), usb=()',
}

async function readBuiltFiles(folder: string): Promise<Map<string, BuiltFile>> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  const files = entries.filter(entry => entry.isFile() && !entry.name.startsWith('.'))
  return new Map(
    await Promise.all(
      files.map(async (entry): Promise<[string, BuiltFile]> => {
        const path = join(entry.parentPath, entry.name)
        const [body, { mtimeMs }] = await Promise.all([readFile(path), stat(path)])
        const type = TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream'
        const tag = `W/"${body.length.toString(36)}-${Math.round(mtimeMs).toString(36)}"`
        return [`/${relative(folder, path).replaceAll(sep, '/')}`, { type, body, tag, packed: {} }]
      }),
    ),
  )
}

/** What a person or a simple check opens: no file name, and no wish for anything but a page, such as a picture. */
const isPageAddress = (path: string, accept = '') =>
  !/\.[^/]*$|^(\/tabrix)?\/assets\//.test(path) && /text\/html|^\s*(\*\/\*|$)/.test(accept)

/**
 * Serves the built app. All of it is read at the start: a build that runs meanwhile can't mix two versions, and no
 * address reaches the disk.
 */
export async function serveBuiltApp(folder: string) {
  const files = await readBuiltFiles(folder)
  return async (request: IncomingMessage, response: ServerResponse): Promise<boolean> => {
    if (request.method !== 'GET' && request.method !== 'HEAD') return false
    const path = (request.url ?? '/').split('?')[0]
    const file = files.get(path) ?? (isPageAddress(path, request.headers.accept) ? files.get('/index.html') : undefined)
    if (!file) return false

    response.setHeaders(new Map(Object.entries(SECURITY_HEADERS)))
    response.setHeader('Content-Type', file.type)
    response.setHeader('ETag', file.tag)
    response.setHeader(
      'Cache-Control',
      /^(\/tabrix)?\/assets\//.test(path) ? 'public, max-age=31536000, immutable' : 'no-cache',
    )
    // On scripts too: a worker obeys the policy of its own file, not the page's.
    response.setHeader('Content-Security-Policy', contentPolicy(request.headers.host ?? ''))
    if (request.headers['if-none-match'] === file.tag) {
      response.writeHead(304).end()
      return true
    }
    await send(request, response, file)
    return true
  }
}

async function send(request: IncomingMessage, response: ServerResponse, file: BuiltFile) {
  let { body } = file
  if (COMPRESSIBLE.test(file.type)) {
    response.setHeader('Vary', 'Accept-Encoding')
    const accepted = String(request.headers['accept-encoding'] ?? '')
    const encoding = (['br', 'gzip'] as const).find(name => new RegExp(`\\b${name}\\b`).test(accepted))
    if (encoding && body.length > 1000) {
      response.setHeader('Content-Encoding', encoding)
      body = await (file.packed[encoding] ??= pack[encoding](body))
    }
  } else {
    // Some browsers play sounds only from servers that send parts of a file.
    response.setHeader('Accept-Ranges', 'bytes')
    const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '')
    const from = Number(range?.[1])
    const to = Math.min(Number(range?.[2] || body.length - 1), body.length - 1)
    if (range && from <= to) {
      response.statusCode = 206
      response.setHeader('Content-Range', `bytes ${from}-${to}/${body.length}`)
      body = body.subarray(from, to + 1)
    }
  }
  response.setHeader('Content-Length', body.length)
  response.end(request.method === 'HEAD' ? undefined : body)
}
