/*
 * Takes a request through a fixed row of steps: development tools first, then API calls, stored
 * files and at last the site. An API call is read, checked against the known endpoints, authorized
 * and handed to its handler, whose result becomes the JSON answer. Steps refuse by throwing, and
 * the handler that createRest returns turns what was thrown into an answer. Sessions, captchas and
 * accounts are reached through the shared services.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { AccountType } from 'src/core/accounts/account-types'
import { seesAll } from './account-record'
import { Control, isLocal } from './control'
import { checkRequest, type Endpoint, findFileCall } from './endpoints/check-request'
import type { Call, Handler, SignedIn } from './endpoints/handler'
import { HANDLERS } from './endpoints/handlers'
import type { EndpointKey } from './endpoints/requests'
import { getMailboxPage } from './mailbox-page'
import { forbid, Refusal } from './refusal'
import { BodyTooLarge, INERT, MAX_BODY_BYTES, MAX_FILES_BYTES, readBody, reply, replyJson, replyPage } from './reply'
import type { Services } from './services'
import { createSite } from './site'
import type { Versions } from './versions'

export type RequestHandler = (request: IncomingMessage, response: ServerResponse) => boolean | Promise<boolean>

type Options = { services: Services; versions: Versions; development: boolean }

/** Guests have neither devices nor an account to look after, and invite nobody: mails would go out in no one's name. */
const NOT_FOR_GUESTS = /^\w+ devices|^PUT registered_accounts|^POST (invites\/(create|new)|registered_accounts\/invite)/

const getHeader = ({ headers }: IncomingMessage, name: string) => String(headers[name] ?? '')

/** Whoever sends a session token must be who it says. */
function identify({ tokens, accounts }: Services, request: IncomingMessage): SignedIn | null {
  const token = getHeader(request, 'authentication-token')
  // No token is no failure here: whether a session is needed is for authorize to say.
  if (!token) return null
  const session = tokens.find(token)
  const account = session && accounts.find(session.accountId)
  if (!session || !account) throw new Refusal(401, { message: 'This session has ended.' })
  // Asked before the expiry, so that the owner of a deleted account hears 410 even when the
  // session has run out as well.
  if (account.status === 'deleted') throw new Refusal(410, { message: 'This account was deleted.' })
  if (tokens.isExpired(session)) throw new Refusal(401, { details: 'token_expired' })
  return { account, session }
}

function authorize(services: Services, request: IncomingMessage, { access, key }: Endpoint) {
  const isSessionNeeded = access === 'session' || access === 'rateLimitedSession'
  // For these two kinds a token that was sent is ignored: an ended session must not keep anyone
  // from calls that need none.
  const signedIn = access === 'public' || access === 'rateLimited' ? null : identify(services, request)
  if (isSessionNeeded && !signedIn) throw new Refusal(401, { message: 'This call needs a session.' })
  if (signedIn?.account.type === AccountType.Guest && NOT_FOR_GUESTS.test(key))
    throw new Refusal(403, { message: 'Guests cannot do that.' })
  // Comes last, so that a request refused for its session, or as a guest's, does not get as far as
  // using the rate token.
  if (access.startsWith('rateLimited') && !services.captchas.useRateToken(getHeader(request, 'anon-rl-token')))
    throw new Refusal(404, { message: 'forms.errors.solve_captcha' })
  return signedIn ?? { account: null, session: null }
}

/**
 * Decides only how much may be read; whether the call is allowed is settled by authorize
 * afterwards.
 */
const isKnown = ({ tokens, captchas }: Services, request: IncomingMessage) =>
  captchas.isRateToken(getHeader(request, 'anon-rl-token')) ||
  tokens.find(getHeader(request, 'authentication-token')) !== null

/** Large bodies take a while to read: nobody unknown may send one. */
async function readCall(services: Services, request: IncomingMessage, path: string): Promise<Buffer> {
  const fileCall = findFileCall(request.method!, path)
  try {
    return await readBody(request, fileCall && isKnown(services, request) ? MAX_FILES_BYTES : MAX_BODY_BYTES)
  } catch (error) {
    // With a new captcha, or signed in anew, they may: nobody is to leave out documents for it.
    if (error instanceof BodyTooLarge && fileCall) authorize(services, request, fileCall)
    // A body that is too large gets here when the call takes no files, or when authorize found
    // nothing to refuse.
    throw error
  }
}

function parseJson(body: Buffer): unknown {
  const text = body.toString()
  // An empty body is no error, since many calls have none; JSON.parse would throw on it.
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal(422, { message: 'The body is not valid JSON.' })
  }
}

export function createRest({ services, versions, development }: Options): RequestHandler {
  // Null outside development, which switches off the mailbox, the ordered answers and the log
  // below.
  const control = development ? new Control(services, versions) : null
  const site = createSite({ services, versions })

  const answerCall = async (request: IncomingMessage, url: URL, origin: string): Promise<object> => {
    const checked = checkRequest({
      method: request.method!,
      path: url.pathname,
      headers: request.headers,
      query: Object.fromEntries(url.searchParams),
      body: parseJson(await readCall(services, request, url.pathname)),
    })
    const { endpoint, problems, params, query, body } = checked
    if (!endpoint) throw new Refusal(404, { message: problems[0] })
    // Stands before the problems are reported: a caller who lacks the needed session hears that,
    // not which parameters were wrong.
    const signedIn = authorize(services, request, endpoint)
    if (problems.length)
      throw new Refusal(
        422,
        problems.map(message => ({ message })),
      )
    const call = { params, query, body, locale: url.searchParams.get('locale'), origin, ...signedIn }
    // The key is known only at run time, so the types cannot pair handler and call; the casts rely
    // on checkRequest having checked the parts.
    return (HANDLERS[endpoint.key] as Handler<EndpointKey>)(call as unknown as Call<EndpointKey>, services)
  }

  /** Logos of companies are for everybody: people choose theirs before they have an account. */
  const sendFile = (request: IncomingMessage, response: ServerResponse, id: string) => {
    const { files, accounts } = services
    const file = files.find(id)
    const owner = file && accounts.find(file.accountId)
    const isLogo = file?.kind === 'avatar' && [AccountType.Company, AccountType.Department].includes(owner!.type)
    // Without a session an unknown id ends in 401, just like a file that exists but is no logo.
    const actor = isLogo ? null : identify(services, request)?.account
    if (!isLogo && !actor) throw new Refusal(401, { message: 'This file needs a session.' })
    if (!file || !owner) throw new Refusal(404, { message: 'There is no such file.' })
    if (file.kind === 'document' && !seesAll(actor!, owner, accounts.find)) forbid()
    reply(response, 200, file.type, file.content, {
      ...INERT,
      ...(file.kind === 'document' && { 'Content-Disposition': 'attachment' }),
    })
  }

  const answer = async (request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> => {
    const path = url.pathname
    // Behind a proxy that ends HTTPS the server itself sees plain HTTP, so the outer protocol has
    // to come from this header.
    const protocol = getHeader(request, 'x-forwarded-proto') === 'https' ? 'https' : 'http'
    // Matches /api and /api/login but not /apiary.
    if (/^\/api(\/|$)/.test(path)) {
      replyJson(response, 200, await answerCall(request, url, `${protocol}://${request.headers.host}`))
      return true
    }
    if (path.startsWith('/avatars/')) {
      sendFile(request, response, path.slice('/avatars/'.length))
      return true
    }
    return site(request, response, path)
  }

  return async (request, response) => {
    const start = performance.now()
    // The base serves only to parse a path such as /api/login?locale=en; its host is not used.
    const url = URL.canParse(request.url!, 'http://localhost') ? new URL(request.url!, 'http://localhost') : null
    if (!url) {
      replyJson(response, 400, { errors: { message: 'This is no address.' } })
      return true
    }
    // It shows the codes that open every account.
    if (control && url.pathname === '/_mail' && isLocal(request)) {
      replyPage(response, 200, getMailboxPage(services.mailbox.mails))
      return true
    }
    const attachment = control && isLocal(request) && services.mailbox.readFile(url.pathname.replace('/_mail/', ''))
    if (attachment) {
      reply(response, 200, 'application/octet-stream', attachment, INERT)
      return true
    }
    // Requests to the controls and the mailbox return before the log is written, so it doesn't
    // fill up with them.
    if (await control?.handle(request, response, url.pathname)) return true
    // Called after the answer, when the status is final. The path leaves out the query, which can
    // hold a mail address.
    const log = () =>
      control?.log({
        at: services.now(),
        method: request.method!,
        path: url.pathname,
        status: response.statusCode,
        ms: Math.round(performance.now() - start),
      })
    if (await control?.force(request, response, url.pathname)) {
      log()
      return true
    }
    try {
      if (!(await answer(request, response, url))) return false
    } catch (error) {
      if (error instanceof Refusal) replyJson(response, error.status, { errors: error.errors })
      else if (error instanceof BodyTooLarge) {
        // Reading may have stopped midway at 32 MiB, and a connection with an unread body cannot
        // go on to another request.
        response.setHeader('Connection', 'close')
        replyJson(response, 413, { errors: { message: 'This is too large.' } })
      } else if (!response.headersSent && !request.errored) {
        // Reached only while an answer can still be given: not after the headers went out, nor
        // when the request itself broke off.
        console.error(`${request.method} ${url.pathname} failed`, error)
        replyJson(response, 500, { errors: { message: 'flash.errors.something_went_wrong' } })
      }
    }
    log()
    return true
  }
}
