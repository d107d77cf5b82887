import type { DicomJson } from './dicom-json-reader'

/** Why an archive gave no answer that can be used. Each has a text for whoever looks after it. */
export type ArchiveFault =
  | 'insecure'
  | 'unreachable'
  | 'unreachable_login'
  | 'too_slow'
  | 'login_refused'
  | 'login_lost'
  | 'not_found'
  | 'redirected'
  | 'failed'
  | 'not_dicom'

export class ArchiveError extends Error {
  constructor(
    readonly fault: ArchiveFault,
    readonly status = 0,
  ) {
    super(`${fault} ${status || ''}`.trim())
  }
}

export type ArchiveAnswer = {
  items: DicomJson[]
  /** How many more there are; null when the archive doesn't say. */
  more: number | null
}

const TIME_LIMIT_MS = 60_000
const FAULTS_BY_STATUS: Record<number, ArchiveFault> = { 401: 'login_refused', 403: 'login_refused', 404: 'not_found' }

/** Most browsers let no secure page ask an open address, except on this computer. */
const isInsecure = (url: URL) =>
  location.protocol === 'https:' && url.protocol === 'http:' && !/^(localhost|127\..+|\[::1\])$/.test(url.hostname)

const isObject = (value: unknown): value is DicomJson => typeof value === 'object' && value !== null

function readMore(headers: Headers): number | null {
  const found = /there are (\d+) additional results/i.exec(headers.get('Warning') ?? '')
  return found && Number(found[1])
}

/** In the letters that the archive names: they should be UTF-8, but not every archive's are. */
function makeDecoder(contentType: string): TextDecoder {
  const [, charset] = /charset="?([\w-]+)/i.exec(contentType) ?? []
  try {
    return new TextDecoder(charset)
  } catch {
    return new TextDecoder() // no browser knows that name
  }
}

async function readJson(response: Response): Promise<unknown> {
  const bytes = await response.arrayBuffer()
  if (!bytes.byteLength) return [] // some archives say so that they have found nothing
  try {
    return JSON.parse(makeDecoder(response.headers.get('Content-Type') ?? '').decode(bytes))
  } catch {
    throw new ArchiveError('not_dicom')
  }
}

async function readItems(response: Response): Promise<DicomJson[]> {
  if (response.status === 204) return []
  if (!response.ok) throw new ArchiveError(FAULTS_BY_STATUS[response.status] ?? 'failed', response.status)
  const body = await readJson(response)
  // Any other object tells of a fault, which must not read as "this patient has no images".
  if (!Array.isArray(body)) throw new ArchiveError('not_dicom')
  return body.filter(isObject)
}

/** The list that an archive answers with. Everything that can go wrong ends in an `ArchiveError`. */
export async function requestArchive(url: string, authorization: string | null): Promise<ArchiveAnswer> {
  const control = new AbortController()
  const timer = setTimeout(() => control.abort(), TIME_LIMIT_MS)
  try {
    const headers: Record<string, string> = { Accept: 'application/dicom+json' } // else some answer in XML
    if (authorization) headers.Authorization = authorization
    const response = await fetch(url, {
      headers,
      signal: control.signal,
      credentials: 'omit',
      cache: 'no-store',
      // Some browsers would take the login along to wherever the server leads.
      redirect: authorization ? 'manual' : 'follow',
    })
    if (response.type === 'opaqueredirect') throw new ArchiveError('redirected')
    return { items: await readItems(response), more: readMore(response.headers) }
  } catch (error) {
    if (error instanceof ArchiveError) throw error
    if (control.signal.aborted) throw new ArchiveError('too_slow')
    throw new ArchiveError(isInsecure(new URL(url)) ? 'insecure' : 'unreachable')
  } finally {
    clearTimeout(timer)
  }
}
