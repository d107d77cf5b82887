const PROTOCOLS = new Set(['http:', 'https:', 'mailto:', 'tel:'])

/** The address in its normal form when it may be opened outside the app, else null. */
export function externalUrl(address: unknown): string | null {
  if (typeof address !== 'string' || !URL.canParse(address)) return null
  const url = new URL(address)
  return PROTOCOLS.has(url.protocol) ? url.href : null
}
