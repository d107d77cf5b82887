// Writes the kit's glyphs from icons.tsv, those of HugeRTE and those of contact books: npm run generate icons
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { ATTACHMENT_TYPE_ICONS } from '../src/core/media/file-types.ts'
import { SOP_CLASS_ICONS } from '../src/core/viewer/dicom-kinds.ts'

const OUTLINES = 'node_modules/@tabler/icons/icons/outline'
const TARGET = 'src/components/UI/Icon/glyphs.ts'
const FIRST_TARGET = 'src/components/UI/Icon/first-glyphs.ts'
/** What people may see before anybody has signed in; the others are fetched with the window. */
const FIRST = new Set(
  'arrowDown arrowLeft arrowRight close error exclamationMark guest information login menu questionMark refresh registration showPassActive showPassInactive times warning'.split(
    ' ',
  ),
)
const SEARCH_TARGET = 'study-query/components/glyphs.ts'
/** What the page that searches archives shows. */
const SEARCH = new Set(
  'arrowDown arrowLeft arrowRight arrowUp dataStorage dialog error filter gear imageTiny information plus preview showPassActive swift times warning'.split(
    ' ',
  ),
)
const EDITOR_TARGET = 'src/components/chat/Wysiwyg/field/field-glyphs.ts'
const TILES_TARGET = 'src/components/chat/Wysiwyg/field/tile-icons.css'
const BOOKS_TARGET = 'src/components/contacts/ContactBookIcon/contact-book-icons.css'

/** The scaled outline, moved by so much along both axes. */
function scale(path: string, factor: number, shift: number): string {
  // Takes one command letter at a time with the numbers up to the next letter. These must be set
  // apart by a space, a comma or a minus sign.
  return path.replace(/([a-z])([^a-z]*)/gi, (_, command: string, text: string) => {
    const isArc = command.toLowerCase() === 'a'
    // Capital letters give absolute places, small ones distances from the last point, which must
    // not be moved. With factor 0.6 and shift -0.8, `M10 4` becomes `M5.2 1.6`, but `l5 5` becomes
    // `l3 3`.
    const move = command === command.toUpperCase() ? shift : 0
    const values = (text.match(/-?[\d.]+/g) ?? []).map((value, i) => {
      // An arc has seven numbers, and several arcs may follow one letter, hence the remainder.
      // Places 0 and 1, the radii, are scaled only; 2 to 4, the rotation and two flags, stay; 5
      // and 6, the end, are scaled and moved. Numbers of other commands are treated like an end.
      const place = isArc ? i % 7 : 5 // of an arc only the radii and the end are lengths
      if (place > 1 && place < 5) return value
      return String(Number((Number(value) * factor + (place < 2 ? 0 : move)).toFixed(2)))
    })
    return command + values.join(' ')
  })
}

/**
 * A source is a path of its own, beginning with `M`, the name of an outline, or two of them joined
 * by `+`.
 */
function drawing(source: string): string {
  if (source.startsWith('M')) return source
  const [device, mark] = source.split('+')
  // The first shrinks into the upper left, from -0.8 to 13.6, and the second into the lower right,
  // from 9.6 to 24.48. Each path begins with an absolute `M`, so the two can simply be strung
  // together.
  if (mark) return scale(drawing(device), 0.6, -0.8) + scale(drawing(mark), 0.62, 9.6)
  const svg = readFileSync(`${OUTLINES}/${source}.svg`, 'utf8')
  // The first path is the empty box around the drawing.
  return [...svg.matchAll(/<path d="(M[^"]+)"/g)].map(path => path[1]).join('')
}

const readLines = (path: string) =>
  readFileSync(path, 'utf8')
    .split('\n')
    .filter(line => line && !line.startsWith('#'))

const readRows = (path: string) => readLines(path).map(line => line.split('\t'))
const rows = readRows('scripts/icons.tsv')

function writeGlyphs(target: string, constant: string, glyphs: string[][]) {
  const entries = glyphs.map(([name, source]) => `  '${name}': '${drawing(source)}',`)
  const head = '// Written by scripts/icons.ts. Outlines of Tabler Icons (MIT) and own drawings, in a box of 24 by 24.'
  writeFileSync(target, `${head}\nexport const ${constant} = {\n${entries.join('\n')}\n}\n`)
}
/**
 * Splits the rows in two without overlap. The search page's set is picked from all rows, so
 * `arrowDown` is in both its file and the first one.
 */
const isFirst = ([name]: string[]) => FIRST.has(name)
writeGlyphs(FIRST_TARGET, 'FIRST_GLYPHS', rows.filter(isFirst))
writeGlyphs(
  TARGET,
  'GLYPHS',
  rows.filter(row => !isFirst(row)),
)
writeGlyphs(
  SEARCH_TARGET,
  'QIDO_ICON_SET',
  rows.filter(([name]) => SEARCH.has(name)),
)
writeGlyphs(EDITOR_TARGET, 'FIELD_GLYPHS', readRows('scripts/editor-icons.tsv'))

const SVG = `%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' fill='none' stroke='black' stroke-width='1.5' stroke-linecap='round' stroke-linejoin='round'%3E`
/**
 * The address stands in double quotes, so the drawing inside uses single ones, and its angle
 * brackets are percent-encoded.
 */
const toPicture = (source: string) => `url("data:image/svg+xml,${SVG}%3Cpath d='${drawing(source)}'/%3E%3C/svg%3E")`

function writeStyles(target: string, rules: string[]) {
  writeFileSync(target, `/* Written by scripts/icons.ts. Outlines of Tabler Icons (MIT). */\n${rules.join('\n')}\n`)
}
// Classes are numbered by the lines left after blanks and comments are dropped: a line put in
// between renumbers all after it.
writeStyles(
  BOOKS_TARGET,
  readLines('scripts/contact-book-icons.txt').map(
    (source, index) => `.cb-icon-${index + 1} { --cb-icon: ${toPicture(source)}; }`,
  ),
)
/**
 * Finds a drawing by the icon's name; of two rows with one name the later counts. A name from the
 * tables below that has no row makes `drawing` throw.
 */
const sources = Object.fromEntries(rows)
writeStyles(TILES_TARGET, [
  ...Object.entries(ATTACHMENT_TYPE_ICONS).map(
    ([type, icon]) => `[data-attachment='${type}'] { --tile-icon: ${toPicture(sources[icon])}; }`,
  ),
  ...Object.entries(SOP_CLASS_ICONS).map(
    ([type, icon]) => `[data-dicom-kind='${type}'] { --tile-icon: ${toPicture(sources[icon])}; }`,
  ),
  `[data-link-preview-url] { --tile-icon: ${toPicture(sources.link)}; }`,
])
// Comes last, as it rewrites the six files in place once they all exist.
execFileSync(
  'node_modules/.bin/biome',
  ['format', '--write', TARGET, FIRST_TARGET, SEARCH_TARGET, EDITOR_TARGET, BOOKS_TARGET, TILES_TARGET],
  { stdio: 'inherit' },
)
