import { AccountType } from 'src/core/accounts/account-types'
import { within } from 'src/core/plugins/http'
import { getBase64FromBlob } from 'src/core/bytes/data-url'
import { isOwnOrigin } from './own-origin'

/** Whether the back end gives the picture of such an account to people without a session, too. */
export const hasPublicPicture = (type: AccountType) => type === AccountType.Company || type === AccountType.Department

/** A sign-in waits for the pictures of its account. */
const TIMEOUT_MS = 5000

/** A file of the back end, or null. The token goes to the back end's own origin only. */
export async function fetchRemoteFile(url: string, id: string, token?: string, timeout = TIMEOUT_MS) {
  try {
    const headers: Record<string, string> = { 'Quorl-Id': id }
    if (token && isOwnOrigin(url)) headers['Authentication-Token'] = token
    return await within(timeout, async signal => {
      const response = await fetch(url, { headers, signal, cache: 'no-store' }) // patients' faces
      return response.ok ? response.blob() : null
    })
  } catch {
    return null
  }
}

/** A picture of the back end as a data address; empty where nobody could show it, null where it can't be had now. */
export async function fetchRemotePicture(url: string, id: string, token?: string): Promise<string | null> {
  const blob = await fetchRemoteFile(url, id, token)
  if (!blob?.type.startsWith('image/')) return null
  try {
    const { openPortrait } = await import('src/core/media/portraits')
    const picture = await openPortrait(blob)
    return picture ? await getBase64FromBlob(picture) : ''
  } catch {
    return null
  }
}
