/*
 * Answers GET and HEAD requests for public files and pages from a table of routes, the first
 * matching pattern deciding. createSite binds the services and versions once and returns a handler
 * that reports whether it has answered. False leaves the request to whoever is asked next; a known
 * address whose content is missing gets its 404 here and counts as answered.
 */
import { readFileSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { getIntroduction, INTRODUCTION_POLICY } from './introduction'
import { createPage, reply, replyJson, replyPage } from './reply'
import type { Services } from './services'
import type { Versions } from './versions'

type Site = { services: Services; versions: Versions }
/**
 * match is the result of the pattern: the whole path at index 0, the groups after it, which is why
 * the answers skip the first entry.
 */
type Context = Site & { request: IncomingMessage; response: ServerResponse; match: string[] }

/** What people may have behind them in calls. */
const BACKGROUND_TYPES: Record<string, string> = {
  '.json': 'application/json; charset=utf-8',
  '.jpg': 'image/jpeg',
  '.mp4': 'video/mp4',
}

/**
 * Looks beside this module, whatever the working directory is. Any failure to read counts as no
 * such file. The name comes from the address: the route's pattern allows no slash and a single
 * dot, which keeps it inside the folder.
 */
function readBackground(name: string): Buffer | null {
  try {
    return readFileSync(fileURLToPath(new URL(`backgrounds/${name}`, import.meta.url)))
  } catch {
    return null
  }
}

/**
 * The text goes into the paragraph as it is; the routes below pass fixed sentences.
 */
const page = (title: string, text: string) => createPage(title, `<p>${text}</p>`)

/** What the app fetches besides the calls: settings, news, help pages, captchas. All of it is public. */
const ROUTES: [pattern: RegExp, answer: (context: Context) => void][] = [
  [
    /^\/settings\/([\w.]+)$/,
    ({ request, versions, response, match: [, name] }) => {
      const file = versions.getSettingsFile(name)
      if (!file) return replyJson(response, 404, { errors: { message: 'There is no such file.' } })
      // Whoever asks for the edition in force may get it from a cache.
      const isEdition = request.url?.endsWith(`?v=${file.version}`)
      // With version 7 in force, an address ending in ?v=7 may be cached for a day. One ending in
      // ?v=6 gets the same current file without that header, so the new content isn't kept under
      // an old number.
      replyJson(response, 200, file, isEdition ? { 'Cache-Control': 'public, max-age=86400' } : {})
    },
  ],
  [
    /^\/settings\/backgrounds\/([\w-]+\.(?:json|jpg|mp4))$/,
    ({ response, match: [, name] }) => {
      const file = readBackground(name)
      // The apps have another origin.
      const headers = { 'Access-Control-Allow-Origin': '*' }
      // The pattern admits just the three endings that BACKGROUND_TYPES knows, so the type is
      // found for every name that gets here.
      if (file) reply(response, 200, BACKGROUND_TYPES[extname(name)], file, headers)
      else replyJson(response, 404, { errors: { message: 'There is no such file.' } })
    },
  ],
  [/^\/news\.json$/, ({ versions, response }) => replyJson(response, 200, { news: versions.get().news })],
  [
    /^\/int\/(\d+)\.html$/,
    ({ response, match: [, number] }) =>
      replyPage(response, 200, page(`News ${number}`, 'This installation has no news of its own yet.')),
  ],
  [
    /^\/([a-z]{2})\/files\/10-first-steps\.mp4$/,
    ({ response, match: [, language] }) =>
      reply(response, 200, 'text/html; charset=utf-8', getIntroduction(language), {
        'Content-Security-Policy': INTRODUCTION_POLICY,
      }),
  ],
  [
    /^\/[a-z]{2}\/files\/(AVV|BAA)-QUORL-[A-Z]{3}\.pdf$/,
    ({ response }) =>
      replyPage(response, 200, page('Agreement', 'The agreements with companies are not part of this installation.')),
  ],
  [
    /^\/[a-z]{2}\/videos\.html$/,
    ({ response }) =>
      replyPage(response, 200, page('Tutorials', 'The tutorial videos are not part of this installation.')),
  ],
  [
    /^\/captcha\/([\w-]+)\.svg$/,
    ({ services, response, match: [, id] }) => {
      // Nothing is drawn for an id that the service doesn't have, and the app gets a 404 instead.
      const picture = services.captchas.draw(id)
      if (picture) reply(response, 200, 'image/svg+xml', picture)
      else replyJson(response, 404, { errors: { message: 'This picture is no longer there.' } })
    },
  ],
  [/^\/ws\/public\/state$/, ({ services, response }) => replyJson(response, 200, services.signalling.publicState())],
]

/**
 * The path has to come without its query, because the patterns reach to its end; the query is read
 * from request.url.
 */
export const createSite = (site: Site) => (request: IncomingMessage, response: ServerResponse, path: string) => {
  // Not refused here: another handler may want the same path with another method.
  if (request.method !== 'GET' && request.method !== 'HEAD') return false
  for (const [pattern, answer] of ROUTES) {
    const match = pattern.exec(path)
    if (!match) continue
    // The answers return nothing to wait for, and what they throw goes to the caller.
    answer({ ...site, request, response, match })
    return true
  }
  return false
}
