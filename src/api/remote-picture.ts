import { AccountType } from 'src/core/account-types'
import { within } from 'src/core/plugins/http'
import { readAsDataUrl } from 'src/core/media/uploaded-file-reader'
import { isOwnOrigin } from './own-origin'

/** Whether the back end gives the picture of such an account to people without a session, too. */
export const hasPublicPicture = (type: AccountType) => type === AccountType.Company || type === AccountType.Department

/** A sign-in waits for the pictures of its account. */
const TIMEOUT_MS = 5000

/** A picture of the back end as a data address, or null. The token goes to the back end's own origin only. */
export async function fetchRemotePicture(url: string, id: string, token?: string): Promise<string | null> {
  try {
    const headers: Record<string, string> = { 'Quorl-Id': id }
    if (token && isOwnOrigin(url)) headers['Authentication-Token'] = token
    const blob = await within(TIMEOUT_MS, async signal => {
      const response = await fetch(url, { headers, signal })
      return response.ok ? response.blob() : null
    })
    return blob?.type.startsWith('image/') ? await readAsDataUrl(blob) : null
  } catch {
    return null
  }
}
