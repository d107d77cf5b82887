/** How an element stands among its neighbours: what has to stay when its name and its looks go. */
export enum Flow {
  /** Nobody sees it. */
  Hidden,
  /** Within a line, joined with the text around it. */
  Inline,
  /** Within a line, but apart from the text around it. */
  Apart,
  /** On lines of its own. */
  Block,
}

const names = (list: string) => list.toUpperCase().split(' ')

const TAGS: ReadonlyMap<string, Flow> = new Map(
  (
    [
      [
        Flow.Hidden,
        'audio base canvas datalist embed frame frameset head iframe link meta noembed noframes noscript object param script source style template title track video',
      ],
      [
        Flow.Inline,
        'a abbr acronym area b bdi bdo big br cite code data del dfn em font i img ins kbd label map mark nobr output picture q rb rp rt rtc ruby s samp slot small span strike strong sub sup time tt u var wbr',
      ],
      [Flow.Apart, 'button input meter progress select td textarea th'],
      [
        Flow.Block,
        'address article aside blockquote body caption center col colgroup dd details dialog dir div dl dt fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6 header hgroup hr html legend li listing main menu nav ol optgroup option p plaintext pre search section summary table tbody tfoot thead tr ul xmp',
      ],
    ] as const
  ).flatMap(([flow, list]) => names(list).map(name => [name, flow] as const)),
)

/** The selector of what is hidden by its name or by itself, or says so in its looks. */
export const MAYBE_HIDDEN = `${[...TAGS].flatMap(([name, flow]) => (flow === Flow.Hidden ? name : [])).join()},rp,[hidden],[style]`

export const isBlockName = (name: string) => TAGS.get(name.toUpperCase()) === Flow.Block
export const isInline = ({ localName }: Element) => !isBlockName(localName) && !/^t[dh]$/.test(localName)

const INLINE_DISPLAYS = /^(inline|contents|ruby.*|math)$/
const APART_DISPLAYS = /^(inline-.*|table-cell)$/
const HAS_ROOM = /(^|[;\s])(margin|padding|border|width|gap)/i

export const getStyle = (element: Element): CSSStyleDeclaration | null =>
  element.hasAttribute('style') ? ((element as HTMLElement).style ?? null) : null

function isUnseen(element: Element, style: CSSStyleDeclaration | null): boolean {
  if (element.hasAttribute('hidden')) return true
  // Brackets for browsers of old; others show nothing of it.
  if (element.nodeName === 'RP' && !/^\s*[\p{Ps}\p{Pe}]\s*$/u.test(element.innerHTML)) return true
  if (!style) return false
  if (style.display === 'none' || style.opacity === '0') return true
  if (/mso-hide:\s*all/i.test(element.getAttribute('style')!)) return true
  // What is inside may still have a size of its own, and be seen.
  const isEmptied =
    parseFloat(style.fontSize) === 0 && element.nodeName !== 'IMG' && !element.querySelector('font, img, [data-file]')
  if (!isEmptied && !/^(hidden|collapse)$/.test(style.visibility)) return false
  return !element.querySelector('[style*="font" i], [style*="visibility" i]')
}

const isText = (node: Node | null): boolean =>
  node?.nodeType === 3 ? !!node.nodeValue?.trim() : TAGS.get(node?.nodeName ?? '') === Flow.Inline

/** Only its page knows how an element of its own stands: in the middle of a text it belongs to the line. */
const guessFlow = (element: Element): Flow =>
  element.localName.includes(':') || isText(element.previousSibling) || isText(element.nextSibling)
    ? Flow.Inline
    : Flow.Block

/** The selector of what is struck out by its name. */
export const STRUCK = 'del, s, strike'

/** The shorthand is empty when another part of it was taken away. */
export const hasLine = ({ textDecoration, textDecorationLine }: CSSStyleDeclaration, line: string): boolean =>
  `${textDecoration} ${textDecorationLine}`.includes(line)

/** Of text in its line: above it, or below it when negative. */
export const getHeight = ({ verticalAlign }: CSSStyleDeclaration): number =>
  verticalAlign === 'super' ? 1 : verticalAlign === 'sub' ? -1 : parseFloat(verticalAlign)

const isRow = (element: Element | null): boolean =>
  !!element && /flex|grid/.test(getStyle(element)?.display ?? '') && element.nodeName !== 'BODY'

export function getFlow(element: Element): Flow {
  const style = getStyle(element)
  if (isUnseen(element, style)) return Flow.Hidden
  const flow = TAGS.get(element.nodeName.toUpperCase())
  if (flow === Flow.Hidden || element.nodeName === 'BR') return flow!
  const display = style?.display
  if (display && INLINE_DISPLAYS.test(display)) return Flow.Inline
  if (display && APART_DISPLAYS.test(display)) {
    const isJoined = flow === Flow.Inline && display !== 'table-cell' && !HAS_ROOM.test(element.getAttribute('style')!)
    return isJoined ? Flow.Inline : Flow.Apart
  }
  if (display && flow !== Flow.Apart) return Flow.Block
  const own = flow ?? guessFlow(element)
  return own === Flow.Inline && isRow(element.parentElement) ? Flow.Apart : own
}
