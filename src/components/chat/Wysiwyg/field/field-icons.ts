/*
 * Builds the drawings as strings of markup once, when the module loads, and collects them in one
 * lookup by name. Single glyphs and three-line lists both pass through the same SVG wrapper,
 * differing in size, box and class. Entries spread later replace earlier ones of the same name, so
 * the two coloured drawings win over plain glyphs called alike.
 */
import { FIELD_GLYPHS } from './field-glyphs'

const draw = (size: number, box: string, content: string, className = 'fieldIcon') =>
  `<svg class="${className}" width="${size}" height="${size}" viewBox="${box}">${content}</svg>`

const drawGlyph = (path: string) => draw(20, '0 0 24 24', `<path d="${path}"/>`)

/** A list of three lines, each after its mark. */
const drawList = (mark: (y: number, line: number) => string) =>
  draw(
    48,
    '0 0 48 48',
    [12, 24, 36].map((y, line) => `${mark(y, line)}<path d="M22 ${y}h18"/>`).join(''),
    'fieldIconLarge',
  )

/**
 * Each key becomes the end of an icon's name, as in "list-bull-square", so renaming one changes
 * what the lookup answers to.
 */
const BULLETS = {
  default: (y: number) => `<circle class="filled" cx="12" cy="${y}" r="2"/>`,
  circle: (y: number) => `<circle cx="12" cy="${y}" r="2.5"/>`,
  // Starts 2 above the line's middle to be centred on it: for y = 12 it spans 10 to 14.
  square: (y: number) => `<path class="filled" d="M10 ${y - 2}h4v4h-4z"/>`,
}

const COUNTS = {
  default: '1 2 3',
  'lower-alpha': 'a b c',
  'lower-greek': 'α β γ',
  'lower-roman': 'i ii iii',
  'upper-alpha': 'A B C',
  'upper-roman': 'I II III',
}

/**
 * Needs three marks parted by single spaces, one for each line: "i ii iii" gives "i.", "ii." and
 * "iii." at heights 16, 28 and 40.
 */
function drawCounted(marks: string): string {
  const texts = marks.split(' ')
  return drawList((y, line) => `<text x="9" y="${y + 4}">${texts[line]}.</text>`)
}

/** Over a bar, which the component finds by its class and gives the colour that a press applies. */
const drawColoured = (name: 'text-color' | 'highlight-bg-color') =>
  `<span class="fieldColour">${drawGlyph(FIELD_GLYPHS[name])}<svg width="14" height="3" viewBox="0 0 14 3">` +
  `<rect class="tox-icon-${name}__color" width="14" height="3" rx="2"/></svg></span>`

/** Every drawing that the component asks for by name. */
export const FIELD_ICONS: Readonly<Record<string, string>> = {
  ...Object.fromEntries(Object.entries(FIELD_GLYPHS).map(([name, path]) => [name, drawGlyph(path)])),
  ...Object.fromEntries(Object.entries(BULLETS).map(([name, mark]) => [`list-bull-${name}`, drawList(mark)])),
  ...Object.fromEntries(
    Object.entries(COUNTS).flatMap(([name, marks]) =>
      ['', '-rtl'].map(side => [`list-num-${name}${side}`, drawCounted(marks)]),
    ),
  ),
  'text-color': drawColoured('text-color'),
  'highlight-bg-color': drawColoured('highlight-bg-color'),
  'font-family': '<span class="fontFamilyLabel">Aa</span>',
}
