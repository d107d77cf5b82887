import { Capacitor, CapacitorHttp } from '@capacitor/core'

export type HttpRequest = {
  method: string
  url: string
  headers?: Record<string, string>
  params?: Record<string, string>
  /** Sent as JSON. */
  data?: unknown
  /** Lets the request finish while the page unloads. */
  keepAlive?: boolean
}

/** `data` is the parsed JSON, or the text as it came when it is none. */
type HttpResponse = { status: number; data: unknown }

const TIMEOUT_MS = 30_000
/** The slowest line on which an upload is waited for. */
const MIN_UPLOAD_BYTES_PER_MS = 20

/** Resolves for every status; rejects only when no whole answer came in time. */
export async function sendHttp(request: HttpRequest): Promise<HttpResponse> {
  const { method, headers, data, keepAlive } = request
  const query = new URLSearchParams(request.params).toString()
  const url = query ? `${request.url}${request.url.includes('?') ? '&' : '?'}${query}` : request.url
  const body = data === undefined ? undefined : JSON.stringify(data)
  const timeout = TIMEOUT_MS + Math.ceil((body?.length ?? 0) / MIN_UPLOAD_BYTES_PER_MS)
  if (Capacitor.isNativePlatform()) {
    return within(timeout, async () => {
      const limits = { connectTimeout: TIMEOUT_MS, readTimeout: timeout }
      const answer = await CapacitorHttp.request({ method, url, headers, data, ...limits })
      return { status: answer.status, data: parseJson(answer.data) }
    })
  }
  return within(timeout, async signal => {
    // Answers belong to one account and must not be served to the next one from the browser's cache.
    const response = await fetch(url, { method, headers, body, keepalive: keepAlive, cache: 'no-store', signal })
    return { status: response.status, data: parseJson(await response.text()) }
  })
}

/** Gives up a task after a time, also one that doesn't heed the signal. */
export async function within<T>(milliseconds: number, task: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const controller = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const expired = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      reject(new Error(`No answer within ${milliseconds} ms`))
      controller.abort()
    }, milliseconds)
  })
  try {
    return await Promise.race([task(controller.signal), expired])
  } finally {
    clearTimeout(timer)
  }
}

function parseJson(body: unknown): unknown {
  if (typeof body !== 'string') return body
  if (!body.trim()) return null
  try {
    return JSON.parse(body)
  } catch {
    return body
  }
}
