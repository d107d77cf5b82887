import { isBlockName } from 'src/core/html/flow'

/** The class of the parts of a long text, of which a browser draws those in sight. */
const CONTENT_PART = 'contentPart'
/** Older ones have to be shown part after part. */
const choosesParts = () => CSS.supports('content-visibility', 'auto')
/** In elements. */
const PART_SIZE = 250
const LARGE = 2 * PART_SIZE
/** Then the page gets its turn. */
const MAX_WORK_MS = 12

const countElements = (node: Node) =>
  node instanceof Element && node.childElementCount ? node.getElementsByTagName('*').length : 0

const endsLine = ({ nodeName, nextSibling }: Node) =>
  nodeName === 'BR' || isBlockName(nodeName) || !nextSibling || isBlockName(nextSibling.nodeName)

const takesParts = (element: Element) => /^(div|blockquote|td|li|dd)$/.test(element.localName)

/** The class of rows that aren't drawn yet: a box around some of them would part their list or table. */
const LATER_ROW = 'contentLaterRow'
const takesRows = (element: Element) => /^(tbody|ul|ol|dl)$/.test(element.localName)

/** The last rows that are drawn while others follow. */
export const findLastRows = (content: Element): Element[] =>
  Array.from(content.querySelectorAll(`:not(.${LATER_ROW}) + .${LATER_ROW}`), row => row.previousElementSibling!)

/** Draws some more after a row; gives the one that is the last then, if others follow. */
export function showMoreRows(lastRow: Element): Element | null {
  const count = lastRow.classList.contains(CONTENT_PART) ? 1 : PART_SIZE
  let row = lastRow
  for (let i = 0; i < count && row.nextElementSibling; i++) {
    row = row.nextElementSibling
    row.classList.remove(LATER_ROW)
  }
  return row.nextElementSibling && row
}

/** Neighbours that are worked on together; an element with much in it stands alone. */
function* group(source: Node): Generator<Node[]> {
  let nodes: Node[] = []
  let size = 0
  for (const node of [...source.childNodes]) {
    const count = countElements(node)
    const isLarge = count > LARGE
    if (isLarge && nodes.length) yield nodes.splice(0)
    nodes.push(node)
    size = nodes.length > 1 ? size + count + 1 : count + 1
    if (isLarge || (size >= PART_SIZE && endsLine(node))) yield nodes.splice(0)
  }
  if (nodes.length) yield nodes
}

/**
 * Moves what a source holds into a target, through `clean`, which gives the cleaned element or nothing where only its
 * content may stay. However long the text is, the page never stands still.
 */
export async function moveInParts(source: Element, target: Element, clean: (part: Element) => Element | null) {
  let startedAt = performance.now()

  async function move(from: Element, to: Element) {
    const isLong = from.childNodes.length > LARGE
    const hasParts = isLong && takesParts(to)
    for (const nodes of group(from)) {
      const [first] = nodes
      if (countElements(first) > LARGE) {
        const shell = clean(first.cloneNode() as Element)
        if (shell) to.append(shell)
        await move(first as Element, shell ?? to)
        continue
      }
      const part = source.ownerDocument.createElement('div')
      part.append(...nodes)
      const place = hasParts ? to.appendChild(document.createElement('div')) : to
      if (hasParts) place.classList.add(CONTENT_PART)
      if (hasParts && place.previousElementSibling && !choosesParts()) place.classList.add(LATER_ROW)
      const content = clean(part)
      if (isLong && takesRows(to) && to.childElementCount >= PART_SIZE) {
        for (const row of content?.children ?? []) row.classList.add(LATER_ROW)
      }
      place.append(...(content?.childNodes ?? []))
      if (performance.now() - startedAt < MAX_WORK_MS) continue
      await new Promise(resolve => setTimeout(resolve))
      startedAt = performance.now()
    }
  }

  await move(source, target)
}
