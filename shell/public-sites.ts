/*
 * Answers like `fetch`, but resolves host names through a lookup that lets only public numbers
 * pass. `fetchPublicSite` has `askStepByStep` call `ask` for each step and wraps the last answer
 * in a `Response`. As the filter sits in the lookup, the number that was checked is the one
 * connected to.
 */
import { lookup, type LookupAddress } from 'node:dns'
import { type IncomingMessage, request as askPlainly } from 'node:http'
import { request as askSecurely } from 'node:https'
import type { LookupFunction } from 'node:net'
import { Readable } from 'node:stream'
import { askStepByStep } from 'src/api/foreign-site'
import { isPublicAddress } from 'src/core/addresses/public-address'

/** Many sites refuse whoever says nothing at all of themselves. */
const USUAL_HEADERS = { Accept: '*/*', 'Accept-Encoding': 'identity', 'User-Agent': 'node' }

const isPublicNumber = ({ address, family }: LookupAddress) =>
  isPublicAddress(`http://${family === 6 ? `[${address}]` : address}/`)

/** Anybody can have a name of theirs lead to a machine in the hospital: only public numbers are connected to. */
const lookUpPublic: LookupFunction = (name, options, answer) =>
  lookup(name, { ...options, all: true }, (error, found) => {
    if (error) return answer(error, '')
    // A name with a private and a public number stays usable through the public one.
    const numbers = found.filter(isPublicNumber)
    if (!numbers.length) answer(new Error(`${name} is no public site`), '')
    else if (options.all) answer(null, numbers)
    else answer(null, numbers[0].address, numbers[0].family)
  })

const ask = (url: string, { headers, signal }: RequestInit) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    // Without a shared agent each request opens its own connection, and so looks the name up
    // again.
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
export async function fetchPublicSite(address: string, options: RequestInit): Promise<Response> {
  const { url, status, type, body } = await askStepByStep(address, async step => {
    const answer = await ask(step, options)
    const { statusCode = 0, headers } = answer
    const content = statusCode === 200 || statusCode === 206 ? (Readable.toWeb(answer) as ReadableStream) : null
    // A body nobody will read, such as that of a redirect, would keep its connection open.
    if (!content) answer.destroy()
    return { status: statusCode, next: headers.location, type: headers['content-type'] ?? '', body: content }
  })
  const response = new Response(body, { status, headers: { 'Content-Type': type } })
  // `url` is a read-only getter, empty on a `Response` built by hand, so an own property covers
  // it.
  return Object.defineProperty(response, 'url', { value: url })
}
