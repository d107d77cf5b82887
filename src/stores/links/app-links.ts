import { isRetryable, type RestData } from 'src/api/rest-core'
import { isRecord } from 'src/core/validation/is-record'
import { RestApi } from 'src/api/rest-api'
import { Environment } from 'src/core/environment/environment'

/** A second tab hands its invitation link to the first one here. */
export const INVITE_LINK_CHANNEL = 'QUORL_INVITE_LINK'

/** Holds the token that the back end resolves to what the link says. */
export const INVITE_PARAMS_QUERY_KEY = 'params'

/** What a link leads to, its `t`: somebody who invites, or the registration. */
export const COM_LINK_TYPE = 'co'
export const AUTH_LINK_TYPE = 'au'

/** Addresses that the system passes to an installed app. */
export const DEEP_LINK_SCHEME = `quorl-${Environment.envType}://`

export type LinkParams = Readonly<Record<string, unknown>>

/** One question for each token and run; where nobody has answered, the next press asks again. */
const resolutions = new Map<string, Promise<LinkParams | null>>()

function readToken(url: string): string | null {
  const token = URL.canParse(url) ? new URL(url).searchParams.get(INVITE_PARAMS_QUERY_KEY) : null
  return token?.trim() ? token : null
}

async function resolve(token: string, restData: RestData): Promise<LinkParams | null> {
  const result = await RestApi.getInviteParams(token, restData)
  if (isRetryable(result)) resolutions.delete(token)
  const params: unknown = result.success ? result.data?.params : null
  return isRecord(params) ? params : null
}

/** What a link says; null for any other address. */
export async function getDecryptedParams(url: string, restData: RestData): Promise<LinkParams | null> {
  const token = readToken(url)
  if (!token) return null
  const resolution = resolutions.get(token) ?? resolve(token, restData)
  resolutions.set(token, resolution)
  return resolution
}

/** Whoever hands out a link wants to hear from those who follow it: the back end has to know who does. */
export async function tellWhoFollows(url: string, restData: RestData): Promise<void> {
  const token = readToken(url)
  if (token) await RestApi.getInviteParams(token, restData)
}

/** Whether only the back end can tell what this address is. */
export const isAppLink = (url: string): boolean =>
  readToken(url) !== null && new URL(url).host === new URL(Environment.webAppUrl).host

export const toDeepLink = (url: string) => DEEP_LINK_SCHEME + new URL(url).search

/** What an invitation or a link to the registration says to an app that is running already; empty for any other address. */
export async function getFollowableUrl(url: string, restData: RestData): Promise<string> {
  const params = isAppLink(url) ? await getDecryptedParams(url, restData) : null
  const isInvitation = params?.t === COM_LINK_TYPE && (params.v || params.a || params.c)
  return isInvitation || params?.t === AUTH_LINK_TYPE ? toDeepLink(url) : ''
}
