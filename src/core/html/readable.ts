type Colour = readonly [red: number, green: number, blue: number]
/**
 * How text looks within an element. Null stands for what the page chooses, which can be light or dark. `room`: by how many
 * pixels its lines may still be moved aside.
 */
type Looks = { size: number; ground: Colour | null; ink: Colour | null; room: number }

/** Of all indents around a line together: a phone still shows a long number beside them. */
const MAX_INDENT = 120
const PLAIN: Looks = { size: 16, ground: null, ink: null, room: MAX_INDENT }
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

/** Whatever can change the size or the colour of text. */
const CHANGES = '[style], [color], [bgcolor], font, small, sub, sup, rt, h5, h6, mark'
const MIN_SIZE = 7
/** The largest that the composer offers. One stroke of larger letters could cover a line above. */
const MAX_SIZE = 128
const MIN_CONTRAST = 1.5
/** Greys differ less. */
const MAX_TINT = 12
/** Then the page gets its turn. */
const MAX_WORK_MS = 12

const SMALLER = 0.83
/** As browsers draw them, in sizes of the text around. */
const SMALL: Record<string, number> = { small: SMALLER, sub: SMALLER, sup: SMALLER, h5: SMALLER, h6: 0.67, rt: 0.5 }
const PIXELS: Record<string, number> = { px: 1, pt: 4 / 3, in: 96, cm: 96 / 2.54, mm: 96 / 25.4, rem: 16 }
const OF_PARENT: Record<string, number> = { em: 1, '%': 0.01 }

const NAMED_SIZES: Record<string, number> = {
  ...{ 'xx-small': 9, 'x-small': 10, small: 13, medium: 16 },
  ...{ large: 18, 'x-large': 24, 'xx-large': 32, 'xxx-large': 48 },
}

/** The name for a number of the oldest pages, of which 3 is the middle; "+1" is one more. */
function nameSize(value: string): string {
  const size = Number(value) + (/^[+-]/.test(value) ? 3 : 0)
  return Object.keys(NAMED_SIZES)[Math.min(Math.max(size, 1), 7)] ?? ''
}

/** In pixels; null for what can't be told. */
function readSize(value: string, parent: number): number | null {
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
  let note = element.closest('rp, rt')
  while (note) {
    const around = note.parentElement
    note.replaceWith(...note.childNodes)
    note = around?.closest('rp, rt') ?? null
  }
}

class Reader {
  private readonly looks = new Map<Element, Looks>()
  private readonly colours = new Map<string, Colour | null>()
  private readonly palette = document.createElement('canvas').getContext('2d')

  /** As it looks on white; null for what nobody sees there, or what can't be told. */
  private readColour(value: string): Colour | null {
    const known = this.colours.get(value)
    if (known !== undefined || !this.palette) return known ?? null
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

  private findSize(element: Element, style: CSSStyleDeclaration, parent: number): number {
    const size = style.fontSize ? readSize(style.fontSize, parent) : parent * (SMALL[element.localName] ?? 1)
    if (size !== null && size > MAX_SIZE) {
      style.fontSize = `${MAX_SIZE}px`
      return MAX_SIZE
    }
    if (size !== null && size >= MIN_SIZE) return size
    style.fontSize = '1em'
    return parent
  }

  private findGround({ localName }: Element, { backgroundColor }: CSSStyleDeclaration): Colour | null {
    if (!backgroundColor) return localName === 'mark' ? YELLOW : null
    // A column lies behind cells that don't stand in it.
    return localName.startsWith('col') ? null : this.readColour(backgroundColor)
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
    if (!(around.ground || element.matches(CHANGES)) || !element.style) return this.looks.set(element, around)
    const { style } = element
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
    const size = this.findSize(element, style, around.size)
    const room = this.limitIndents(style, size, around.room)
    this.looks.set(element, { size, ground, ink: ink ?? around.ink, room })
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
