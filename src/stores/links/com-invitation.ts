import type { RestData } from 'src/api/rest-core'

/** A second tab hands its invitation link to the first one here. */
export const INVITE_LINK_CHANNEL = 'QUORL_INVITE_LINK'

/** The app link of a communication invitation, or empty. No invitation is recognised yet: the answer is always empty. */
export async function getComInvitationUrl(_url: string, _restData: RestData): Promise<string> {
  return ''
}
