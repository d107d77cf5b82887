import type { ArchiveAnswer } from './archive-request'
import type { DicomJson } from './dicom-json-reader'
import { QIDO_PAGE_SIZE } from './qido-query-builder'

/** What a search can ask for in letters that an address has to encode. */
const TAGS: Record<string, string> = {
  PatientName: '00100010',
  ReferringPhysicianName: '00080090',
  PatientID: '00100020',
  StudyID: '00200010',
  AccessionNumber: '00080050',
  StudyInstanceUID: '0020000D',
}

/** Longer than any of these may be. */
const MAX_LENGTH = 1024

const isPlain = (text: string) => /^[\w*.-]*$/.test(text)

/** The texts of a search that reach an archive changed unless it decodes them. */
const listEncoded = (url: string) =>
  Array.from(new URL(url).searchParams).filter(([name, text]) => name in TAGS && !isPlain(text))

export const needsDecoding = (url: string) => listEncoded(url).length > 0

/** Any patient's name, encoded: an archive that doesn't decode it finds nobody. */
export const getDecodingTest = (baseUrl: string) => `${baseUrl}/studies?limit=1&PatientName=%2A`

/** The same search for an archive that takes it as it is written: wildcards stand for what can't be. It finds more. */
function writeUndecoded(url: string, limit: number): string {
  const { origin, pathname, searchParams } = new URL(url)
  searchParams.set('limit', String(limit))
  searchParams.set('offset', '0')
  // Some archives leave out letters beyond ASCII where they compare, so these may stand for none.
  const write = (text: string) => text.replace(/[^\x20-\x7e]+/g, '*').replace(/[^\w*.-]/g, '?')
  return `${origin}${pathname}?${Array.from(searchParams, ([name, text]) => `${name}=${write(text)}`).join('&')}`
}

const toComparable = (text: string) => text.normalize('NFC').toLowerCase()

function toPattern(text: string): RegExp {
  const escaped = toComparable(text).replace(/[\\^$.|+()[\]{}]/g, '\\$&')
  return new RegExp(`^${escaped.replace(/\*+/g, '.*').replaceAll('?', '.')}$`, 's')
}

/** Names come in up to three scripts. */
const listTexts = (value: unknown): string[] =>
  (typeof value === 'object' && value ? Object.values(value) : [value]).map(text =>
    toComparable(String(text).slice(0, MAX_LENGTH).trim()),
  )

/** Tells of a study whether it is what the search asked for, where the archive could only be asked for more. */
function makeFilter(url: string): (study: DicomJson) => boolean {
  const wanted = listEncoded(url).map(([name, text]) => [TAGS[name], toPattern(text)] as const)
  return study =>
    wanted.every(([tag, pattern]) => {
      const values = study[tag]?.Value
      return Array.isArray(values) && values.flatMap(listTexts).some(text => pattern.test(text))
    })
}

/**
 * One page of what an archive finds that doesn't decode searches. Each time it is asked from the beginning, for more: not
 * every archive finds its place again.
 */
export async function searchUndecoded(
  url: string,
  page: number,
  ask: (url: string) => Promise<ArchiveAnswer>,
): Promise<ArchiveAnswer> {
  const [fits, end] = [makeFilter(url), page * QIDO_PAGE_SIZE]
  for (let limit = 4 * end; ; limit *= 4) {
    const { items } = await ask(writeUndecoded(url, limit))
    const found = items.filter(fits)
    const isWhole = items.length < limit
    if (isWhole || found.length >= end) {
      return { items: found.slice(end - QIDO_PAGE_SIZE, end), more: isWhole ? Math.max(0, found.length - end) : null }
    }
  }
}
