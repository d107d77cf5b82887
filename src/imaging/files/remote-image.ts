/** An image in an archive, and what its server wants to hear before it hands it over. */
export type RemoteImage = { url: string; authorization?: string }

const BLANK_LINE = [13, 10, 13, 10]
/** Nearly always more than what stands before the pixels. */
const START_SIZE = 64 * 1024

const isAt = (bytes: Uint8Array, sought: ArrayLike<number>, at: number) =>
  Array.prototype.every.call(sought, (byte, i) => bytes[at + i] === byte)

/** Of an answer that could hold several images. */
function findBoundary(contentType: string): Uint8Array | null {
  const [, quoted, plain] = /^multipart\/related.*;\s*boundary=(?:"([^"]+)"|([^;\s]+))/i.exec(contentType) ?? []
  return quoted || plain ? new TextEncoder().encode(`\r\n--${quoted ?? plain}`) : null
}

function findStart(bytes: Uint8Array): number {
  let start = 0
  while (start < bytes.length && !isAt(bytes, BLANK_LINE, start)) start++
  return start + BLANK_LINE.length
}

/** Archives wrap an image that is asked for by its own address, alone, into an answer that could hold several. */
export function unwrapAnswer(body: ArrayBuffer, contentType: string): ArrayBuffer {
  const boundary = findBoundary(contentType)
  if (!boundary) return body
  const bytes = new Uint8Array(body)
  const start = findStart(bytes)
  let end = bytes.length // the image is long, and what follows it is short
  while (end > start && !isAt(bytes, boundary, end)) end--
  if (end <= start) throw new Error('The answer of an archive holds no image')
  return body.slice(start, end)
}

/** The server does not take the login: to ask for the other images would only lock the account. */
export class RefusedError extends Error {}

/** As it is stored: not every archive can unpack it, and unpacked it is several times as large. */
const AS_STORED = 'multipart/related; type=application/dicom; transfer-syntax=*'
/** The servers that refuse to be asked for that. */
const simpleServers = new Set<string>()

async function request({ url, authorization }: RemoteImage, accept: string, signal?: AbortSignal) {
  const response = await fetch(url, {
    headers: { Accept: accept, ...(authorization && { Authorization: authorization }) },
    // The browser would keep it on this computer's disk, for whoever comes next.
    cache: 'no-store',
    // Some browsers would take the login along to wherever the server leads.
    redirect: authorization ? 'error' : 'follow',
    signal,
  })
  if (response.status === 401 || response.status === 403) throw new RefusedError(`Status ${response.status}`)
  return response
}

function readType(response: Response) {
  if (!response.ok) throw new Error(`Status ${response.status}`)
  return { response, type: response.headers.get('Content-Type') ?? '' }
}

async function ask(image: RemoteImage, signal?: AbortSignal) {
  const { origin } = new URL(image.url)
  if (!simpleServers.has(origin)) {
    const response = await request(image, AS_STORED, signal)
    if (response.status !== 400 && response.status !== 406) return readType(response)
  }
  const answer = readType(await request(image, '*/*', signal))
  simpleServers.add(origin)
  return answer
}

export async function fetchImage(image: RemoteImage, signal?: AbortSignal): Promise<ArrayBuffer> {
  const { response, type } = await ask(image, signal)
  return unwrapAnswer(await response.arrayBuffer(), type)
}

/** What an archive has drawn of an image, in a format that browsers show. */
export async function fetchPicture(image: RemoteImage, signal?: AbortSignal): Promise<ArrayBuffer> {
  const { response, type } = readType(await request(image, '*/*', signal))
  return unwrapAnswer(await response.arrayBuffer(), type)
}

type Whole = Pick<Blob, 'arrayBuffer'>

/** Reads the first bytes of an image. Unless `read` wants the whole of it, the archive needn't send the rest. */
export async function readStart<T>(
  image: RemoteImage,
  signal: AbortSignal,
  read: (start: Uint8Array<ArrayBuffer>, whole: Whole) => Promise<T>,
): Promise<T> {
  const { response, type } = await ask(image, signal)
  const body = response.body!.getReader()
  const chunks: Uint8Array<ArrayBuffer>[] = []
  const receive = async (size: number) => {
    for (let length = 0; length < size; ) {
      const { value } = await body.read()
      if (!value) break
      chunks.push(value)
      length += value.length
    }
    return new Blob(chunks).arrayBuffer()
  }
  try {
    const bytes = new Uint8Array(await receive(START_SIZE))
    const start = findBoundary(type) ? bytes.slice(findStart(bytes)) : bytes
    return await read(start, { arrayBuffer: async () => unwrapAnswer(await receive(Number.POSITIVE_INFINITY), type) })
  } finally {
    body.cancel().catch(() => undefined) // it has broken off by itself
  }
}
