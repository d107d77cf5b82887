const PROTOCOLS = new Set(['http:', 'https:', 'mailto:', 'tel:'])

/** Whether an address from a message, a server or a peer may be opened outside the app. */
export function isOpenableUrl(address: unknown): address is string {
  return typeof address === 'string' && URL.canParse(address) && PROTOCOLS.has(new URL(address).protocol)
}
