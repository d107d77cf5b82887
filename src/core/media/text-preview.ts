import { removeTurns } from '../html/number-order'
import { i18n } from '../language/i18n'
import { Language } from '../language/languages'

const SOURCE_CODE =
  'awk c c++ clojure cmake coffeescript csharp dart diff dockerfile ejs elixir erlang go gradle groovy haskell ini java kotlin less log lua makefile markdown objective-c org patch perl php powershell properties pug python r rst ruby rust sass scala scss sh shellscript sql swift tex textile toml yaml handlebars-template jsx asciidoc'
const TEXTS =
  'plain csv tab-separated-values html css markdown calendar vcard javascript typescript jsx coffeescript yaml xml'
const APPLICATIONS =
  'javascript typescript x-javascript x-httpd-php x-sh x-bat sql json ld+json x-ndjson graphql x-yaml toml xml rss+xml atom+xml xhtml+xml soap+xml xslt+xml x-latex x-tex'

const TYPES = new Set([
  ...SOURCE_CODE.split(' ').map(name => `text/x-${name}`),
  ...TEXTS.split(' ').map(name => `text/${name}`),
  ...APPLICATIONS.split(' ').map(name => `application/${name}`),
])

/** Whether the bytes of such a file are a text that people can read. */
export const isTextPreviewMime = (mimeType: string) => TYPES.has(mimeType.split(';')[0].trim().toLowerCase())

const MARKS: [encoding: string, ...mark: number[]][] = [
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
]

const WESTERN = 'windows-1252'
/** What programs without Unicode write where these languages are spoken. */
const OLD_ENCODINGS: Readonly<Record<string, string>> = {
  [Language.Ru]: 'windows-1251',
  [Language.Tr]: 'windows-1254',
  [Language.Ar]: 'windows-1256',
  [Language.Ja]: 'shift_jis',
}

const WORDS = /[\p{L}\p{M}\p{Co}\uFFFD]+/gu
const FOREIGN = /[^\p{Script=Latin}]/u
/** No letter at all, or one between those of another script. */
const MISREAD =
  /[\uFFFD\p{Co}]|\p{Script=Latin}[\p{Script=Cyrillic}\p{scx=Arabic}]|[\p{Script=Cyrillic}\p{scx=Arabic}]\p{Script=Latin}/u

function decodeOldText(bytes: Uint8Array): string {
  const text = new TextDecoder(OLD_ENCODINGS[i18n.language] ?? WESTERN).decode(bytes, { stream: true })
  const foreign = (text.match(WORDS) ?? []).filter(word => FOREIGN.test(word))
  // A German letter is sent to Russian colleagues, too.
  const isWestern = foreign.filter(word => MISREAD.test(word)).length * 2 > foreign.length
  return isWestern ? new TextDecoder(WESTERN).decode(bytes) : text
}

function decode(bytes: Uint8Array): string | null {
  const marked = MARKS.find(([, ...mark]) => mark.every((byte, i) => bytes[i] === byte))
  if (marked) return new TextDecoder(marked[0]).decode(bytes, { stream: true })
  if (bytes.includes(0)) return null
  try {
    // The last letter may be cut.
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: true })
  } catch {
    return decodeOldText(bytes)
  }
}

/** The start of a text file in letters, in the order in which they are read; null for bytes that are no text. */
export function decodeText(bytes: Uint8Array): string | null {
  const text = decode(bytes)
  return text && removeTurns(text)
}
