import { fromBase64 } from '../bytes/base64'
import { readSpan } from '../html/table-spans'
import { countPreviewPoints, readSlice } from '../media/picture-size'
import { AT_EACH_POINT, MAX_PAINTED, type Named, PaintedArea } from './painted-area'
import { dropNotes, MAX_STYLE_STEPS, StyleSteps } from './style-steps'

const NAMESPACE = 'http://www.w3.org/2000/svg'
/** In elements, with all repeats: each takes a browser 20 µs and 2 kB. */
const MAX_COST = 150_000
/** These take twice as much. Signs may stand for any of the words. */
const HEAVY = /[&\\]|blend|clip-path|filter|isolation|mask|(?<!-)opacity|rotate|scale|transform|translate|url\(/i
/** So much text takes as long as an element, whatever it says. */
const TEXT_PER_ELEMENT = 200
/** Of elements in one another, and of those that name one another: browsers crash at some thousand. */
const MAX_LEVELS = 400
/** Of a text, and of a picture inside a drawing, so much takes as long as an element. */
const LETTERS_PER_ELEMENT = 7
const POINTS_PER_ELEMENT = 400
/** Of a table. */
const PLACES_PER_ELEMENT = 10
/** More than a picture needs to tell its size, as a rule. */
const MAX_PICTURE_START = 4_000_000
/** In letters: shorter ones that repeat nothing can't paint for long. */
const SMALL = 10_000
/** Of drawings inside drawings. */
const MAX_DEPTH = 5

/** These name what they move, or where they lead. */
const POINTERS = /^(a|animate\w*|discard|set)$/
const CHANGES = /^(animate\w*|set)$/
/** These are drawn anew with each picture, and everything around them with less work. */
const MOVING = /^(-\w+-)?animation/
const MOVED_TIMES = 500
const AROUND_TIMES = 10
/** What is inside looks like it too. */
const INHERITED = /^(--.*|fill|marker.*|stroke|stroke-dasharray)$/
const NOT_INHERITED = /^(all|animation.*|backdrop-filter|box-shadow|clip-path|content|filter|mask|text-shadow)$/
/** Each element may show their text, some also those inside. */
const SAYING = /^(content|hyphenate-character|list-style.*|quotes|text-(emphasis.*|overflow))$/
/** Attributes that a page shows as text. */
const SHOWN = ['alt', 'label', 'placeholder', 'value']
const PAGE_NAMESPACE = 'http://www.w3.org/1999/xhtml'
/** They draw nothing by themselves. */
const NAMES = /^(aria-.*|class|d|data-.*|id|points)$/
const EXTENTS = /^(d|height|points|r|rx|ry|width|x2|y2)$/
/** Each works on all pixels. */
const FILTER_STEP = 10
const SLOW_FILTER_STEP = 200
const SLOW_FILTER = /^fe(ConvolveMatrix|DropShadow|GaussianBlur|Morphology|Turbulence|\w+Lighting)$/
/** They need no filter that they could name. */
const BLURRED = /^(backdrop-filter|box-shadow|filter|text-shadow)$/
/** They may have any number of pictures, one on the other. Browsers crash at some ten thousand. */
const PILED = /^(background(?!-color).*|border-image.*|mask.*)$/
const VARIABLE = /(--[\w-]+)\s*:([^;{}]*)/g
/** Of a value in letters, with all that stands for its names, and of names that stand for others. */
const MAX_VALUE = 1000
const MAX_NAMES = 10
const COLOUR = /\b(color|hsla?|hwb|lab|lch|oklab|oklch|rgba?)\([^()]*\)/gi
const DASHES_PER_ELEMENT = 250
const MAX_DASHES = 1e6
const MAX_SELECTIONS = 5e6
/** Each selector of a list is compared by itself. */
const LETTERS_PER_SELECTOR = 50
/** Names only. Others, such as those of links, fit in a browser and not in the copy that is read here. */
const PLAIN_SELECTOR = /^[\w\s.#*,>+~\u0080-\uffff-]+$/

/** Many drawings still name parts that somebody has taken away. By other names, a browser may find what isn't found here. */
const PLAIN_NAME = /^[\w-]+$/
/** An address in a style. Signs that could end it at another place are thrown out before. */
const ADDRESS = /url\(\s*(?:"([^"]*)"|'([^']*)'|([^"'()\s]*))\s*\)/gi
const PICTURE = /^image\/(bmp|gif|jpe?g|png|webp)$/
/** Browsers make a piece of a page for each, and low ones have no end. */
const COLUMNS = /(^|[;{}])\s*(-\w+-)?column(s|-count|-width)\s*:[^;{}]*[\d(]/i
/** Others could be drawings, pictures of any size, or styles from elsewhere. */
const STRANGE_DATA = /(^|[\s"'(])data:(?!font\/|application\/((x-|vnd\.ms-)?font|octet-stream))/i

type Property = readonly [name: string, value: string]
/** `work` counts with all repeats; `points` are those of its lines. */
type Cost = { elements: number; points: number; work: number }

/** Also thrown for what can't be understood: a browser may draw it all the same. */
class TooMuch extends Error {}

/** Whether it may name something, or repeats something by itself. */
const isOfInterest = ([name, value]: Property) =>
  name === 'stroke-dasharray' ||
  (SAYING.test(name) && /["'(]/.test(value)) ||
  BLURRED.test(name) ||
  (PILED.test(name) && value.includes(',')) ||
  MOVING.test(name) ||
  /#|data:|url\(|inherit|var\(/i.test(value)

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)

/** Browsers know some properties by older names, too. */
const readDeclarations = (text: string): Property[] =>
  text.split(';').flatMap(declaration => {
    const colon = declaration.indexOf(':')
    if (colon < 0) return []
    const name = declaration.slice(0, colon).trim().toLowerCase()
    return [[name.replace(/^-(moz|webkit)-/, ''), declaration.slice(colon + 1)] as const]
  })

function readCss(text: string): string {
  if (!/\/\*|\\|data:/i.test(text)) return text
  const css = dropNotes(text).replace(/\\(?:([\da-f]{1,6})\s?|([^]))/gi, (_, code, letter) => {
    const sign = code ? String.fromCodePoint(Math.min(Number.parseInt(code, 16), 0x10ffff)) : letter
    // Nobody draws like that, and where an address or a value ends would be hard to tell.
    if (/[\s"'#(),:;{}.*>+~]/.test(sign)) throw new TooMuch()
    return sign
  })
  if (STRANGE_DATA.test(css)) throw new TooMuch()
  return css
}

/** Of an element, or of many. */
function readStyle(text: string): string {
  const css = readCss(text)
  if (COLUMNS.test(css)) throw new TooMuch()
  return css
}

/** Browsers leave these out of addresses. */
const tidyAddress = (address: string) => address.replace(/[\t\n\r]/g, '').trim()

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

const readValue = (name: string, value: string) => (/^(href|src)$/.test(name) ? tidyAddress(value) : readCss(value))

/** Of a list, each function and each shadow works on all pixels. What it names is measured where it stands. */
function countBlurs([name, value]: Property): number {
  if (!BLURRED.test(name)) return 0
  const own = value.replace(ADDRESS, '').replace(COLOUR, '')
  return /\d/.test(own) ? Math.max(1, own.split('(').length - 1, own.split(',').length) : 0
}

/** The bytes that an address stands for: they may be no text. */
function decodeBytes(address: string): Uint8Array<ArrayBuffer> {
  const bytes = new TextEncoder().encode(address)
  let length = 0
  for (let i = 0; i < bytes.length; i++) {
    const code = bytes[i] === 37 ? /^[\da-f]{2}$/i.exec(String.fromCharCode(bytes[i + 1], bytes[i + 2])) : null
    bytes[length++] = code ? Number.parseInt(code[0], 16) : bytes[i]
    if (code) i += 2
  }
  return bytes.slice(0, length)
}

/** The drawing or the start of the picture that a `data:` address holds. */
function readEmbedded(address: string): { isPicture: boolean; bytes: Uint8Array<ArrayBuffer> } {
  const [whole] = address.split('#', 1)
  const comma = whole.indexOf(',')
  const [type, ...facts] = whole
    .slice('data:'.length, comma)
    .split(';')
    .map(fact => fact.trim().toLowerCase())
  const isPicture = PICTURE.test(type)
  const isPlain = type === 'image/svg+xml' && facts.every(fact => /^(|base64|(charset=)?utf-?8)$/.test(fact))
  if (!isPicture && !isPlain) throw new TooMuch()
  const bytes = decodeBytes(whole.slice(comma + 1, isPicture ? comma + 1 + MAX_PICTURE_START : undefined))
  if (facts.at(-1) !== 'base64') return { isPicture, bytes }
  const letters = new TextDecoder().decode(bytes).replace(/\s/g, '')
  try {
    return { isPicture, bytes: fromBase64(isPicture ? letters.slice(0, letters.length & ~3) : letters) }
  } catch {
    throw new TooMuch()
  }
}

/** What stands in them is never seen. */
const SILENT = /^(desc|metadata|script|style|title)$/

/** Nor is text between parts that only the program knows which has made the drawing: it may keep all of its file there. */
const HOLDS_PARTS = /^(defs|g|svg|switch)$/

function isSilent(element: Element): boolean {
  const { namespaceURI } = element.ownerDocument.documentElement
  let own = element
  while (own.namespaceURI !== namespaceURI) own = own.parentElement!
  return SILENT.test(own.localName) || (own !== element && HOLDS_PARTS.test(own.localName))
}

/** How many places a part has at most in a table, in one direction. */
const getSpan = (part: Element) =>
  Math.max(readSpan(part, 'colspan'), readSpan(part, 'rowspan'), readSpan(part, 'span'))

/** In a piece of a page, a table can be made of any parts: one of many rows below one of many columns. */
const countBoxes = (element: Element): number =>
  element.localName === 'foreignObject' ? (sum(Array.from(element.getElementsByTagName('*'), getSpan)) / 2) ** 2 : 0

const measureLine = (element: Element) =>
  (element.getAttribute('d')?.length ?? 0) + (element.getAttribute('points')?.length ?? 0)

function countLetters(element: Element): number {
  let letters = 0
  for (const { nodeType, nodeValue } of element.childNodes) if (nodeType !== 1) letters += nodeValue!.trim().length
  if (element.namespaceURI === PAGE_NAMESPACE)
    letters += sum(SHOWN.map(name => element.getAttribute(name)?.length ?? 0))
  return letters && !isSilent(element) ? letters : 0
}

/** Each step works on the results that it names, or on the one before it: their number can double with every step. */
function countFilter(filter: Element): number {
  const results = new Map<string, number>()
  let last = 0
  for (const step of filter.children) {
    const inputs = [step, ...step.children].flatMap(({ attributes }) =>
      Array.from(attributes).flatMap(({ name, value }) => (/^in2?$/.test(name) ? [results.get(value) ?? 0] : [])),
    )
    const own = SLOW_FILTER.test(step.localName) ? SLOW_FILTER_STEP : FILTER_STEP
    last = own + (inputs.length ? sum(inputs) : last)
    results.set(step.getAttribute('result') ?? '', last)
  }
  return last
}

/** What a browser draws of an element, with everything that it names. */
class Counter {
  /** Null while it is being measured. */
  private readonly costs = new Map<Element, Cost | null>()
  private readonly styles = new Map<Element, Property[]>()
  private readonly embedded = new Map<string, number>()
  private readonly painted = new Map<string, number>()
  private readonly paintings = new Map<Element, number>()
  private variables: Map<string, string> | undefined
  private readonly ids = new Map<string, Element>()
  private readonly elements: readonly Element[]
  private selections = 0
  private styleSteps = 0
  private isMoving = false
  /** How far lines may reach. */
  private extent = 0
  /** Of each element and each line once. */
  private readonly plain: number
  /** A style may make any element heavy. */
  readonly isHeavy: boolean

  constructor(
    private readonly root: Element,
    private readonly depth: number,
    private readonly pictures: Pictures,
    levels: number,
  ) {
    this.elements = [root, ...root.querySelectorAll('*')]
    this.plain = sum(this.elements.map(element => 1 + measureLine(element) / 100))
    for (const element of this.elements) if (element.id && !this.ids.has(element.id)) this.ids.set(element.id, element)
    const sheets = this.elements.filter(({ localName }) => localName === 'style')
    this.isHeavy = sheets.some(({ textContent }) => HEAVY.test(textContent ?? ''))
    if (this.isHeavy && 2 * this.elements.length > MAX_COST) throw new TooMuch()
    const steps = new StyleSteps(sheets.length ? this.elements : [], levels)
    for (const { textContent } of sheets) this.readSheet(textContent ?? '', steps)
  }

  get hasCostlyStyles(): boolean {
    return this.styles.size > 0
  }

  /** What it repeats, or is drawn with. */
  listNamed(element: Element): Named[] {
    return this.listProperties(element).flatMap(property => {
      const isAddress = property[1].includes('#') && !/^data:/i.test(property[1])
      return isAddress ? this.findNamed(property).map(target => ({ name: property[0], target })) : []
    })
  }

  /** How often a drawing that an element shows paints all of itself. */
  countPainted(element: Element): number {
    let times = this.paintings.get(element)
    if (times) return times
    times = Math.max(1, ...this.listProperties(element).map(([, value]) => this.painted.get(value) ?? 1))
    this.paintings.set(element, times)
    return times
  }

  count(): Pick<Work, 'work' | 'repeats'> {
    const { work } = this.measure(this.root, 0)
    return { work, repeats: work - this.plain + (this.isMoving ? this.plain * AROUND_TIMES : 0) }
  }

  private findNamed([name, value]: Property): Element[] {
    const addresses = name === 'href' ? [value] : Array.from(value.matchAll(ADDRESS), ([, ...found]) => found.join(''))
    if (name !== 'href' && addresses.length !== value.split(/url\(/i).length - 1) throw new TooMuch()
    const own = addresses.map(tidyAddress).filter(address => address.startsWith('#'))
    const found = own.flatMap(address => {
      const id = address.slice(1)
      const targets = new Set([id, decode(id)].flatMap(known => this.ids.get(known) ?? []))
      if (!targets.size && !PLAIN_NAME.test(id)) throw new TooMuch()
      return [...targets]
    })
    return found.filter(({ localName }) => name === 'href' || !/Gradient$/.test(localName))
  }

  private readSheet(sheet: string, steps: StyleSteps) {
    // By itself a transition waits for somebody's pointer, which a picture doesn't feel.
    if (/@(counter-style|scope|starting-style)/i.test(sheet)) throw new TooMuch()
    const css = readStyle(sheet)
    this.styleSteps += steps.count(css)
    if (this.styleSteps > MAX_STYLE_STEPS) throw new TooMuch()
    for (const rule of css.split('}')) {
      const parts = rule.split('{')
      for (const [i, part] of parts.entries()) {
        // Between its own properties, a rule may hold others.
        const own = i < parts.length - 1 ? part.slice(0, part.lastIndexOf(';') + 1) : part
        this.readRule(parts[i - 1]?.split(';').at(-1)?.trim(), readDeclarations(own).filter(isOfInterest))
      }
    }
  }

  private readRule(selector: string | undefined, properties: readonly Property[]) {
    const isCostly = (property: Property) =>
      !property[1].includes('#') ||
      BLURRED.test(property[0]) ||
      PILED.test(property[0]) ||
      this.findNamed(property).length
    if (!properties.some(isCostly)) return
    for (const element of this.select(selector, properties.length)) {
      const known = this.styles.get(element)
      if (known) known.push(...properties)
      else this.styles.set(element, [...properties])
    }
  }

  private select(selector: string | undefined, properties: number): readonly Element[] {
    this.selections += this.elements.length * (properties + (selector?.length ?? 0) / LETTERS_PER_SELECTOR)
    if (this.selections > MAX_SELECTIONS) throw new TooMuch()
    // Steps of an animation, and what stands in another rule, can be anybody's.
    if (!selector || /^(from|to)\b/.test(selector) || !PLAIN_SELECTOR.test(selector)) return this.elements
    try {
      return this.elements.filter(element => element.matches(selector))
    } catch {
      return this.elements
    }
  }

  private measure(element: Element, depth: number): Cost {
    const known = this.costs.get(element)
    if (known) return known
    if (known === null || depth > MAX_LEVELS) throw new TooMuch() // it draws itself
    this.costs.set(element, null)
    const length = measureLine(element)
    const cost = {
      elements: 1,
      points: 1 + length / 6,
      work:
        this.weigh(element) +
        length / 100 +
        countLetters(element) / LETTERS_PER_ELEMENT +
        countBoxes(element) / PLACES_PER_ELEMENT,
    }
    for (let child = element.firstElementChild; child; child = child.nextElementSibling) {
      const { elements, points, work } = this.measure(child, depth + 1)
      cost.elements += elements
      cost.points += points
      cost.work += work
    }
    const properties = this.listProperties(element)
    // What it repeats comes first: that looks like it, too.
    properties.sort((one, other) => Number(other[0] === 'href') - Number(one[0] === 'href'))
    for (const property of properties) this.addProperty(cost, property, depth)
    if (properties.some(([name, value]) => MOVING.test(name) && value.trim() !== 'none')) this.addMovement(cost)
    this.costs.set(element, cost)
    if (cost.work - this.plain > MAX_COST) throw new TooMuch()
    return cost
  }

  private weigh(element: Element): number {
    const isHeavy = (name: string) => !NAMES.test(name) && HEAVY.test(`${name}:${element.getAttribute(name)}`)
    return this.isHeavy || element.getAttributeNames().some(isHeavy) ? 2 : 1
  }

  private listProperties(element: Element): Property[] {
    const properties = [...(this.styles.get(element) ?? [])]
    // Three times as fast as the attributes themselves.
    for (const attribute of element.getAttributeNames()) {
      if (NAMES.test(attribute)) continue
      const name = attribute.slice(attribute.indexOf(':') + 1)
      const value = element.getAttribute(attribute)!
      if (name === 'style') properties.push(...readDeclarations(readStyle(value)))
      else if (name === 'href' && POINTERS.test(element.localName)) continue
      else if (name === 'href' || name === attribute) properties.push([name, readValue(name, value)])
    }
    for (const { localName, attributes } of element.children) {
      if (!CHANGES.test(localName)) continue
      properties.push(['animation', localName])
      const changed = attributes.getNamedItem('attributeName')?.value.replace(/^.*:/, '') ?? ''
      for (const { name, value } of attributes)
        if (/^(by|from|to|values)$/.test(name)) properties.push([changed, readValue(changed, value)])
    }
    return properties.filter(isOfInterest)
  }

  private addProperty(cost: Cost, property: Property, depth: number) {
    const [name] = property
    const value = BLURRED.test(name) || PILED.test(name) ? this.expand(property[1]) : property[1]
    if (PILED.test(name)) cost.work += (value.replace(COLOUR, '').split(',').length - 1) * FILTER_STEP
    if (name === 'stroke-dasharray') cost.work += cost.elements * this.countDashes(value)
    const blurred = name === 'text-shadow' ? cost.elements : 1 // each text inside has its own shadow
    cost.work += blurred * countBlurs([name, value]) * SLOW_FILTER_STEP
    if (SAYING.test(name)) cost.work += ((name === 'content' ? 1 : cost.elements) * value.length) / LETTERS_PER_ELEMENT
    if (NOT_INHERITED.test(name) && /attr\(|counters\(|inherit|var\(/i.test(value)) throw new TooMuch()
    if (/^data:/i.test(value)) {
      if (!/^(href|src)$/.test(name)) throw new TooMuch()
      cost.work += this.measureEmbedded(value)
      return
    }
    if (!value.includes('#')) return
    const { elements, points } = cost
    for (const target of this.findNamed([name, value])) {
      const named = this.measure(target, depth + 1)
      const work = named.work + (target.localName === 'filter' ? countFilter(target) : 0)
      const times = AT_EACH_POINT.test(name) ? points : elements
      cost.work += work * (INHERITED.test(name) ? times : 1)
      if (name !== 'href') continue
      cost.elements += named.elements
      cost.points += named.points
    }
  }

  /** With all that its names may stand for. */
  private expand(value: string): string {
    let whole = value
    for (let i = 0; /var\(/i.test(whole); i++) {
      whole = whole.replace(/var\(\s*(--[\w-]+)\s*(,|(?=\)))/gi, (_, name) => this.readVariables().get(name) ?? '')
      if (i > MAX_NAMES || whole.length > MAX_VALUE) throw new TooMuch()
    }
    return whole
  }

  private readVariables(): Map<string, string> {
    if (this.variables) return this.variables
    this.variables = new Map()
    const styles = this.elements.map(e => (e.localName === 'style' ? e.textContent : e.getAttribute('style')) ?? '')
    const css = readCss(styles.join(';'))
    if (/@property/i.test(css)) throw new TooMuch()
    for (const [, name, value] of css.matchAll(VARIABLE))
      this.variables.set(name, `${this.variables.get(name) ?? ''} ${value}`.slice(0, MAX_VALUE + 1))
    return this.variables
  }

  private addMovement(cost: Cost) {
    this.isMoving = true
    cost.work *= MOVED_TIMES
  }

  private measureEmbedded(address: string): number {
    const known = this.embedded.get(address) ?? this.pictures.get(address)?.work
    if (known !== undefined) return known
    const { isPicture, bytes } = readEmbedded(address)
    if (isPicture) {
      this.pictures.set(address, { start: new Blob([bytes]), work: 0 })
      return 0
    }
    const { work, repeats, areas } = countDrawing(bytes, this.depth + 1, this.pictures)
    if (repeats > MAX_COST) throw new TooMuch()
    this.embedded.set(address, work)
    this.painted.set(address, Math.max(...areas.map(area => area.measure())))
    return work
  }

  private countDashes(value: string): number {
    const pattern = sum(value.split(/[\s,]+/).map(length => Math.max(0, Number.parseFloat(length) || 0)))
    if (!pattern) return 0
    this.extent ||= this.measureExtent()
    return Math.min(MAX_DASHES, (4 * this.extent) / pattern) / DASHES_PER_ELEMENT
  }

  private measureExtent(): number {
    let extent = 100
    for (const { attributes } of this.elements) {
      for (const { name, value } of attributes) {
        if (!EXTENTS.test(name)) continue
        for (const [number] of value.matchAll(/\d+(\.\d+)?(e\d+)?/gi)) extent = Math.max(extent, Number(number))
      }
    }
    return extent
  }
}

/** `areas` are still to be measured: large drawings take time. */
type Work = { elements: number; work: number; repeats: number; areas: readonly PaintedArea[] }
/** By address; `work` is known once somebody has looked at the start. */
type Pictures = Map<string, { start: Blob; work: number }>

/** What stands in notes, texts and attributes is no tag. */
const PIECE =
  /<!--[^]*?(-->|$)|<!\[CDATA\[[^]*?(\]\]>|$)|<\?[^]*?(\?>|$)|<[^!?<>"']+("[^"]*"[^<>"']*|'[^']*'[^<>"']*)*>/g

/** At a glance. */
function measureText(text: string): Record<'elements' | 'heavy' | 'levels' | 'letters', number> {
  let [elements, heavy, level, levels, letters] = [0, 0, 0, 0, text.length]
  for (const [tag] of text.matchAll(PIECE)) {
    if (!tag.startsWith('<![')) letters -= tag.length
    if (/[!?]/.test(tag[1])) continue
    if (tag[1] === '/') {
      level = Math.max(0, level - 1) // what names the kind of document may hold anything
      continue
    }
    if (HEAVY.test(tag)) heavy++
    if (++elements + heavy > MAX_COST) break
    if (!tag.endsWith('/>')) levels = Math.max(levels, ++level)
  }
  return { elements, heavy, levels, letters }
}

function countWork(text: string, depth: number, pictures: Pictures): Work {
  const { elements, heavy, levels, letters } = measureText(text)
  const least = elements + heavy + text.length / TEXT_PER_ELEMENT
  if (depth > MAX_DEPTH || least > MAX_COST || levels > MAX_LEVELS) throw new TooMuch()
  if (/<\?xml-stylesheet/.test(text)) throw new TooMuch()
  // Reading so many parts would take seconds already.
  if (elements * AROUND_TIMES > MAX_COST && /<([\w-]+:)?(animate|set\b)|animation/i.test(text)) throw new TooMuch()
  const isSmall = !depth && text.length < SMALL
  const isPlain =
    letters / LETTERS_PER_ELEMENT < MAX_COST &&
    !/[&\\]|anim|background|dash|data:|filter|foreign|href|mask|shadow|src|starting|url/i.test(text) &&
    !/[<:]set\b|<!(?!--|\[|doctype)/i.test(text)
  if (isPlain && isSmall && !/[<:]style\b/.test(text))
    return { elements, work: elements + heavy, repeats: heavy, areas: [] }
  // As unknown elements they are read in half the time. No part can have been given this name.
  const plain = text.replaceAll(NAMESPACE, `urn:${crypto.randomUUID()}`)
  const { documentElement } = new DOMParser().parseFromString(plain, 'application/xml')
  if (documentElement.localName === 'parsererror') throw new TooMuch()
  // Written otherwise there, it is read by a browser only: these would pass for another program's parts.
  if (documentElement.namespaceURI === NAMESPACE || documentElement.getElementsByTagNameNS(NAMESPACE, '*')[0])
    throw new TooMuch()
  const counter = new Counter(documentElement, depth, pictures, levels)
  const repeats = counter.isHeavy ? elements : heavy
  const work = isPlain && !counter.hasCostlyStyles ? { work: elements + repeats, repeats } : counter.count()
  return { elements, ...work, areas: [new PaintedArea(documentElement, text, counter)] }
}

/**
 * As browsers find them out. Some believe what a drawing says of itself, others read UTF-8 whatever it says; none takes two
 * bytes for a letter where the first ones say otherwise.
 */
function findEncodings(bytes: Uint8Array): string[] {
  const start = String.fromCharCode(...bytes.subarray(0, 200))
  if (start.startsWith('\xff\xfe') || start.startsWith('<\0')) return ['utf-16le']
  if (start.startsWith('\xfe\xff') || start.startsWith('\0<')) return ['utf-16be']
  const named = /^(?:\xef\xbb\xbf)?<\?xml[^>]*encoding\s*=\s*["']([^"']+)/.exec(start)?.[1] ?? 'utf-8'
  const { encoding } = new TextDecoder(named)
  return encoding.startsWith('utf-') ? ['utf-8'] : ['utf-8', encoding]
}

function countDrawing(bytes: Uint8Array, depth: number, pictures: Pictures): Work {
  const read = (encoding: string) => countWork(new TextDecoder(encoding).decode(bytes), depth, pictures)
  const encodings = findEncodings(bytes)
  // Twice at each level, the innermost would be read a thousand times.
  if (depth && encodings.length > 1) throw new TooMuch()
  const readings = encodings.map(read)
  const most = readings.reduce((most, reading) => (reading.repeats > most.repeats ? reading : most))
  return { ...most, areas: readings.flatMap(({ areas }) => areas) }
}

/**
 * How much drawing this takes of what a page can bear, 1 at most; infinite for what would hold it up (denial of service): in
 * few letters, parts can name one another a billion times.
 */
export async function measureDrawing(drawing: Blob): Promise<number> {
  const pictures: Pictures = new Map()
  const size = drawing.size / TEXT_PER_ELEMENT
  if (size > MAX_COST) return Infinity
  try {
    const bytes = new Uint8Array(await drawing.arrayBuffer())
    const { elements, repeats, areas } = countDrawing(bytes, 0, pictures)
    let cost = size + elements + repeats
    for (const area of areas) {
      if (cost > MAX_COST) return Infinity
      const painted = await area.measureSlowly()
      if (!(painted <= MAX_PAINTED)) return Infinity
      cost += painted
    }
    for (const picture of pictures.values())
      picture.work = (await countPreviewPoints(readSlice(picture.start))) / POINTS_PER_ELEMENT
    if (pictures.size) cost += countDrawing(bytes, 0, pictures).repeats - repeats
    return cost > MAX_COST ? Infinity : cost / MAX_COST
  } catch (error) {
    if (error instanceof TooMuch || error instanceof RangeError) return Infinity // of an encoding that nobody knows
    throw error
  }
}
