/*
 * Lets a person or a test on the same computer look into the running server and steer it through
 * paths under /_control. A request's method and path choose an entry of one table, whose schema
 * checks the body before its function runs with the Control object as context. Through that object
 * the entries share the queue of forced answers, which they fill and which ordinary requests use
 * up, and the log of requests, which they only read.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { z } from 'zod'
import { CommonSocketMessage } from 'src/api/socket-messages'
import type { Account } from './accounts'
import { createInvitation } from './invitations'
import { replyJson, readBody } from './reply'
import type { Services } from './services'
import type { Versions } from './versions'

/** More than a file of tests brings about: they count what is in the log. */
const MAX_LOGGED = 5000
/**
 * Compared with the Host header after its port is cut off, hence the brackets around the IPv6
 * form.
 */
const LOCAL_HOSTS = ['localhost', '127.0.0.1', '[::1]']

/**
 * Strict, so a misspelt field is refused instead of silently ignored. With neither `status` nor
 * `cut`, an entry only delays the real answer.
 */
const forced = z.strictObject({
  /** The path from its first slash, without the query. */
  path: z.string().startsWith('/'),
  method: z.string().optional(),
  status: z.number().int().min(200).max(599).optional(),
  body: z.unknown().optional(),
  delayMs: z.number().nonnegative().optional(),
  /** Closes the connection without an answer. */
  cut: z.boolean().optional(),
  times: z.number().int().positive().default(1),
})
type ForcedAnswer = z.infer<typeof forced>
type LoggedRequest = { at: number; method: string; path: string; status: number; ms: number }

/** By id or user name. */
const target = z.strictObject({ account: z.string().min(1) })
/**
 * For GET and DELETE, whose body is not parsed. A POST without a body counts as an empty object,
 * so those controls take an empty strict object instead.
 */
const nothing = z.undefined()
const versionNumber = z.number().int().positive().optional()
const versions = z.strictObject({
  min: z.string().optional(),
  minSilent: z.string().optional(),
  max: z.string().optional(),
  gsVersion: versionNumber,
  tpVersion: versionNumber,
  vtVersion: versionNumber,
  news: versionNumber,
})

/**
 * Ties the type of `run` to its own schema, then widens it so that entries with different bodies
 * fit into one table. This holds only as long as `run` gets nothing but what that same entry's
 * `body` has parsed.
 */
const control = <B extends z.ZodType>(body: B, run: (body: z.infer<B>, control: Control) => unknown) => ({
  body,
  run: run as (body: unknown, control: Control) => unknown,
})
const accountControl = (run: (account: Account, services: Services) => unknown) =>
  control(target, ({ account }, { services }) => {
    // An id wins over a user name that happens to read the same.
    const found = services.accounts.find(account) ?? services.accounts.findByUsername(account)
    if (!found) throw new Error(`There is no account ${account}.`)
    // The result is dropped, so these controls answer with the plain success message.
    run(found, services)
  })

/** What a person trying the app, or a test, may look up or bring about. */
const CONTROLS = {
  'GET captcha': control(nothing, (_, { services }) => ({ answer: services.captchas.newestAnswer })),
  'GET mails': control(nothing, (_, { services }) => services.mailbox.mails),
  'GET pushes': control(nothing, (_, { services }) => services.pushes),
  'GET requests': control(nothing, (_, { requests }) => requests),
  'GET accounts': control(nothing, (_, { services }) =>
    services.accounts.list('active').map(({ id, type, username }) => ({ id, type, username })),
  ),

  'POST answer': control(forced, (answer, { forcedAnswers }) => void forcedAnswers.push(answer)),
  'DELETE answers': control(nothing, (_, { forcedAnswers }) => void forcedAnswers.splice(0)),
  'POST versions': control(versions, (raised, { services, versions }) => {
    // Raised before the announcement is fetched, so that connected apps hear of the new numbers.
    versions.raise(raised)
    services.signalling.broadcast(CommonSocketMessage.AppUpdateIn, versions.getAnnouncement())
  }),
  'POST emit': control(
    z.strictObject({ type: z.string(), payload: z.record(z.string(), z.unknown()).default({}) }),
    ({ type, payload }, { services }) => services.signalling.broadcast(type, payload),
  ),
  'POST drop-sockets': control(z.strictObject({ deviceId: z.string().optional() }), ({ deviceId }, { services }) =>
    services.signalling.dropSockets(deviceId),
  ),

  /** Also a link that the app itself would never make. */
  'POST invitation': control(z.record(z.string(), z.unknown()), (params, { services }) => ({
    token: createInvitation(services, params),
  })),
  'POST captcha-token': control(z.strictObject({}), (_, { services }) => ({
    token: services.captchas.createRateToken(),
  })),
  'POST expire-rate-limits': control(z.strictObject({}), (_, { services }) => services.captchas.expireRateTokens()),
  'POST expire-session': accountControl(({ id }, { tokens }) => tokens.expire(id)),
  'POST end-session': accountControl(({ id }, { tokens }) => tokens.endAll(id)),
  'POST delete-account': accountControl((account, services) => services.deleteAccount(account)),
  'POST lock': accountControl(({ username }, { failures }) => failures.lock(username!)),
  'POST set-pending': accountControl(({ id }, { accounts }) =>
    accounts.update(id, account => (account.status = 'pending')),
  ),
  'POST approve': accountControl(({ id, companyId }, services) => {
    // Merged into the details, so their other fields stay as they are.
    services.accounts.update(id, account => {
      account.status = 'active'
      Object.assign(account.details, { isMember: true, choseDepartment: false })
    })
    services.tellAdministrators(companyId)
  }),
} satisfies Record<string, ReturnType<typeof control>>

/** Set by programs that pass on what others have sent. */
const PASSED_ON = ['forwarded', 'via', 'x-forwarded-for', 'x-forwarded-host', 'x-forwarded-proto', 'x-real-ip']

/**
 * Only this computer, and only under its own name: no page of the internet can reach in through a visitor's browser, and
 * nobody through a server in front of this one.
 */
export function isLocal({ headers, socket }: IncomingMessage): boolean {
  // "localhost:3000" passes as "localhost", but an Origin must match the host with its port: a
  // page from "localhost:4000" is turned away. Without a Host header the name is empty and matches
  // nothing; a missing Origin is accepted.
  const { host = '', origin } = headers
  return (
    /^(::1|(::ffff:)?127\.[\d.]+)$/.test(socket.remoteAddress ?? '') &&
    LOCAL_HOSTS.includes(host.replace(/:\d+$/, '')) &&
    !PASSED_ON.some(name => name in headers) &&
    (!origin || origin.replace(/^https?:\/\//, '') === host)
  )
}

export class Control {
  /**
   * Changed in place by the controls and by `force`, so it must remain the same array.
   */
  readonly forcedAnswers: ForcedAnswer[] = []
  /**
   * Newest first. Each logged request puts a new array here, so a reference taken earlier doesn't
   * grow.
   */
  requests: LoggedRequest[] = []

  constructor(
    readonly services: Services,
    readonly versions: Versions,
  ) {}

  /** Neither headers nor bodies nor queries: they hold passwords, codes and tokens. */
  log(entry: LoggedRequest) {
    this.requests = [entry, ...this.requests].slice(0, MAX_LOGGED)
  }

  /** Plays the answer that a test ordered for this path. True when the real one must not follow. */
  async force(request: IncomingMessage, response: ServerResponse, path: string): Promise<boolean> {
    // The earliest match wins. With a 500 ordered twice and then a 503 for the same path, the
    // first two requests get 500 and the third gets 503.
    const answer = this.forcedAnswers.find(
      ({ path: wanted, method }) => wanted === path && (!method || method === request.method),
    )
    if (!answer) return false
    // Counted before the delay: another request that arrives during the wait must not use the same
    // turn again.
    if (--answer.times <= 0) this.forcedAnswers.splice(this.forcedAnswers.indexOf(answer), 1)
    if (answer.delayMs) await new Promise(resolve => setTimeout(resolve, answer.delayMs))
    // `cut` goes before `status`: once the connection is closed, there is nobody left to reply to.
    if (answer.cut) request.socket.destroy()
    else if (answer.status) replyJson(response, answer.status, answer.body ?? {})
    // False after a mere delay, so the real answer still follows, only later.
    return !!answer.cut || !!answer.status
  }

  async handle(request: IncomingMessage, response: ServerResponse, path: string): Promise<boolean> {
    // False also for a caller from elsewhere, who is then treated as if this path meant nothing
    // here.
    if (!/^\/_control(\/|$)/.test(path) || !isLocal(request)) return false
    // "/_control/lock" sent with POST becomes "POST lock". A bare "/_control" keeps its slash,
    // matches no entry and so brings up the list of controls.
    const key = `${request.method} ${path.replace(/^\/_control\//, '')}`
    if (!Object.hasOwn(CONTROLS, key)) {
      replyJson(response, 404, { controls: Object.keys(CONTROLS) })
      return true
    }
    try {
      const { body, run } = CONTROLS[key as keyof typeof CONTROLS]
      const text = (await readBody(request)).toString()
      // An empty POST body is read as {}, since JSON.parse fails on an empty text.
      const result = run(body.parse(request.method === 'POST' ? JSON.parse(text || '{}') : undefined), this)
      replyJson(response, 200, result ?? { success: true })
    } catch (error) {
      // Broken JSON, a body that the schema refuses and an unknown account all end here, each with
      // its own message.
      replyJson(response, 422, { errors: { message: (error as Error).message } })
    }
    // True after a failure as well: a reply has gone out, and the caller must not send a second
    // one.
    return true
  }
}
