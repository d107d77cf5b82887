import type { RestData } from 'src/api/rest-core'

/** A second tab hands its invitation link to the first one here. */
export const INVITE_LINK_CHANNEL = 'QUORL_INVITE_LINK'

/** The app link of a communication invitation, empty for any other address. Nothing reads invitations yet. */
export async function getComInvitationUrl(_url: string, _restData: RestData): Promise<string> {
  return ''
}
