import type { RestData } from 'src/api/rest-core'

/** The app link of a communication invitation, empty for any other address. Nothing reads invitations yet. */
export async function getComInvitationUrl(_url: string, _restData: RestData): Promise<string> {
  return ''
}
