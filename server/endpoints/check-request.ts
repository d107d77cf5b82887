/*
 * Decides whether a request fits the table of known calls and lists what is wrong with it. The
 * table is unfolded once into endpoints; a path is cut into decoded segments and compared with
 * theirs. Once an endpoint is found, headers, locale, query and body are checked in turn and their
 * problems gathered, so that one answer names them together. Without an endpoint there is nothing
 * to check against, and the missing call is the sole problem.
 */
import type { z } from 'zod'
import { type Access, type EndpointKey, locale, REQUESTS } from './requests'

export type WireRequest = {
  method: string
  /** As sent; whatever stands before "/api/" is ignored. */
  path: string
  headers: Record<string, string | string[] | undefined>
  query: Record<string, string>
  body?: unknown
}

export type Endpoint = {
  key: EndpointKey
  method: string
  segments: string[]
  access: Access
  /**
   * Is given the query without locale, which checkRequest takes out and checks itself.
   */
  query?: z.ZodObject
  /**
   * Without a schema, a request that brings a body gets a problem.
   */
  body?: z.ZodType
  hasFiles?: true
}

type CheckedRequest = {
  endpoint: Endpoint | null
  /** Empty when the request is exactly what the back end expects. */
  problems: string[]
  params: Record<string, string>
  query: Record<string, string>
  body: unknown
}

/**
 * "GET guest_accounts/:id" becomes the method "GET" and the segments "guest_accounts" and ":id";
 * the entry's access and schemas are copied beside them.
 */
export const ENDPOINTS = Object.entries(REQUESTS).map(([key, request]): Endpoint => {
  const [method, path] = key.split(' ')
  return { key: key as EndpointKey, method, segments: path.split('/'), ...request }
})

/**
 * The lengths must agree, so a trailing slash matters: "/api/devices/" yields "devices" and an
 * empty segment, which the pattern "devices" doesn't match.
 */
const matches = (pattern: string[], segments: string[]) =>
  pattern.length === segments.length && pattern.every((part, i) => part === segments[i] || part[0] === ':')

/** A fixed path wins over one with a placeholder: "guest_accounts/logout" is no guest. */
const findEndpoint = (method: string, segments: string[]) => {
  const found = ENDPOINTS.filter(endpoint => endpoint.method === method && matches(endpoint.segments, segments))
  // Between two patterns that both have placeholders, the order of the table decides.
  return found.find(({ segments }) => !segments.some(part => part[0] === ':')) ?? found[0] ?? null
}

const splitPath = (path: string) =>
  path
    .replace(/^.*?\/api\//, '')
    .replace(/^\//, '')
    .split('/')
    .map(decodeSegment)

/** A call that brings files, before its body has been read. */
export function findFileCall(method: string, path: string): Endpoint | null {
  // String makes the text "null" of a segment that can't be decoded, as findEndpoint takes strings
  // only; checkRequest turns such a path down before the lookup.
  const endpoint = findEndpoint(method, splitPath(path).map(String))
  return endpoint?.hasFiles ? endpoint : null
}

const TOKEN_HEADERS: Record<Access, string[]> = {
  public: [],
  optionalSession: [],
  rateLimited: ['Anon-Rl-Token'],
  rateLimitedOptionalSession: ['Anon-Rl-Token'],
  session: ['Authentication-Token'],
  rateLimitedSession: ['Authentication-Token', 'Anon-Rl-Token'],
}

const decodeSegment = (segment: string) => {
  // decodeURIComponent throws on a malformed escape such as "%zz". Null keeps that apart from a
  // segment that is merely empty.
  try {
    return decodeURIComponent(segment)
  } catch {
    return null
  }
}

/**
 * A successful result has no error and gives an empty list. An issue at ["device"] in the body
 * reads "body.device: " and the message.
 */
const getIssues = (place: string, { error }: z.ZodSafeParseResult<unknown>) =>
  error?.issues.map(({ path, message }) => `${[place, ...path].join('.')}: ${message}`) ?? []

/** Checks a request against the table without running anything; tokens only for being there. */
export function checkRequest({ method, path, headers, query, body }: WireRequest): CheckedRequest {
  const segments = splitPath(path)
  const endpoint = segments.includes(null) ? null : findEndpoint(method, segments as string[])
  const none = { params: {}, query: {}, body: undefined }
  if (!endpoint) return { endpoint, problems: [`${method} ${path}: no such call`], ...none }

  // Header names are compared in lower case, since a sender may spell them either way.
  const sent = Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))
  const { locale: language, ...rest } = query
  // The index fits both lists because matches has made sure they are equally long.
  const params = Object.fromEntries(
    endpoint.segments.flatMap((part, i) => (part[0] === ':' ? [[part.slice(1), segments[i]!]] : [])),
  )
  const problems = TOKEN_HEADERS[endpoint.access]
    .filter(name => !sent[name.toLowerCase()])
    .map(name => `header ${name}: missing`)
  // Comparing just the start admits an addition such as "; charset=utf-8". A missing header
  // becomes the text "undefined" and fails.
  if (!String(sent['content-type']).startsWith('application/json')) {
    problems.push('header Content-Type: must be "application/json"')
  }
  problems.push(...getIssues('query.locale', locale.safeParse(language)))
  if ('locale' in params) problems.push(...getIssues('path.locale', locale.safeParse(params.locale)))

  if (endpoint.query) problems.push(...getIssues('query', endpoint.query.safeParse(rest)))
  else problems.push(...Object.keys(rest).map(name => `query.${name}: not expected`))

  const parsedBody = endpoint.body?.safeParse(body)
  if (parsedBody) problems.push(...getIssues('body', parsedBody))
  else if (body !== undefined) problems.push('body: not expected')
  // The body is what the schema returned, and undefined if it failed; the query is handed on as it
  // was sent, so nothing its schema converts would show up here.
  return { endpoint, problems, params, query: rest, body: parsedBody ? parsedBody.data : undefined }
}
