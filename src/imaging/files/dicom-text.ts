import { convertBytes } from 'dicom-character-set'

const ESCAPE = 0x1b
/** Files change to these inside a text without having named them. */
const UNNAMED = [6, 13, 87, 159, 149, 58, 100].map(number => `ISO 2022 IR ${number}`)
/** Written down as files have it, not as the standard does. */
const OTHER_NAMES: Readonly<Record<string, string>> = { UTF8: 'ISO_IR 192', 'UTF-8': 'ISO_IR 192', GB2312: 'GB18030' }

/** Without its usual misspellings, such as "ISO-IR 100" or "ISO_IR192". */
function tidyCharacterSet(name: string): string {
  const tidy = name.trim().toUpperCase()
  const [, extended, number] = /^ISO[ _-]*(?:(2022)[ _-]*)?IR[ _-]*(\d+)$/.exec(tidy) ?? []
  if (!number) return OTHER_NAMES[tidy] ?? tidy
  return extended ? `ISO 2022 IR ${number}` : `ISO_IR ${number}`
}

function tryOrNull(read: () => string): string | null {
  try {
    return read()
  } catch {
    return null
  }
}

/** Nothing is lost: bytes that are no UTF-8 are read as western letters. */
const guess = (bytes: Uint8Array) =>
  tryOrNull(() => new TextDecoder('utf-8', { fatal: true }).decode(bytes)) ?? new TextDecoder('latin1').decode(bytes)

/** The text of an element; `characterSet` is what the file says of its texts, values separated by backslashes. */
export function decodeDicomText(bytes: Uint8Array, characterSet: string, vr?: string): string {
  const names = characterSet.split('\\').map(tidyCharacterSet)
  const isUnnamed = names.every(name => !name || name === 'ISO_IR 6')
  const isEscaped = bytes.includes(ESCAPE)
  if (!isEscaped && (isUnnamed || names[0] === 'ISO_IR 192')) return guess(bytes)
  const decode = (sets: readonly string[]) => {
    const text = tryOrNull(() => convertBytes(sets.join('\\'), bytes, { vr }))
    return text?.includes('\x1b') ? null : text
  }
  return decode(names) ?? decode([...names, ...UNNAMED]) ?? guess(bytes)
}
