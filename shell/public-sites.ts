import { lookup, type LookupAddress } from 'node:dns'
import { type IncomingMessage, request as askPlainly } from 'node:http'
import { request as askSecurely } from 'node:https'
import type { LookupFunction } from 'node:net'
import { Readable } from 'node:stream'
import { isPublicAddress } from 'src/core/public-address'

const MAX_HOPS = 10
/** Many sites refuse whoever says nothing at all of themselves. */
const USUAL_HEADERS = { Accept: '*/*', 'Accept-Encoding': 'identity', 'User-Agent': 'node' }

const isPublicNumber = ({ address, family }: LookupAddress) =>
  isPublicAddress(`http://${family === 6 ? `[${address}]` : address}/`)

/** Anybody can have a name of theirs lead to a machine in the hospital: only public numbers are connected to. */
const lookUpPublic: LookupFunction = (name, options, answer) =>
  lookup(name, { ...options, all: true }, (error, found) => {
    if (error) return answer(error, '')
    const numbers = found.filter(isPublicNumber)
    if (!numbers.length) answer(new Error(`${name} is no public site`), '')
    else if (options.all) answer(null, numbers)
    else answer(null, numbers[0].address, numbers[0].family)
  })

const ask = (url: string, { headers, signal }: RequestInit) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    const options = {
      headers: { ...USUAL_HEADERS, ...(headers as Record<string, string>) },
      signal: signal ?? undefined,
      lookup: lookUpPublic,
      agent: false,
    }
    const send = url.startsWith('https:') ? askSecurely : askPlainly
    send(url, options, resolve).on('error', reject).end()
  })

/** Like `fetch`, which would also connect to what lies in the own network. */
export async function fetchPublicSite(url: string, options: RequestInit): Promise<Response> {
  for (let hops = 0; hops < MAX_HOPS && isPublicAddress(url); hops++) {
    const answer = await ask(url, options)
    const { statusCode: status = 0, headers } = answer
    if (status >= 300 && status < 400 && headers.location) {
      answer.destroy()
      url = new URL(headers.location, url).href
      continue
    }
    if (status < 200 || status > 599) break
    const body = status === 200 || status === 206 ? (Readable.toWeb(answer) as ReadableStream) : null
    if (!body) answer.destroy()
    const response = new Response(body, { status, headers: { 'Content-Type': headers['content-type'] ?? '' } })
    return Object.defineProperty(response, 'url', { value: url })
  }
  throw new Error(`${url} is no public site`)
}
