/** Separators, what shells and file systems keep for themselves, and characters that nobody sees. */
const FORBIDDEN = /[\p{Cc}\u200e\u200f\u202a-\u202e\u2066-\u2069<>:"/\\|?*]/gu
const RESERVED = /^(con|prn|aux|nul|com\d|lpt\d)(\..*)?$/i
const MAX_LENGTH = 200
/** A press on such a file runs it, changes the device, or opens a disc with programs that the system doesn't warn of. */
const PROGRAM =
  /\.(apk|app(image|installer|lication|ref-ms|x|xbundle)?|bat|chm|cmd|com|command|cpl|deb|desktop|dmg|exe|hta|img|iso|jar|jnlp|jse?|lnk|mobileconfig|ms[cip]|msix(bundle)?|pif|pkg|ps1|rdp|reg|rpm|run|sc[fr]|settingcontent-ms|sh|terminal|url|vb[es]?|vhdx?|ws[fh]|xll)$/i

function trimEnd(name: string): string {
  let end = name.length
  while (/[. ]/.test(name.charAt(end - 1))) end--
  return name.slice(0, end)
}

/** A name as a file may bear it, whatever its sender has written there. */
export function toFileName(name: string): string {
  const bare = trimEnd(name.replace(FORBIDDEN, '_')).replace(/^[ .]+/, '')
  const dot = bare.lastIndexOf('.')
  const extension = dot > 0 ? bare.slice(dot).slice(0, 20) : ''
  const short = bare.length > MAX_LENGTH ? trimEnd(bare.slice(0, MAX_LENGTH - extension.length)) + extension : bare
  return !short || RESERVED.test(short) ? `_${short}` : short
}

/** Whatever its sender says that it is. */
export const isProgramName = (name: string): boolean => PROGRAM.test(toFileName(name))

/** Of two files of one name the second would be written over the first; letters that differ only in size are the same. */
export function makeNamesUnique(names: readonly string[]): string[] {
  const taken = new Set<string>()
  return names.map(name => {
    const dot = name.lastIndexOf('.')
    const [base, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
    let unique = name
    for (let i = 2; taken.has(unique.toLowerCase()); i++) unique = `${base} (${i})${extension}`
    taken.add(unique.toLowerCase())
    return unique
  })
}
