import { Capacitor, CapacitorHttp } from '@capacitor/core'
import { fromBase64 } from 'src/core/bytes/base64'
import { readChunks } from 'src/core/bytes/read-chunks'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { desktopBridge } from 'src/core/desktop/desktop-bridge'
import { within } from 'src/core/plugins/http'
import { isPublicAddress } from 'src/core/addresses/public-address'

const TIMEOUT_MS = 10_000
const MAX_HOPS = 10

export type ForeignFile = {
  /** Where it was found in the end. */
  url: string
  /** As the site has it, with the charset of a text. */
  type: string
  content: Blob
  /** It is larger than what was read. */
  isCut: boolean
}

/**
 * Asks a public site, and then whatever it leads on to. `ask` follows nothing by itself: a page may lead into the own
 * network, so each step is looked at here.
 */
export async function askStepByStep<T extends { status: number; next: string | undefined }>(
  url: string,
  ask: (url: string) => Promise<T>,
): Promise<T & { url: string }> {
  for (let hops = 0; hops < MAX_HOPS && isPublicAddress(url); hops++) {
    const answer = await ask(url)
    if (!answer.next || answer.status < 300 || answer.status >= 400) return { ...answer, url }
    url = new URL(answer.next, url).href
  }
  throw new Error(`${url} is no public site`)
}

/**
 * Nothing on a phone tells which machine a name leads to. Of those in the own network, none can prove that it has the name
 * of a stranger's site: whatever doesn't answer for its name is not read.
 */
async function readByPhone(address: string, headers: Record<string, string>) {
  const limits = { connectTimeout: TIMEOUT_MS, readTimeout: TIMEOUT_MS }
  const options = { method: 'GET', headers, responseType: 'blob', disableRedirects: true, ...limits } as const
  const { url, status, type, data } = await askStepByStep(address, async step => {
    const answer = await CapacitorHttp.request({ url: step.replace(/^http:/i, 'https:'), ...options })
    const read = (name: string) => Object.entries(answer.headers).find(([key]) => key.toLowerCase() === name)?.[1]
    return { status: answer.status, next: read('location'), type: read('content-type') ?? '', data: answer.data }
  })
  return status < 400 ? { url, type, content: new Blob([fromBase64(data)]) } : null
}

/** What the desktop shell has read in place of its page. */
async function readByShell(url: string, limit: number): Promise<ForeignFile | null> {
  const file = await desktopApi.readForeignSite(url, limit)
  return file && { ...file, content: new Blob([fromBase64(file.content)]) }
}

/**
 * Reads from a public site that nobody here answers for: it learns nothing of who asks, and neither its silence nor its size
 * holds anything up. Null when there is nothing to read. `ask` is how the desktop shell fetches.
 */
export async function readForeign(
  url: string,
  limit: number,
  ask: (url: string, options: RequestInit) => Promise<Response> = fetch,
): Promise<ForeignFile | null> {
  const headers = { Range: `bytes=0-${limit}` }
  if (!isPublicAddress(url)) return null
  try {
    if (desktopBridge()) return await readByShell(url, limit)
    const file = await within(TIMEOUT_MS, async signal => {
      if (Capacitor.isNativePlatform()) return readByPhone(url, headers)
      const response = await ask(url, { credentials: 'omit', referrerPolicy: 'no-referrer', headers, signal })
      if (!response.ok || !response.body) return null
      const content = new Blob(await readChunks(response.body, limit + 1)) // one more tells that there is more
      return { url: response.url || url, type: response.headers.get('Content-Type') ?? '', content }
    })
    // It may have led on to another one.
    return file && isPublicAddress(file.url)
      ? { ...file, content: file.content.slice(0, limit), isCut: file.content.size > limit }
      : null
  } catch {
    return null
  }
}
