import { isBlockName } from 'src/core/html/flow'
import { parseContent } from 'src/core/html/meaning'

const FRAMES = /^(p|table|tbody|td|tfoot|th|thead|tr)$/
const LINES = /^(body|p|td|th)$/
/** They find their direction by themselves, whatever stands around them. */
const WORDS = /^[\p{L}\p{M}\s]*$/u

const isBlank = ({ nodeType, nodeValue }: Node) => nodeType === Node.TEXT_NODE && !nodeValue!.trim()

/**
 * Programs hand out a single word as a paragraph, as the only cell of a table, or with the end of its line: like that, it
 * would tear the sentence into which it is pasted.
 */
export function joinLine(html: string): string {
  const body = parseContent(html)
  let line: Element = body
  let dir: string | null = null
  for (;;) {
    const [only, ...others] = Array.from(line.childNodes).filter(node => !isBlank(node))
    if (others.length || !only || !FRAMES.test(only.nodeName.toLowerCase())) break
    line = only as Element
    dir = line.getAttribute('dir') ?? dir
  }
  if (!LINES.test(line.localName) || Array.from(line.querySelectorAll('*')).some(part => isBlockName(part.localName))) {
    return html
  }
  const last = Array.from(line.childNodes).findLast(node => !isBlank(node))
  if (last?.nodeName === 'BR' && line.textContent.trim()) last.remove()
  if (!dir || WORDS.test(line.textContent)) return line.innerHTML
  const part = body.ownerDocument.createElement('bdi')
  part.dir = dir
  part.append(...line.childNodes)
  return part.outerHTML
}
