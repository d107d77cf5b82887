import { dropNotes } from './style-steps'

/** In whole drawings: so many take a browser a second, as large as messages show them. */
export const MAX_PAINTED = 20_000
/** So many edges from top to bottom take as long; in one shape, each also waits for those that it crosses. */
const EDGES = 3
const CROSSING_EDGES = 300
/** Colours that differ from point to point take so much longer. */
const SHADES = 4
/** So does cutting, but along straight sides, which takes no time. */
const CUT = 3
/** Corners of a line reach so much farther than its width, letters than the size of their font. */
const CORNER = 10
const LETTER = 3
/** Where nobody names another one. */
const FONT = 16
const STEP_MS = 20
/** Of one element, in letters: nobody says more of its looks. */
const MAX_STYLE = 2000
/** No drawing is shown smaller. */
const MIN_SIDE = 100

const DRAWN =
  /^(a|circle|ellipse|foreignObject|g|image|line|path|poly(gon|line)|rect|svg|switch|text(Path)?|tspan|use)$/
const SHAPE = /^(circle|ellipse|foreignObject|image|line|path|poly(gon|line)|rect)$/
const PATH_PART = /([a-z])([^a-df-z]*)/gi
const NUMBER = /[-+]?(?:\d+(?:\.\d+)?|\.\d+)(?:e[-+]?\d+)?/gi
const LENGTH = /^\s*[-+]?(?:\d+(?:\.\d+)?|\.\d+)(?:e[-+]?\d+)?(?:px)?\s*$/i
/** How many numbers each command takes. */
const COUNTS: Record<string, number> = { m: 2, l: 2, h: 1, v: 1, c: 6, s: 4, q: 4, t: 2, a: 7 }

const TRANSFORMS = /^(\s*(,\s*)?\w+\s*\([^()]+\))+\s*$/i
/** With how many numbers browsers heed each. */
const TRANSFORM = /^(matrix 6|rotate [13]|(scale|translate) [12]|skew[XY] 1)$/

/** Looked for as if they stood in a style. */
const STYLES = /^(filter|font-size(-adjust)?|mask|opacity|stroke-miterlimit|stroke-width|vector-effect)$/
const STROKE = /(?:^|[^\w-])stroke-width\s*:\s*([^;}]{0,99})/gi
const FONTS = /(?:^|[^\w-])font(-size)?\s*:\s*([^;}]{0,99})/gi
const LONG_CORNERS = /stroke-miterlimit\s*:(?!\s*(\d|10)(\.\d*)?\s*([;}]|$))/i
/** With these, what attributes say of sizes doesn't hold. */
const SCALING = /\\|(^|[^\w-])(-\w+-)?(all|offset[\w-]*|perspective|scale|(font-)?size-adjust|transform|zoom)\s*:/i
const SIZING = /(^|[^\w-])(d|height|r|rx|ry|width)\s*:/i
/** As wide however small the drawing is shown. */
const FIXED = /non-scaling/i
/** What is inside is drawn with them, too. */
const INHERITED = /^(fill|marker.*|stroke|--.*)$/
/** What others are named by may be meant for these. */
export const AT_EACH_POINT = /^(--.*|marker(-mid)?)$/
/** What is inside is drawn apart first. */
const LAYERS = /(^|[^\w-])(filter|isolation|mask|mix-blend-mode|opacity)\s*:/i

/** Not numbers where nobody knows. They stay so, whatever is done with them, and count as a whole drawing. */
type Matrix = readonly [number, number, number, number]
const UNKNOWN: Matrix = [Number.NaN, Number.NaN, Number.NaN, Number.NaN]
const PLAIN: Matrix = [1, 0, 0, 1]
/** What an element says of itself. */
type Facts = {
  css: string
  /** Null where it is that of the element around it. */
  stroke: number | null
  fonts: Fonts
  matrix: Matrix | null
  /** Where others are drawn with it. */
  drawnMatrix: Matrix | null
  view: [number, number] | null
  named: readonly Named[]
  shape: Outline | null
  letters: number
}
/** `page` is what a piece of a page can cover. */
type State = { matrix: Matrix; stroke: number; font: number; page: number; isClip: boolean; named: readonly Named[] }
/** `name` is that of the attribute or style. */
export type Named = { name: string; target: Element }

const clip = (part: number, whole = 1) => (part < whole ? part : whole)
const readNumbers = (text: string) => (text.match(NUMBER) ?? []).map(Number)
/** None where a browser wouldn't heed them. */
const readList = (text: string) =>
  !text.includes('#') && /^\s*#(\s*(,\s*)?#)*\s*$/.test(text.replace(NUMBER, '#')) ? readNumbers(text) : []

const multiply = ([a, b, c, d]: Matrix, [e, f, g, h]: Matrix): Matrix => [
  a * e + c * f,
  b * e + d * f,
  a * g + c * h,
  b * g + d * h,
]

function readTransform(name: string, numbers: number[]): Matrix {
  if (!TRANSFORM.test(`${name} ${numbers.length}`)) return UNKNOWN
  const [a, b, c, d] = numbers
  const angle = (a * Math.PI) / 180
  if (name === 'translate') return [1, 0, 0, 1]
  if (name === 'scale') return [a, 0, 0, b ?? a]
  if (name === 'rotate') return [Math.cos(angle), Math.sin(angle), -Math.sin(angle), Math.cos(angle)]
  if (name === 'skewX') return [1, 0, Math.tan(angle), 1]
  if (name === 'skewY') return [1, Math.tan(angle), 0, 1]
  return [a, b, c, d]
}

function transform(matrix: Matrix, text: string): Matrix {
  if (text.length > 1000 || !TRANSFORMS.test(text)) return UNKNOWN
  for (const [, name, values] of text.matchAll(/(\w+)\s*\(([^)]*)/g))
    matrix = multiply(matrix, readTransform(name, readList(values)))
  return matrix
}

function readLength(element: Element, name: string): number {
  const value = element.getAttribute(name)
  const length = value ? (LENGTH.test(value) ? Number.parseFloat(value) : Number.NaN) : 0
  // Only places lie below nothing. Of sizes, browsers take another one then.
  return length < 0 && !/^[xy]/.test(name) ? Number.NaN : length
}

/** The largest that a style names. */
function readStroke(css: string, inherited: number): number {
  const widths = Array.from(css.matchAll(STROKE), ([, value]) => {
    const [, number, unit] = /^(\d{1,20}(?:\.\d{1,30})?|\.\d{1,30})(px|pt)?\s*(?:!important\s*)?$/.exec(value) ?? []
    return number ? Number(number) * (unit === 'pt' ? 4 / 3 : 1) : Number.NaN
  })
  return LONG_CORNERS.test(css) ? Number.NaN : widths.length ? Math.max(...widths) : inherited
}

/** What letters are at least, and how many times as large as those around them. */
type Fonts = { size: number; times: number }

function readFonts(css: string): Fonts {
  const fonts = { size: 0, times: 1 }
  for (const [, isSize, value] of css.matchAll(FONTS)) {
    const numbers = value.matchAll(/(?:^|\s)(\d{1,9}(?:\.\d{0,20})?|\.\d{1,20})(px|pt|em|%|(?=[\s!]|$))/g)
    // Beside other words, a number by itself is how bold they are.
    const [, number, unit] = [...numbers].find(([, , unit]) => unit || isSize) ?? []
    if (unit === 'em') fonts.times = Math.max(fonts.times, Number(number))
    else if (unit === '%') fonts.times = Math.max(fonts.times, Number(number) / 100)
    else if (number) fonts.size = Math.max(fonts.size, Number(number) * (unit === 'pt' ? 4 / 3 : 1))
    else if (/\d|\(|large/i.test(value) || value.length === 99) fonts.size = Number.NaN
  }
  return fonts
}

const enlarge = (font: number, { size, times }: Fonts) => Math.max(size, font * times)

/** Two flags of an arc may stand without a gap. */
function readArcs(text: string): number[] {
  const numbers: number[] = []
  for (let at = 0; ; ) {
    const part = /[34]/.test(String(numbers.length % 7))
      ? /[\s,]*([01])/y
      : /[\s,]*([-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?)/iy
    part.lastIndex = at
    const found = part.exec(text)
    if (!found) return numbers
    numbers.push(Number(found[1]))
    at = part.lastIndex
  }
}

/** `across` and `down` are all ways of its edges together. */
type Outline = Record<'width' | 'height' | 'across' | 'down' | 'edges', number> & { isSlanted: boolean }

function readOutline(path: string): Outline {
  let [x, y, startX, startY, across, down, edges] = [0, 0, 0, 0, 0, 0, 0]
  let [left, right, top, bottom] = [Infinity, -Infinity, Infinity, -Infinity]
  /** How far arcs leave their ends. */
  let arc = 0
  let [curve, controlX, controlY] = ['', 0, 0]
  let isSlanted = false
  const go = (toX: number, toY: number) => {
    isSlanted ||= toX !== x && toY !== y
    across += Math.abs(toX - x)
    down += Math.abs(toY - y)
    edges++
    x = toX
    y = toY
    left = Math.min(left, x)
    right = Math.max(right, x)
    top = Math.min(top, y)
    bottom = Math.max(bottom, y)
  }
  for (const [, letter, text] of path.matchAll(PATH_PART)) {
    const command = letter.toLowerCase()
    const count = COUNTS[command]
    const numbers = command === 'a' ? readArcs(text) : readNumbers(text)
    if (edges && (command === 'm' || command === 'z')) {
      const [lastX, lastY] = [x, y]
      go(startX, startY)
      // It is filled as if it were closed, but the next part begins where this one has ended.
      if (command === 'm') [x, y] = [lastX, lastY]
      curve = ''
    }
    for (let i = 0; i + count <= numbers.length; i += count) {
      const [fromX, fromY] = command === letter ? [x, y] : [0, 0]
      if (command === 'h') go(fromX + numbers[i], y)
      else if (command === 'v') go(x, fromY + numbers[i])
      else if (command === 'a') {
        const [lastX, lastY] = [x, y]
        go(fromX + numbers[i + 5], fromY + numbers[i + 6])
        const [small, large] = [Math.abs(numbers[i]), Math.abs(numbers[i + 1])].sort((one, other) => one - other)
        const reach = Math.hypot(x - lastX, y - lastY) * (large / (small || large || 1)) + numbers[i + 3] * 2 * large
        arc = Math.max(arc, reach)
        across += 4 * reach
        down += 4 * reach
      } else {
        if (command === 'm' && !i) [x, y] = [startX, startY] = [fromX + numbers[0], fromY + numbers[1]]
        if (command === 's' || command === 't') {
          // Its first point lies opposite the last one of the curve before.
          const isNext = curve === (command === 's' ? 'c' : 'q')
          ;[controlX, controlY] = isNext ? [2 * x - controlX, 2 * y - controlY] : [x, y]
          go(controlX, controlY)
        }
        for (let j = i; j < i + count; j += 2) {
          if (command !== 't' && j === i + count - 2) [controlX, controlY] = [x, y]
          go(fromX + numbers[j], fromY + numbers[j + 1])
        }
      }
      curve = { c: 'c', s: 'c', q: 'q', t: 'q' }[command] ?? ''
    }
  }
  if (!edges) return { width: 0, height: 0, across, down, edges, isSlanted }
  go(startX, startY)
  return { width: right - left + 2 * arc, height: bottom - top + 2 * arc, across, down, edges, isSlanted }
}

const readBox = (read: (name: string) => number): [number, number] => [read('width'), read('height')]
const SHAPES: Record<string, (read: (name: string) => number) => [number, number]> = {
  circle: read => [2 * read('r'), 2 * read('r')],
  // Otherwise it is as large as what it shows.
  image: read => [read('width') || Number.NaN, read('height') || Number.NaN],
  ellipse: read => [2 * (read('rx') || read('ry')), 2 * (read('ry') || read('rx'))],
  line: read => [Math.abs(read('x2') - read('x1')), Math.abs(read('y2') - read('y1'))],
}

function measureShape(element: Element): Outline {
  const { localName } = element
  if (localName === 'path') return readOutline(element.getAttribute('d') ?? '')
  if (localName.startsWith('poly')) return readOutline(`M${element.getAttribute('points') ?? ''}`)
  const [width, height] = (SHAPES[localName] ?? readBox)(name => readLength(element, name))
  return { width, height, across: 0, down: 0, edges: 0, isSlanted: localName !== 'rect' }
}

/** The measures inside a drawing, or a part of one, that has its own. */
function readView(element: Element): [number, number] | null {
  const text = element.getAttribute('viewBox')
  if (text === null) return null
  if (text.length > MAX_STYLE) return [Number.NaN, Number.NaN]
  const numbers = readList(text)
  return numbers.length === 4 && numbers[2] > 0 && numbers[3] > 0 ? [numbers[2], numbers[3]] : [Number.NaN, Number.NaN]
}

function readRootView(root: Element): [number, number] {
  if (/slice/.test(root.getAttribute('preserveAspectRatio') ?? '')) return [Number.NaN, Number.NaN]
  const read = (name: string, usual: number) => {
    const value = root.getAttribute(name) ?? '%'
    return value.includes('%')
      ? usual
      : /^\d+(\.\d+)?(cm|in|mm|pc|pt|px)?$/.test(value)
        ? Number.parseFloat(value)
        : Number.NaN
  }
  return readView(root) ?? [read('width', 300), read('height', 150)]
}

function countLetters(element: Element): number {
  let letters = 0
  for (const { nodeType, nodeValue } of element.childNodes) if (nodeType !== 1) letters += nodeValue!.trim().length
  return letters
}

/** How much is painted in a drawing, at most: parts may lie on one another. */
export class PaintedArea {
  private painted = 0
  private shapes = 0
  private readonly css: string
  private readonly facts = new Map<Element, Facts>()
  private readonly around = new Map<Element, Pick<State, 'stroke' | 'font'>>()
  // Asked for each part: fonts make styles as long as books.
  private readonly stroke: number
  private readonly font: number
  private readonly isFixed: boolean
  private readonly isPageOpen: boolean
  private readonly shades: number
  private readonly isResized: boolean
  private readonly hasNames: boolean
  private readonly isLayered: boolean

  constructor(
    private readonly root: Element,
    private readonly text: string,
    private readonly names: { listNamed(element: Element): readonly Named[]; countPainted(element: Element): number },
  ) {
    this.css = dropNotes(
      Array.from(root.getElementsByTagName('*'), e => (e.localName === 'style' ? e.textContent : '')).join('\n'),
    )
    this.stroke = readStroke(this.css, 0)
    this.font = enlarge(FONT, readFonts(this.css))
    this.isFixed = FIXED.test(this.css)
    this.isPageOpen = /overflow|all\s*:|<!ENTITY|&#|\\/i.test(text)
    this.isResized = SIZING.test(this.css)
    this.isLayered = LAYERS.test(this.css)
    this.hasNames = /#/.test(text) && /href|url\(|[&\\]/i.test(text)
    this.shades = root.querySelector('linearGradient, pattern, radialGradient') || /blend/.test(text) ? SHADES : 1
  }

  measure(): number {
    for (const _ of this.begin());
    return this.painted
  }

  /** Lets the page do its own work meanwhile. */
  async measureSlowly(): Promise<number> {
    let start = performance.now()
    for (const _ of this.begin()) {
      if (performance.now() - start < STEP_MS) continue
      await new Promise(resolve => setTimeout(resolve))
      start = performance.now()
    }
    return this.painted
  }

  private begin() {
    const scale = 1 / Math.min(...readRootView(this.root))
    const isKnown = !SCALING.test(this.css) && !this.root.querySelector('animate, animateMotion, animateTransform, set')
    const matrix: Matrix = isKnown ? [scale, 0, 0, scale] : UNKNOWN
    const stroke = /stroke|[&\\]/i.test(this.text) ? 1 : 0
    this.painted = 0
    return this.draw(this.root, { matrix, stroke, font: this.font, page: 0, isClip: false, named: [] })
  }

  private *draw(element: Element, above: State, user?: Element): Generator<void> {
    const { localName } = element
    const isOwn = element.namespaceURI === this.root.namespaceURI
    const isDrawn = isOwn ? DRAWN.test(localName) || (user && localName === 'symbol') : above.page
    if (!isDrawn || this.painted > MAX_PAINTED) return
    yield
    const { painted, shapes } = this
    const facts = this.read(element, isOwn)
    const { css, named, shape, letters } = facts
    const state = { ...this.enter(element, above, facts, user) }
    const inherited = named.filter(({ name }) => INHERITED.test(name))
    if (inherited.length) state.named = [...above.named, ...inherited]
    if (shape) this.addShape(element, state, shape, css)
    if (!isOwn) this.add(state.page * this.names.countPainted(element))
    if (letters) this.addLetters(letters, element.hasAttribute('textLength'), state)
    for (const { name, target } of named) {
      if (name !== 'href' && !INHERITED.test(name)) this.drawNamed({ name, target }, state)
      if (name === 'href' && localName === 'use') yield* this.draw(target, state, element)
    }
    for (const child of element.children) yield* this.draw(child, state)
    const isFilled = this.shapes > shapes + 1 || named.some(({ name }) => name === 'filter')
    if (this.isLayered || LAYERS.test(css)) this.painted += isFilled ? 1 : this.painted - painted
  }

  /** Once for whatever may be repeated. */
  private read(element: Element, isOwn: boolean): Facts {
    const known = this.facts.get(element)
    if (known) return known
    const { localName } = element
    const hasLetters = !isOwn || /^(a|t.*)$/.test(localName)
    const css = this.readCss(element)
    const stroke = readStroke(css, -1)
    // Elsewhere browsers don't ask for them.
    const moved = isOwn && !/^t(span|extPath)$/.test(localName) ? element.getAttribute('transform') : null
    const hasView = isOwn && /^(marker|pattern|svg|symbol)$/.test(localName)
    const isInText = localName === 'a' && element.matches('text *')
    const matrix = moved ? (isInText ? UNKNOWN : transform(PLAIN, moved)) : null
    // Of others that are named, browsers heed none.
    const isMovable = /^(clipPath|pattern)$/.test(localName)
    const drawn = localName === 'pattern' ? element.getAttribute('patternTransform') : moved
    const facts = {
      css,
      stroke: stroke === -1 ? null : stroke,
      fonts: readFonts(css),
      matrix,
      drawnMatrix: SCALING.test(css) || (drawn && !isMovable) ? UNKNOWN : drawn ? transform(PLAIN, drawn) : null,
      view: hasView ? readView(element) : null,
      named: this.hasNames ? this.names.listNamed(element) : [],
      shape: isOwn && SHAPE.test(localName) ? measureShape(element) : null,
      letters: hasLetters ? countLetters(element) : 0,
    }
    if (this.hasNames) this.facts.set(element, facts)
    return facts
  }

  private readCss(element: Element): string {
    let css = ''
    for (const name of element.getAttributeNames())
      if (STYLES.test(name)) css += `${name}:${element.getAttribute(name)!.replace(/[;{}]/g, '\\')};`
    const style = element.getAttribute('style')
    if (style) css += dropNotes(style)
    return css.length > MAX_STYLE ? '\\' : css
  }

  /** What parts of it get from those around it, wherever they are drawn. */
  private readAround(target: Element | null): Pick<State, 'stroke' | 'font'> {
    if (!target) return { stroke: 1, font: this.font }
    let around = this.around.get(target)
    if (around) return around
    const { stroke, font } = this.readAround(target.parentElement)
    const css = this.readCss(target)
    around = { stroke: Math.max(stroke, readStroke(css, 0)), font: enlarge(font, readFonts(css)) }
    this.around.set(target, around)
    return around
  }

  private enter(element: Element, above: State, facts: Facts, user?: Element): State {
    const { css, view } = facts
    let { matrix } = above
    if (facts.matrix) matrix = multiply(matrix, facts.matrix)
    if (css && SCALING.test(css)) matrix = UNKNOWN
    if (view && element !== this.root) {
      const [width, height] = ['width', 'height'].map(name =>
        readLength(user?.hasAttribute(name) ? user : element, name),
      )
      const scale =
        this.isResized || SIZING.test(css) || !width || !height
          ? Number.NaN
          : Math.max(width / view[0], height / view[1])
      matrix = multiply(matrix, [scale, 0, 0, scale])
    }
    if (!css) return matrix === above.matrix ? above : { ...above, matrix }
    return { ...above, matrix, stroke: facts.stroke ?? above.stroke, font: enlarge(above.font, facts.fonts) }
  }

  /** Its parts are as large as what they are drawn with, unless they say otherwise. */
  private drawNamed({ name, target }: Named, state: State, times = 1) {
    const { painted } = this
    const { localName } = target
    const { view, drawnMatrix, named } = this.read(target, true)
    const isKnown = !/objectBoundingBox/.test(
      `${target.getAttribute(`${localName}ContentUnits`)}${target.getAttribute('clipPathUnits')}`,
    )
    let { matrix } = state
    if (drawnMatrix) matrix = multiply(matrix, drawnMatrix)
    if (localName === 'marker') {
      const width = Math.max(this.stroke, state.stroke, 1)
      const side = Math.max(...['markerWidth', 'markerHeight'].map(side => readLength(target, side) || 3))
      const scale = width * (view ? side / Math.min(...view) : 1)
      matrix = multiply(matrix, [scale, 0, 0, scale])
    } else if (view || !isKnown) matrix = UNKNOWN
    const others = named.filter(other => other.name === 'href')
    if (others.length) matrix = UNKNOWN
    const inner = { ...state, ...this.readAround(target), matrix, named: [], isClip: name === 'clip-path' }
    for (const other of others) this.drawNamed({ name, target: other.target }, { ...state, matrix })
    for (const child of target.children) for (const _ of this.draw(child, inner));
    this.painted += (times - 1) * (this.painted - painted)
  }

  private add(area: number) {
    this.painted += area * this.shades
    this.shapes++
  }

  private addShape(element: Element, state: State, shape: Outline, css: string) {
    const [a, b, c, d] = state.matrix
    const stroke = Math.max(this.stroke, state.stroke) * CORNER
    const fixed = this.isFixed || FIXED.test(css) ? stroke / MIN_SIDE : 0
    const [width, height] =
      this.isResized || SIZING.test(css) ? [Number.NaN, 0] : [shape.width + stroke, shape.height + stroke]
    const across = clip(Math.abs(a) * width + Math.abs(c) * height + fixed)
    const down = clip(Math.abs(b) * width + Math.abs(d) * height + fixed)
    const area = across * down
    const isStraight = !shape.isSlanted && shape.edges < 9 && a * b === 0 && c * d === 0
    if (state.isClip && isStraight) return
    this.add(state.isClip ? CUT * area : area)
    if (element.localName === 'image') this.painted += Math.max(across, down) * (this.names.countPainted(element) - 1)
    for (const named of state.named) this.drawNamed(named, state, AT_EACH_POINT.test(named.name) ? shape.edges + 2 : 1)
    if (element.localName === 'foreignObject') state.page = this.isPageOpen ? 1 : area
    const sides = state.stroke ? 2 : 1
    const edges = sides * clip(Math.abs(b) * shape.across + Math.abs(d) * shape.down, shape.edges)
    this.painted += edges / EDGES + (edges / CROSSING_EDGES) ** 2
  }

  private addLetters(letters: number, isStretched: boolean, { matrix: [a, b, c, d], font, stroke, page }: State) {
    const size = isStretched ? Number.NaN : font * LETTER + stroke * CORNER
    const area = clip((Math.abs(a) + Math.abs(c)) * size) * clip((Math.abs(b) + Math.abs(d)) * size)
    this.add(letters * (page ? Math.min(area, page) : area))
  }
}
