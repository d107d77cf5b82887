/** An image in an archive, and what its server wants to hear before it hands it over. */
export type RemoteImage = { url: string; authorization?: string }

const BLANK_LINE = [13, 10, 13, 10]

const isAt = (bytes: Uint8Array, sought: ArrayLike<number>, at: number) =>
  Array.prototype.every.call(sought, (byte, i) => bytes[at + i] === byte)

/** Archives wrap an image that is asked for by its own address, alone, into an answer that could hold several. */
export function unwrapAnswer(body: ArrayBuffer, contentType: string): ArrayBuffer {
  const [, quoted, plain] = /^multipart\/related.*;\s*boundary=(?:"([^"]+)"|([^;\s]+))/i.exec(contentType) ?? []
  const boundary = new TextEncoder().encode(`\r\n--${quoted ?? plain}`)
  if (!quoted && !plain) return body
  const bytes = new Uint8Array(body)
  let start = 0
  while (start < bytes.length && !isAt(bytes, BLANK_LINE, start)) start++
  start += BLANK_LINE.length
  let end = bytes.length // the image is long, and what follows it is short
  while (end > start && !isAt(bytes, boundary, end)) end--
  if (end <= start) throw new Error('The answer of an archive holds no image')
  return body.slice(start, end)
}

/** The server does not take the login: to ask for the other images would only lock the account. */
export class RefusedError extends Error {}

export async function fetchImage({ url, authorization }: RemoteImage, signal?: AbortSignal): Promise<ArrayBuffer> {
  const response = await fetch(url, {
    headers: authorization ? { Authorization: authorization } : undefined,
    // Some browsers would take the login along to wherever the server leads.
    redirect: authorization ? 'error' : 'follow',
    signal,
  })
  if (response.status === 401 || response.status === 403) throw new RefusedError(`Status ${response.status}`)
  if (!response.ok) throw new Error(`Status ${response.status}`)
  return unwrapAnswer(await response.arrayBuffer(), response.headers.get('Content-Type') ?? '')
}
