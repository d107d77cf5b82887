import { i18n } from '../language/i18n'

type FileSize = { value: number; key: string }

const FILE_SIZE_UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

function round(value: number, decimals: number): number {
  return Math.round(value * 10 ** decimals) / 10 ** decimals
}

/** `decimals` only steers when the next unit is taken; the value keeps two. */
export function formatFileSize(bytes: number, decimals = 1): FileSize {
  if (Math.abs(bytes) < 1024) return { value: bytes, key: 'B' }
  let value = bytes / 1024
  let unit = 1
  while (round(Math.abs(value), decimals) >= 1024 && unit < FILE_SIZE_UNITS.length - 1) {
    value /= 1024
    unit++
  }
  return { value: round(value, 2), key: FILE_SIZE_UNITS[unit] }
}

const BYTES: Readonly<Record<string, [byte: string, units: string]>> = { fr: ['o', 'KMGTPEZY'], ru: ['Б', 'КМГТПЭЗЙ'] }

/** As people write it in the language of the interface: "1.5 MB", "1,5 Mo". */
export function describeFileSize(bytes: number): string {
  const { value, key } = formatFileSize(bytes)
  const [byte, units] = BYTES[i18n.language] ?? ['B', 'KMGTPEZY']
  const prefix = key.length > 1 ? units['KMGTPEZY'.indexOf(key[0])] : ''
  // Digits as everywhere else in the interface.
  const number = value.toLocaleString(`${i18n.language}-u-nu-latn`, { maximumFractionDigits: 2 })
  return `${number}\u00a0${prefix}${byte}`
}
