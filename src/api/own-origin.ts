import { Environment } from 'src/core/environment/environment'

/** Whether an address belongs to the back end. Tokens go nowhere else, whatever address a record names. */
export function isOwnOrigin(url: string): boolean {
  const page = globalThis.location?.href
  try {
    const { origin, protocol } = new URL(url, page)
    return /^https?:$/.test(protocol) && origin === new URL(Environment.apiUrl, page).origin
  } catch {
    return false
  }
}
