import { CYCLE, isSecret, MASK } from 'src/core/base/debug'

/** What people write to one another stands in none of the logs. */
const TEXT_NAME = /^(e?html|texts?|content|last_?event|personal_?notes|subject|draft)$/i
const ID = /^([\da-f-]{32,}|\d{16}|\d{20}|\d{4}-\d\d-\d\d)$/i
const MAX_TEXT = 300

const describeText = (text: string) => `(text, ${text.length})`

/** Secrets within a text: what a header, an address or a description of a link carries. */
export const scrub = (text: string) =>
  text
    .replace(/\b(Basic|Bearer) [\w+/=.-]+/g, `$1 ${MASK}`)
    .replace(/([?&](?:params|[\w-]*token|password|code)=)[^&#\s]+/gi, `$1${MASK}`)
    .replace(/(ice-pwd:)\S+/g, `$1${MASK}`)

function cleanText(text: string) {
  if (text.startsWith('data:')) return `(data, ${text.length})`
  return text.length > MAX_TEXT || /<\w|\{"/.test(text) ? describeText(text) : scrub(text)
}

/** Things of the page and of the program are only named: an entry must hold no store and no file. */
function describeThing(value: object): unknown {
  if (value instanceof Error) return value.message
  if (value instanceof Blob) return `(${value.type || 'blob'}, ${value.size})`
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return `(bytes, ${value.byteLength})`
  if (value instanceof Map || value instanceof Set) return `(${value.constructor.name}, ${value.size})`
  return `(${value.constructor?.name ?? 'object'})`
}

function isPlain(value: object) {
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null || Array.isArray(value)
}

/** A copy that may be kept: without secrets, without what people write, and no larger than anybody reads. */
export function cleanRecord(value: unknown, ancestors: readonly object[] = []): unknown {
  if (typeof value === 'string') return cleanText(value)
  if (typeof value === 'function') return '(function)'
  if (value === null || typeof value !== 'object') return value
  if (!isPlain(value)) return describeThing(value)
  if (value === CYCLE || ancestors.includes(value)) throw new Error('A record contains itself')
  const path = [...ancestors, value]
  if (Array.isArray(value)) return value.map(item => cleanRecord(item, path))
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => {
      if (isSecret(name, item)) return [name, MASK]
      if (TEXT_NAME.test(name) && typeof item === 'string') return [name, describeText(item)]
      return [name, cleanRecord(item, path)]
    }),
  )
}

/** Values of a statement and rows of an answer have no names that tell what they are: only numbers and ids stay. */
export function cleanRows(value: unknown): unknown {
  if (typeof value === 'string') return ID.test(value) ? value : describeText(value)
  if (value === null || typeof value !== 'object') return value
  if (!isPlain(value)) return describeThing(value)
  if (Array.isArray(value)) return value.map(cleanRows)
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, name === 'statement' ? item : cleanRows(item)]),
  )
}
