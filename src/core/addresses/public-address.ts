const PRIVATE_NUMBERS =
  /^(0|10|127|169\.254|172\.(1[6-9]|2\d|3[01])|192\.168|192\.0\.0|198\.1[89]|100\.(6[4-9]|[7-9]\d|1[01]\d|12[0-7])|22[4-9]|2[345]\d)\./
/** Of the old numbers in new clothes, too, as in "::ffff:10.0.0.1", "64:ff9b::" and "2002:". */
const PUBLIC_NUMBERS = /^\[(2(?!002:)|3)[\da-f]{3}:/
const PRIVATE_ENDINGS = /(^|\.)(arpa|corp|home|internal|intranet|invalid|lan|local|localdomain|localhost|private|test)$/

/** Whether anybody could read it: what lies in a hospital's own network is nobody else's matter. */
export function isPublicAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address) // which writes all numbers alike
  const name = hostname.replace(/\.$/, '')
  if (!/^https?:$/.test(protocol)) return false
  if (name.startsWith('[')) return PUBLIC_NUMBERS.test(name)
  return /^[\d.]+$/.test(name) ? !PRIVATE_NUMBERS.test(name) : name.includes('.') && !PRIVATE_ENDINGS.test(name)
}
