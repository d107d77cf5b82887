import { hasLine, isInline, STRUCK } from './flow'

type Colour = readonly [red: number, green: number, blue: number]
/**
 * How text looks within an element. Null stands for what the page chooses, which can be light or dark. `unit`: of the
 * size that its author has chosen in or around it, if any. `room`: by how many pixels its lines may still be moved aside.
 */
type Looks = {
  size: number
  unit: 'px' | 'rem' | null
  isNote: boolean
  isStruck: boolean
  ground: Colour | null
  ink: Colour | null
  room: number
}

/** Of all indents around a line together: a phone still shows a long number beside them. */
const MAX_INDENT = 120
const PLAIN: Looks = {
  ...{ size: 16, unit: null, isNote: false, isStruck: false },
  ...{ ground: null, ink: null, room: MAX_INDENT },
}
/** All that moves lines aside; thin borders and narrow cells come first. */
const INDENTS = [
  ...['border-left-width', 'border-right-width', 'padding-left', 'padding-right', 'margin-left', 'margin-right'],
  'text-indent',
]
/** They move no line far. */
const SMALL_INDENT = /^(auto|thin|medium|thick)?$/
const WHITE: Colour = [255, 255, 255]
const BLACK: Colour = [0, 0, 0]
const YELLOW: Colour = [255, 255, 0]

const MIN_SIZE = 7
/** The largest that the composer offers. One stroke of larger letters could cover a line above. */
const MAX_SIZE = 128
const MIN_CONTRAST = 1.5
/** Greys differ less. */
const MAX_TINT = 12
/** Then the page gets its turn. */
const MAX_WORK_MS = 12

const SMALLER = 0.83
/** In sizes of the text around: large titles as the chat draws them, and what is small as browsers do. */
const SIZES: Record<string, number> = {
  ...{ h1: 1.5, h2: 1.25, h3: 1.125, h5: SMALLER, h6: 0.67 },
  ...{ small: SMALLER, sub: SMALLER, sup: SMALLER, rt: 0.5 },
}
/** In pixels: the chat draws them so whatever is around, unless their author has chosen a size. */
const SHEET_SIZES: Record<string, number> = {
  ...{ h1: 24, h2: 20, h3: 18, h4: 16, h5: 14, h6: 14 },
  ...{ code: 14, pre: 14, table: 14 },
}
/** Whatever can change how text looks. */
const CHANGES = [
  `[style], [color], [bgcolor], font, mark, ${STRUCK}`,
  ...Object.keys({ ...SIZES, ...SHEET_SIZES }),
].join()
const PIXELS: Record<string, number> = { px: 1, pt: 4 / 3, in: 96, cm: 96 / 2.54, mm: 96 / 25.4, rem: 16 }
const OF_PARENT: Record<string, number> = { em: 1, '%': 0.01 }

export const NAMED_SIZES: Readonly<Record<string, number>> = {
  ...{ 'xx-small': 9, 'x-small': 10, small: 13, medium: 16 },
  ...{ large: 18, 'x-large': 24, 'xx-large': 32, 'xxx-large': 48 },
}

/** The name for a number of the oldest pages, of which 3 is the middle; "+1" is one more. */
function nameSize(value: string): string {
  const size = Number(value) + (/^[+-]/.test(value) ? 3 : 0)
  return Object.keys(NAMED_SIZES)[Math.min(Math.max(size, 1), 7)] ?? ''
}

/** In pixels; null for what can't be told. */
export function readSize(value: string, parent: number): number | null {
  if (value === 'smaller') return parent * SMALLER
  if (value === 'larger') return parent / SMALLER
  if (value in NAMED_SIZES) return NAMED_SIZES[value]
  const [, number, unit] = /^([\d.]+)(px|pt|in|cm|mm|rem|em|%)$/.exec(value) ?? []
  return number ? Number(number) * (PIXELS[unit] ?? OF_PARENT[unit] * parent) : null
}

function getLuminance(colour: Colour): number {
  const [red, green, blue] = colour.map(part => (part / 255) ** 2.2)
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

function differ(one: Colour, other: Colour): boolean {
  const [dark, light] = [getLuminance(one), getLuminance(other)].sort((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05) >= MIN_CONTRAST
}

const isGrey = (colour: Colour) => Math.max(...colour) - Math.min(...colour) <= MAX_TINT

/** Chosen for a light or a dark page, a grey can't be read on the other. */
const isReadable = (ink: Colour, ground: Colour | null) =>
  ground ? differ(ink, ground) : !isGrey(ink) && differ(ink, WHITE) && differ(ink, BLACK)

const isDark = ([red, green, blue]: Colour) => 0.3 * red + 0.59 * green + 0.11 * blue < 100

function paint(style: CSSStyleDeclaration, name: 'backgroundColor' | 'color', colour: Colour | null) {
  const value = colour ? `rgb(${colour.join(', ')})` : ''
  if (style[name] !== value) style[name] = value
}

/** Above a word, a note would leave the ground around it, and its own would cover the line there. */
function putNotesInLine(element: Element) {
  const notes: Element[] = []
  for (let note = element.closest('rp, rt'); note; note = note.parentElement!.closest('rp, rt')) notes.unshift(note)
  // From the outermost on: what stands in all of them is moved once.
  for (const note of notes) note.replaceWith(...note.childNodes)
}

class Reader {
  private readonly looks = new Map<Element, Looks>()
  private readonly colours = new Map<string, Colour | null>()
  /** Costs more than all else that is done to a text without colours. */
  private palette: CanvasRenderingContext2D | null = null

  /** As it looks on white; null for what nobody sees there, or what can't be told. */
  private readColour(value: string): Colour | null {
    const known = this.colours.get(value)
    if (known !== undefined) return known
    this.palette ??= document.createElement('canvas').getContext('2d')
    if (!this.palette) return null
    this.palette.fillStyle = 'transparent' // which stays when the value is no colour
    this.palette.fillStyle = value
    const found = String(this.palette.fillStyle)
    const [red, green, blue, opacity = 1] = found.startsWith('#')
      ? [1, 3, 5].map(at => Number.parseInt(found.slice(at, at + 2), 16))
      : (/^rgba\((.+)\)$/.exec(found)?.[1] ?? '0, 0, 0, 0').split(',').map(Number)
    const mix = (part: number) => Math.round(255 + (part - 255) * opacity)
    const colour = opacity ? ([mix(red), mix(green), mix(blue)] as const) : null
    this.colours.set(value, colour)
    return colour
  }

  /** What the oldest pages say by attributes. */
  private takeAttributes(element: Element, style: CSSStyleDeclaration) {
    for (const [name, property] of [
      ['color', 'color'],
      ['bgcolor', 'background-color'],
      ['size', 'font-size'],
    ]) {
      const value = element.getAttribute(name)
      if (value === null || (name === 'size' && element.localName !== 'font')) continue
      element.removeAttribute(name)
      if (!style.getPropertyValue(property)) style.setProperty(property, name === 'size' ? nameSize(value) : value)
    }
  }

  /**
   * Once an author has chosen one, each element has its own, which is no part of another: no style sheet draws another one,
   * as for titles and tables, and what is copied keeps it. It grows with the text of the page, if that of its author did.
   */
  private setSize({ localName }: Element, style: CSSStyleDeclaration, around: Looks): Pick<Looks, 'size' | 'unit'> {
    // Browsers make less room for a note above a line than large letters need.
    const own = around.isNote || localName === 'rt' ? '' : style.fontSize
    const drawn = around.unit ? MAX_SIZE : (SHEET_SIZES[localName] ?? MAX_SIZE)
    const usual = around.isNote ? around.size : Math.min(around.size * (SIZES[localName] ?? 1), drawn)
    const wanted = own ? readSize(own, around.size) : usual
    const size = wanted !== null && wanted >= MIN_SIZE ? Math.min(wanted, MAX_SIZE) : around.size
    if (own && readSize(own, 0) === size) return { size, unit: own.endsWith('rem') ? 'rem' : 'px' }
    const isSized = around.unit || around.isNote || style.fontSize || size !== usual
    if (!isSized) return { size, unit: null }
    const unit = around.unit ?? 'rem'
    style.fontSize = `${Number((size / PIXELS[unit]).toFixed(3))}${unit}`
    return { size, unit }
  }

  private findGround({ localName }: Element, { backgroundColor }: CSSStyleDeclaration): Colour | null {
    // A column lies behind cells that don't stand in it.
    if (localName.startsWith('col')) return null
    return (backgroundColor && this.readColour(backgroundColor)) || (localName === 'mark' ? YELLOW : null)
  }

  /** Nobody can scroll to what leaves the page where lines begin. Answers how much is left for what stands inside. */
  private limitIndents(style: CSSStyleDeclaration, size: number, room: number): number {
    let rest = room
    for (const name of INDENTS) {
      const value = style.getPropertyValue(name)
      if (SMALL_INDENT.test(value)) continue
      const width = value.endsWith('%') ? null : readSize(value, size)
      const kept = Math.min(width ?? 0, rest)
      if (kept !== width) style.setProperty(name, kept ? `${kept}px` : '')
      rest -= kept
    }
    return rest
  }

  amend(element: HTMLElement) {
    const around = this.looks.get(element.parentElement!) ?? PLAIN
    const { style, localName } = element
    const isWithinChanged = (around.ground || around.unit || around.isNote) && localName !== 'br'
    if (!style || !(isWithinChanged || element.matches(CHANGES))) return this.looks.set(element, around)
    if (element.getAttribute('style')?.includes('\\')) element.setAttribute('style', style.cssText)
    this.takeAttributes(element, style)
    const ground = this.findGround(element, style) ?? around.ground
    const own = style.color ? this.readColour(style.color) : null
    const readable = [own, ground && around.ink].find(colour => colour && isReadable(colour, ground))
    const ink = readable ?? (ground && (isDark(ground) ? WHITE : BLACK))
    if (ground) putNotesInLine(element)
    // Each element has both: browsers don't draw a ground behind all that stands in it, and some have colours of their own.
    paint(style, 'backgroundColor', ground)
    paint(style, 'color', ink)
    // As high as its font, a ground would cover the line above, and a line that is wider would leave it.
    if (ground && isInline(element)) style.lineHeight = 'normal'
    else if (ground) style.overflowWrap = 'break-word'
    if (ground && localName === 'pre') style.whiteSpace = 'pre-wrap'
    const { size, unit } = this.setSize(element, style, around)
    const room = this.limitIndents(style, size, around.room)
    const isNote = !ground && (around.isNote || localName === 'rt')
    const isStruck = around.isStruck || element.matches(STRUCK) || hasLine(style, 'line-through')
    // The line around it is as large as the letters there, and has their colour: others may not look struck by it.
    if (around.isStruck && (style.length || localName in SHEET_SIZES))
      style.textDecorationLine = hasLine(style, 'underline') ? 'underline line-through' : 'line-through'
    this.looks.set(element, { size, unit, isNote, isStruck, ground, ink: ink ?? around.ink, room })
    if (!style.length) element.removeAttribute('style')
  }
}

/**
 * Nobody copies a nought that nobody sees: letters that are too small, or of the colour of their ground, look like the
 * text around them, and no line is far aside.
 */
export async function makeReadable(root: Element) {
  const reader = new Reader()
  let startedAt = performance.now()
  for (const element of root.querySelectorAll<HTMLElement>('*')) {
    reader.amend(element)
    if (performance.now() - startedAt < MAX_WORK_MS) continue
    await new Promise(resolve => setTimeout(resolve))
    startedAt = performance.now()
  }
}
