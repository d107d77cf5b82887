/*
 * Reads request bodies within a size limit and writes answers with one shared set of headers. JSON
 * and page answers both go through reply, which sets length, caching and security headers.
 * createPage builds markup for a page answer; it escapes the title but puts head and content in as
 * they are, so whoever calls it must escape those parts first.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'

/** A mail with its files, or a profile with all documents. */
export const MAX_FILES_BYTES = 32 * 1024 * 1024
export const MAX_BODY_BYTES = 1024 * 1024

/**
 * Carries no text: the request handler knows it by its class and answers 413.
 */
export class BodyTooLarge extends Error {}

/** What is too large is received all the same, and dropped: a browser that still sends hears no answer. */
export async function readBody(request: IncomingMessage, limit = MAX_BODY_BYTES): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    // This ceiling holds whatever the limit is, and ends the reading at once instead of waiting
    // for the rest.
    if (size > MAX_FILES_BYTES) throw new BodyTooLarge()
    // With a limit of 1 MiB, a body of 2 MiB is still counted to its end, but from the crossing on
    // nothing of it stays in memory.
    if (size > limit) chunks.length = 0
    else chunks.push(chunk)
  }
  if (size > limit) throw new BodyTooLarge()
  return Buffer.concat(chunks)
}

const SECURITY_HEADERS = { 'X-Content-Type-Options': 'nosniff', 'Referrer-Policy': 'no-referrer' }

export function reply(
  response: ServerResponse,
  status: number,
  type: string,
  body: string | Buffer,
  headers: Record<string, string> = {},
) {
  // The length counts bytes, not characters: "é" is one character but two bytes. The caller's
  // headers come last, so they win over the defaults.
  response.writeHead(status, {
    'Content-Type': type,
    'Content-Length': Buffer.byteLength(body),
    'Cache-Control': 'no-store',
    ...SECURITY_HEADERS,
    ...headers,
  })
  // HEAD gets the headers of the full answer, length included, without its body.
  response.end(response.req.method === 'HEAD' ? undefined : body)
}

export const replyJson = (response: ServerResponse, status: number, body: unknown, headers?: Record<string, string>) =>
  reply(response, status, 'application/json; charset=utf-8', JSON.stringify(body), headers)

/** Pages and pictures of this server run nothing and load nothing. */
export const INERT = {
  'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; img-src 'self' data:",
}

export const replyPage = (response: ServerResponse, status: number, html: string) =>
  reply(response, status, 'text/html; charset=utf-8', html, INERT)

/**
 * One pass over the text, so the & of a fresh &#60; is not escaped again.
 */
export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)

/** Local pages share one plain look, in light and dark. */
export const createPage = (title: string, content: string, head = '') => `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title>${head}<style>
:root { color-scheme: light dark; --text: #262626; --soft: #666; --back: #fcfcfc; --tile: #fff; --line: #d9d9d9; --main: #47755a }
@media (prefers-color-scheme: dark) { :root { --text: #f0f0f0; --soft: #a8a8a8; --back: #141414; --tile: #1f1f1f; --line: #3d3d3d; --main: #8fc0a3 } }
body { margin: 0 auto; max-width: 44rem; padding: 2rem 1rem; font: 1rem/1.5 "IBM Plex Sans", system-ui, sans-serif; color: var(--text); background: var(--back) }
h1 { font-size: 1.4rem; font-weight: 600; margin: 0 0 1rem }
h2 { font-size: 1.05rem; font-weight: 600; margin: 0 }
p { margin: .5rem 0 0; white-space: pre-wrap; overflow-wrap: anywhere }
a { color: var(--main) }
small { color: var(--soft) }
article { padding: 1rem; margin-bottom: .75rem; border: 1px solid var(--line); border-radius: 4px; background: var(--tile) }
.code { display: inline-block; font-size: 1.8rem; font-weight: 600; letter-spacing: .2em; color: var(--main); user-select: all }
</style></head><body><h1>${escapeHtml(title)}</h1>${content}</body></html>`
